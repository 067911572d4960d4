import type { MenuItem, MenuRole } from '../../host/host'
import { APP_NAME, DEFAULT_PORTAL_URL, OPENNEURO_SITE, ROUTES, type RouteKey } from '../../shared/constants'
import type { TextKey } from '../../shared/i18n'
import { abrirPastaLocal, openExternalUrl } from '../app/external'
import { log } from '../app/logger'
import { irPara } from '../app/main-window'
import { jobsDir, userDataDir, workspaceDir } from '../app/paths'
import { currentHost } from '../app/platform'
import { onSettingsChanged } from '../app/settings'
import { t } from '../app/translation'
import { aplicarPainelSobre, showAboutDialog } from './about'

const URL_DOCUMENTACAO = `${DEFAULT_PORTAL_URL}/documentacao`
const URL_SUPORTE = `${DEFAULT_PORTAL_URL}/contato`
const URL_PROJETO_R = 'https://www.r-project.org/'

/** The screens with a digit of their own, in the order of the digits. */
const SECOES: [TextKey, RouteKey][] = [
  ['menu.secao.painel', 'dashboard'],
  ['menu.secao.explorar', 'explore'],
  ['menu.secao.meus_dados', 'workspace'],
  ['menu.secao.visualizador', 'viewer'],
  ['menu.secao.laboratorio', 'lab'],
  ['menu.secao.biblioteca', 'library'],
  ['menu.secao.resultados', 'results'],
  ['menu.secao.historico', 'history'],
  ['menu.secao.configuracoes', 'settings'],
]

const SEPARATOR: MenuItem = { type: 'separator' }

let followsLanguage = false

/** Puts the application's menu in place, and anew whenever the language changes. */
export function installAppMenu(): void {
  applyMenu()
  if (followsLanguage) return
  followsLanguage = true
  onSettingsChanged((next, previous) => {
    if (next.language === previous.language) return
    applyMenu()
    log.info('[menu] Idioma alterado para', next.language, '— menu nativo e painel Sobre remontados.')
  })
}

function applyMenu(): void {
  currentHost().setMenu(buildAppMenu())
  aplicarPainelSobre()
}

function buildAppMenu(): MenuItem[] {
  const mac = currentHost().facts().platform === 'darwin'
  return [
    ...(mac ? [menuDoAplicativoMac()] : []),
    menuArquivo(mac),
    menuEditar(mac),
    menuExibir(mac),
    menuAnalise(),
    menuJanela(mac),
    menuAjuda(mac),
  ]
}

function menuDoAplicativoMac(): MenuItem {
  const app = { app: APP_NAME }
  return {
    type: 'submenu',
    label: APP_NAME,
    items: [
      { label: t('menu.sobre', app), click: showAboutDialog },
      SEPARATOR,
      goTo('menu.configuracoes', ROUTES.settings, 'Cmd+,'),
      SEPARATOR,
      role('menu.app.servicos', 'services'),
      SEPARATOR,
      { label: t('menu.app.ocultar', app), role: 'hide' },
      role('menu.app.ocultar_outros', 'hideOthers'),
      role('menu.app.mostrar_tudo', 'unhide'),
      SEPARATOR,
      { label: t('menu.app.encerrar', app), role: 'quit' },
    ],
  }
}

function menuArquivo(mac: boolean): MenuItem {
  return {
    type: 'submenu',
    label: t('menu.arquivo'),
    items: [
      goTo('menu.arquivo.novo_projeto', `${ROUTES.workspace}?acao=novo-projeto`, 'CmdOrCtrl+N'),
      goTo('menu.arquivo.abrir_imagem', `${ROUTES.viewer}?acao=abrir-imagem`, 'CmdOrCtrl+O'),
      goTo('menu.arquivo.importar_bids', `${ROUTES.workspace}?acao=importar-bids`, 'CmdOrCtrl+Shift+O'),
      SEPARATOR,
      goTo(
        'menu.arquivo.exportar_relatorio',
        `${ROUTES.results}?acao=exportar-relatorio`,
        'CmdOrCtrl+Shift+E',
      ),
      SEPARATOR,
      action('menu.arquivo.pasta_trabalho', () => abrirPastaLocal(workspaceDir())),
      action('menu.arquivo.pasta_execucoes', () => abrirPastaLocal(jobsDir())),
      SEPARATOR,
      ...(mac
        ? [role('menu.fechar_janela', 'close')]
        : [
            goTo('menu.configuracoes', ROUTES.settings, 'Ctrl+,'),
            SEPARATOR,
            role('menu.arquivo.sair', 'quit'),
          ]),
    ],
  }
}

function menuEditar(mac: boolean): MenuItem {
  return {
    type: 'submenu',
    label: t('menu.editar'),
    items: [
      role('menu.editar.desfazer', 'undo'),
      role('menu.editar.refazer', 'redo'),
      SEPARATOR,
      role('menu.editar.recortar', 'cut'),
      role('acao.copiar', 'copy'),
      role('menu.editar.colar', 'paste'),
      ...(mac ? [role('menu.editar.colar_ajustando', 'pasteAndMatchStyle')] : []),
      role('menu.editar.excluir', 'delete'),
      ...(mac ? [] : [SEPARATOR]),
      role('menu.editar.selecionar_tudo', 'selectAll'),
    ],
  }
}

function menuExibir(mac: boolean): MenuItem {
  return {
    type: 'submenu',
    label: t('menu.exibir'),
    items: [
      role('menu.exibir.recarregar', 'reload', 'F5'),
      role('menu.exibir.forcar_recarga', 'forceReload', 'Shift+F5'),
      role('menu.exibir.ferramentas', 'toggleDevTools', mac ? 'Alt+Cmd+I' : 'Ctrl+Shift+I'),
      SEPARATOR,
      role('menu.exibir.tamanho_original', 'resetZoom'),
      role('menu.exibir.ampliar', 'zoomIn'),
      role('menu.exibir.reduzir', 'zoomOut'),
      SEPARATOR,
      role('menu.exibir.tela_cheia', 'togglefullscreen'),
      SEPARATOR,
      {
        type: 'submenu',
        label: t('menu.exibir.ir_para'),
        items: SECOES.map(([label, route], i) => goTo(label, ROUTES[route], `CmdOrCtrl+${i + 1}`)),
      },
    ],
  }
}

function menuAnalise(): MenuItem {
  return {
    type: 'submenu',
    label: t('menu.analise'),
    items: [
      goTo('menu.analise.executar', `${ROUTES.lab}?acao=executar`, 'CmdOrCtrl+R'),
      goTo('menu.analise.cancelar', `${ROUTES.lab}?acao=cancelar`, 'CmdOrCtrl+.'),
      SEPARATOR,
      goTo('menu.analise.console', `${ROUTES.lab}?acao=console`, 'CmdOrCtrl+Shift+K'),
      goTo('menu.secao.biblioteca', ROUTES.library),
      goTo('menu.analise.resultados', ROUTES.results),
      goTo('menu.analise.historico', ROUTES.history),
      SEPARATOR,
      goTo('menu.analise.verificar_r', `${ROUTES.settings}?acao=verificar-r`),
      goTo('menu.analise.pacotes_r', `${ROUTES.settings}?acao=pacotes-r`),
    ],
  }
}

function menuJanela(mac: boolean): MenuItem {
  return {
    type: 'submenu',
    label: t('menu.janela'),
    items: [
      role('menu.janela.minimizar', 'minimize'),
      ...(mac
        ? [role('menu.janela.ampliar', 'zoom'), SEPARATOR, role('menu.janela.frente', 'front')]
        : [role('menu.fechar_janela', 'close')]),
    ],
  }
}

function menuAjuda(mac: boolean): MenuItem {
  return {
    type: 'submenu',
    label: t('menu.ajuda'),
    help: true,
    items: [
      action('menu.ajuda.portal', () => openExternalUrl(DEFAULT_PORTAL_URL)),
      action('menu.ajuda.documentacao', () => openExternalUrl(URL_DOCUMENTACAO)),
      action('menu.ajuda.suporte', () => openExternalUrl(URL_SUPORTE)),
      SEPARATOR,
      action('menu.ajuda.openneuro', () => openExternalUrl(OPENNEURO_SITE)),
      action('menu.ajuda.projeto_r', () => openExternalUrl(URL_PROJETO_R)),
      SEPARATOR,
      action('menu.ajuda.pasta_dados', () => abrirPastaLocal(userDataDir())),
      ...(mac ? [] : [SEPARATOR, { label: t('menu.sobre', { app: APP_NAME }), click: showAboutDialog }]),
    ],
  }
}

function goTo(label: TextKey, route: string, accelerator?: string): MenuItem {
  return { label: t(label), accelerator, click: () => irPara(route) }
}

function action(label: TextKey, click: () => void): MenuItem {
  return { label: t(label), click }
}

/** What the system does by itself, with its own accelerator when none is given. */
function role(label: TextKey, name: MenuRole, accelerator?: string): MenuItem {
  return { label: t(label), role: name, accelerator }
}
