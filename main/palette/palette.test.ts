import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { RScriptMeta } from '../../shared/scripts'
import { useHost } from '../app'
import * as models from '../models'
import { listScripts } from '../scripts'
import { indice } from '.'
import { juntar } from './texts'

vi.mock('../scripts', () => ({ listScripts: vi.fn(() => []) }))
vi.mock('../models', () => ({ definicoes: vi.fn(() => []), cartoesDoModelo: vi.fn(() => []) }))

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReset()
  vi.spyOn(console, 'error').mockReset()
  useHost(createFakeHost())
})

const item = (id: string, ...[idioma]: Parameters<typeof indice>) =>
  indice(idioma).find((other) => other.id === id)

test('screens, tabs, tools and actions all have their texts', () => {
  expect(indice()).toHaveLength(12 + 11 + 9 + 3)
  expect(console.warn).not.toHaveBeenCalled()
  expect(item('aba:conta@/configuracoes')).toEqual({
    id: 'aba:conta@/configuracoes',
    kind: 'tela',
    titulo: 'Conta',
    detalhe: 'Configurações',
    icone: '👤',
    rota: '/configuracoes',
    params: { aba: 'conta' },
    termos: ['Conta', 'Account', 'Cuenta', 'Configurações', 'Settings', 'Configuración', '/configuracoes'],
  })
  expect(item('ferramenta:pincel', 'en')).toMatchObject({ titulo: 'Brush', exigeArquivo: true })
})

test('a card is found by its models, and a model by its cards', () => {
  const card = {
    id: 'hipocampo',
    title: 'Hipocampo',
    summary: 'Mede',
    category: 'imagem',
    tags: ['volumetria'],
  }
  vi.mocked(listScripts).mockReturnValue([card, card] as RScriptMeta[])
  const definition: models.ModelDefinition = {
    id: 'aplicar-x',
    tarefa: 'segmentacao',
    runtime: 'onnx',
    modalidades: ['nifti'],
    usoComercial: true,
    arquivos: [],
  }
  vi.mocked(models.definicoes).mockReturnValue([definition])
  vi.mocked(models.cartoesDoModelo).mockReturnValue(['hipocampo'])
  expect(indice().filter(({ kind }) => kind === 'card')).toEqual([
    {
      id: 'card:hipocampo',
      kind: 'card',
      titulo: 'Hipocampo',
      detalhe: 'Mede',
      icone: '🧩',
      rota: '/laboratorio',
      params: { script: 'hipocampo' },
      termos: expect.arrayContaining(['Hipocampo', 'Image processing', 'volumetria', 'aplicar-x']),
    },
  ])
  // Nobody wrote this model's title.
  expect(item('modelo:aplicar-x')).toBeUndefined()
})

test('without the card library everything else is still there', () => {
  vi.mocked(listScripts).mockImplementation(() => {
    throw new Error('disco')
  })
  expect(item('tela:painel')?.titulo).toBe('Painel')
})

test('terms that differ in accents or case only are kept once', () => {
  expect(juntar(' Visão ', 'visao', 'VISÃO', undefined, '', 'a'.repeat(450))).toEqual([
    'Visão',
    'a'.repeat(400),
  ])
})
