import { expect, test, vi } from 'vitest'
import { createFakeHost, type FakeHost, type FakeHostOptions } from '../../host/fake'
import type { MenuItem } from '../../host/host'
import { updateSettings, useHost } from '../app'
import { createMainWindow } from '../app/main-window'
import { installAppMenu } from './menu'

const MENU = `
Arquivo
  Novo projeto…  CmdOrCtrl+N
  Abrir imagem…  CmdOrCtrl+O
  Importar conjunto de dados BIDS…  CmdOrCtrl+Shift+O
  —
  Exportar relatório…  CmdOrCtrl+Shift+E
  —
  Abrir pasta de trabalho
  Abrir pasta de execuções
  —
  Configurações…  Ctrl+,
  —
  Sair  (quit)
Editar
  Desfazer  (undo)
  Refazer  (redo)
  —
  Recortar  (cut)
  Copiar  (copy)
  Colar  (paste)
  Excluir  (delete)
  —
  Selecionar tudo  (selectAll)
Exibir
  Recarregar  F5  (reload)
  Forçar recarga  Shift+F5  (forceReload)
  Ferramentas de desenvolvimento  Ctrl+Shift+I  (toggleDevTools)
  —
  Tamanho original  (resetZoom)
  Ampliar  (zoomIn)
  Reduzir  (zoomOut)
  —
  Tela cheia  (togglefullscreen)
  —
  Ir para
    Painel  CmdOrCtrl+1
    Explorar  CmdOrCtrl+2
    Meus dados  CmdOrCtrl+3
    Visualizador  CmdOrCtrl+4
    Laboratório  CmdOrCtrl+5
    Biblioteca de scripts  CmdOrCtrl+6
    Resultados  CmdOrCtrl+7
    Histórico  CmdOrCtrl+8
    Configurações  CmdOrCtrl+9
Análise
  Executar análise  CmdOrCtrl+R
  Cancelar execução  CmdOrCtrl+.
  —
  Mostrar console  CmdOrCtrl+Shift+K
  Biblioteca de scripts
  Ver resultados
  Histórico de execuções
  —
  Verificar instalação do R
  Pacotes R…
Janela
  Minimizar  (minimize)
  Fechar janela  (close)
Ajuda
  Portal
  Documentação
  Falar com o suporte
  —
  Site do OpenNeuro
  Site do projeto R
  —
  Abrir pasta de dados do aplicativo
  —
  Sobre o Trevalion Lumacrest
`

const lines = (items: MenuItem[], depth = 0): string[] =>
  items.flatMap((item) => {
    const indent = '  '.repeat(depth)
    if (item.type === 'separator') return [`${indent}—`]
    if (item.type === 'submenu') return [indent + item.label, ...lines(item.items, depth + 1)]
    return [indent + [item.label, item.accelerator, item.role && `(${item.role})`].filter(Boolean).join('  ')]
  })

function installed(platform: NodeJS.Platform, options: FakeHostOptions = {}): FakeHost {
  const host = createFakeHost({ ...options, facts: { platform } })
  useHost(host)
  installAppMenu()
  return host
}

test('the menu, and what macOS has in its place', () => {
  const linux = lines(installed('linux').menu)
  expect(linux.join('\n')).toBe(MENU.trim())
  const mac = lines(installed('darwin').menu)
  expect(linux.filter((line) => !mac.includes(line))).toEqual([
    '  Configurações…  Ctrl+,',
    '  Sair  (quit)',
    '  Ferramentas de desenvolvimento  Ctrl+Shift+I  (toggleDevTools)',
  ])
  expect(mac.filter((line) => !linux.includes(line))).toEqual([
    'Trevalion Lumacrest',
    '  Configurações…  Cmd+,',
    '  Serviços  (services)',
    '  Ocultar Trevalion Lumacrest  (hide)',
    '  Ocultar outros  (hideOthers)',
    '  Mostrar tudo  (unhide)',
    '  Encerrar Trevalion Lumacrest  (quit)',
    '  Colar e ajustar estilo  (pasteAndMatchStyle)',
    '  Ferramentas de desenvolvimento  Alt+Cmd+I  (toggleDevTools)',
    '  Ampliar janela  (zoom)',
    '  Trazer tudo para a frente  (front)',
  ])
})

test('a change of language, and nothing else, puts a new menu in place', () => {
  const host = installed('darwin')
  installAppMenu()
  const setMenu = vi.spyOn(host, 'setMenu')
  updateSettings({ offlineGraceDays: 3 })
  expect(setMenu).not.toHaveBeenCalled()
  const keys = () => lines(host.menu).map((line) => line.trim().split('  ').slice(1).join())
  const before = keys()
  for (const [language, file] of [
    ['en', 'File'],
    ['es', 'Archivo'],
  ] as const) {
    updateSettings({ language })
    expect(host.menu[1]).toMatchObject({ label: file })
    expect(keys()).toEqual(before)
    expect(host.aboutPanel.credits).toMatch(language === 'en' ? /^Made by/ : /^Hecho por/)
  }
  expect(setMenu).toHaveBeenCalledTimes(2)
})

test('a screen chosen while the page loads is shown when it has loaded', () => {
  const host = installed('darwin', { manual: true })
  host.choose('Exibir', 'Ir para', 'Laboratório')
  const [window] = host.windows()
  expect(host.sent).toEqual([])
  window!.finishLoading()
  window!.finishLoading()
  host.choose('Análise', 'Verificar instalação do R')
  host.choose('Análise', 'Pacotes R…')
  host.choose('Análise', 'Executar análise')
  host.choose('Arquivo', 'Abrir imagem…')
  host.choose('Arquivo', 'Novo projeto…')
  host.choose('Arquivo', 'Importar conjunto de dados BIDS…')
  expect(host.sent.map(({ payload }) => payload)).toEqual([
    '/laboratorio',
    '/configuracoes?acao=verificar-r',
    '/configuracoes?acao=pacotes-r',
    '/laboratorio?acao=executar',
    '/visualizador?acao=abrir-imagem',
    '/meus-dados?acao=novo-projeto',
    '/meus-dados?acao=importar-bids',
  ])
  expect(host.windows()).toHaveLength(1)
})

test('the menu opens folders, sites and the box about the application', async () => {
  const host = installed('linux')
  const main = createMainWindow()
  host.choose('Ajuda', 'Abrir pasta de dados do aplicativo')
  host.choose('Ajuda', 'Site do projeto R')
  host.answer.message = () => 1
  host.choose('Ajuda', 'Sobre o Trevalion Lumacrest')
  await expect.poll(() => host.opened.addresses).toHaveLength(2)
  expect(host.opened).toEqual({
    paths: [host.folder('userData')],
    addresses: ['https://www.r-project.org/', 'https://portal.trevalion.example/'],
    revealed: [],
  })
  expect(host.asked).toMatchObject([{ kind: 'message', parent: main }])
})
