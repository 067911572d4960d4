import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { LocalValidationRecord } from '../../shared/rigor'
import { t, tn } from '../shell'
import {
  AcoesDoPeso,
  compatibilidade,
  estadoAusente,
  exigencias,
  FichaModelo,
  linhasDeExigencia,
  modelosDeEtiquetas,
  partirNomeBids,
  porcentagem,
  reconhecer,
  reconhecerManual,
} from '.'

const MB = 1024 * 1024
const model = (more: Partial<ModelCatalogEntry> = {}): ModelCatalogEntry => ({
  id: 'sono',
  tarefa: 'segmentacao',
  runtime: 'onnx',
  usoComercial: false,
  licencaUrl: 'https://exemplo.org/termos',
  titulo: 'Lesões',
  proposito: 'Marca lesões.',
  licenca: 'Licença X',
  ressalva: '',
  modalidades: ['nifti'],
  bytes: 3 * MB,
  bytesTransferencia: 2 * MB,
  arquivos: [],
  ...more,
})
const status = (state: ModelStatus['state'], more: Partial<ModelStatus> = {}): ModelStatus => ({
  id: 'sono',
  state,
  bytesTotal: 3 * MB,
  bytesProntos: MB,
  ...more,
})

/** Each text that people read, and each tooltip in brackets. */
function shown(view: ReactNode): string {
  return renderToStaticMarkup(view)
    .replace(/<span class="icon[^>]*>[^<]*<\/span>/g, '')
    .replace(/<button[^>]*disabled=""[^>]*>/g, '<button>(off) ')
    .replace(/<[^>]* title="([^"]*)"[^>]*>/g, '[$1] ')
    .replace(/(<[^>]*>)+/g, '\n')
    .trim()
}

const NOTICE = 'Os autores só permitem'
const PENDING = 'ainda não aceitou os termos'
const SETTLED = 'Nenhum aceite pendente'
const OPEN_TERMS = 'Ler os termos'
const UNKNOWN = 'Esta versão não conhece a origem'

test.each<[string, Partial<ModelCatalogEntry>, ModelStatus, string[]]>([
  ['not accepted', {}, estadoAusente(model()), [NOTICE, PENDING, OPEN_TERMS]],
  ['accepted', {}, status('ausente'), [SETTLED, OPEN_TERMS]],
  ['on its way', {}, status('baixando'), [NOTICE, PENDING, OPEN_TERMS]],
  ['ready', {}, status('pronto'), [SETTLED, OPEN_TERMS]],
  ['ready, never accepted', {}, { ...status('pronto'), licencaRestrita: true }, [PENDING, OPEN_TERMS]],
  ['free for every use', { usoComercial: true }, status('ausente'), []],
  ['terms that nobody can open', { licencaUrl: undefined }, estadoAusente(model()), []],
  ['weights that nobody can fetch', { sourceUnknown: true }, estadoAusente(model()), [UNKNOWN]],
  ['the same, put here by hand', { sourceUnknown: true }, status('pronto'), [SETTLED, OPEN_TERMS]],
])('what is said of terms and source: %s', (_, more, state, said) => {
  const entry = model(more)
  const nothing = () => {}
  const actions = { ocupado: false, cancelando: false, onBaixar: nothing, onCancelar: nothing }
  const buttons = <AcoesDoPeso {...actions} entry={entry} status={state} onLerLicenca={nothing} />
  const text = shown(<FichaModelo entry={entry} status={state} acoes={buttons} />)
  expect([NOTICE, PENDING, SETTLED, OPEN_TERMS, UNKNOWN].filter((part) => text.includes(part))).toEqual(said)
})

test.each<[ModelStatus, Partial<ModelCatalogEntry>, string]>([
  [status('ausente'), {}, '2,00 MB'],
  [status('pronto', { path: '/m' }), {}, '[Em /m] pronto, 3,00 MB'],
  [status('baixando'), {}, '[1,00 MB de 3,00 MB] baixando 33%'],
  [status('baixando', { bytesTotal: 0 }), {}, '[1,00 MB de 3,00 MB] baixando 0%'],
  [status('erro', { error: 'O disco encheu.' }), {}, '[O disco encheu.] o download falhou'],
  [
    status('ausente'),
    { arquivos: [{ path: 'a', bytes: 1, produzidoLocalmente: { fonte: 'F', receita: 'R' } }] },
    'Origem: F. Como é feito: R.] de uma pasta',
  ],
])('the state of the weights: %o', (state, more, text) => {
  expect(shown(<FichaModelo entry={model(more)} status={state} />)).toContain(text)
})

test('what is known of a model, by others and by oneself', () => {
  const own = (more: Partial<LocalValidationRecord>) =>
    ({ tipo: 'segmentacao', n: 30, metricas: {}, referencia: 'manual', ...more }) as LocalValidationRecord
  const entry = model({
    evidencia: [
      { tipo: 'interna', metrica: 'Dice', valor: '0,71', n: 1, coorte: 'centros do treino', fonte: 'doi:1' },
      { tipo: 'externa', metrica: 'AUROC', coorte: '' },
    ],
  })
  const validacoes = [
    own({ quando: '1', metricas: { Dice: { media: 0.5, mediana: 0.684 }, HD95: {} } }),
    own({ quando: '2', n: 12, exploratorio: true }),
  ]
  const text = shown(<FichaModelo entry={entry} validacoes={validacoes} nivel="completa" />)
  expect(text.replaceAll('\n', '')).toContain(
    'DesempenhoInterna · Dice 0,71 · 1 caso · centros do treinodoi:1Externa · AUROC' +
      'Medida por você, em máscaras · Dice 0,68 · HD95 (mm) · 30 casos · referência manual' +
      'Medida por você, em máscaras · 12 casos · exploratória · referência manual',
  )
  expect(text).toContain('[Medido em dados de fora do treino] Validação externa')
  expect(text).toContain('[Medida exploratória')
  const sure = shown(<FichaModelo entry={entry} validacoes={[validacoes[0]!, own({ n: 12 })]} />)
  expect(sure).toContain('[42 casos] Medido por você')
  expect(sure).not.toContain('doi:1')
})

test('what a model needs: the demands on people, else what its network receives', () => {
  const demands = {
    requisitos: {
      modalidades: ['nifti' as const],
      combinacoes: [['T1c', 'FLAIR'], ['T1']],
      semCranio: false,
      resolucaoMm: 0.75,
      canais: 2,
    },
    exige: { canais: '4', resolucao_mm: 0.75, matriz: '96x96x96', espaco: 'SRI24' },
  }
  expect(linhasDeExigencia(model(demands), t, tn)).toEqual([
    'Tipo de arquivo: Volume NIfTI',
    'Uma destas combinações de sequências: T1c + FLAIR · T1',
    'Voxels de 0,75 mm nos três eixos',
    'Número de volumes: 2',
  ])
  expect(linhasDeExigencia(model({ ...demands, requisitos: { semCranio: false } }), t, tn)).toEqual([
    '4 volumes',
    'voxels de 0,75 mm',
    'grade de 96x96x96',
    'espaco: SRI24',
  ])
  const signal = { modalidades: ['eeg' as const], exige: { canais: 1, taxa_hz: 256, janela_s: 60 } }
  expect(exigencias(model(signal), t, tn)).toEqual(['1 canal', '256 Hz', 'trechos de 60 s'])
})

test.each([
  [{ exige: { canais: 1 } }, null, 'sem-dado', '1 volume'],
  [{}, 'dicom', 'converter', 'a.x'],
  [{}, 'eeg', 'incompativel', 'O modelo lê Volume NIfTI; o arquivo aberto é Sinal eletrofisiológico.'],
  [{ exige: { canais: 1 } }, 'nifti', 'depende', '1 volume'],
  [{ modalidades: [] }, 'table', 'compativel', 'a.x'],
] as const)('a model %o and an open document of the kind %s: %s', (more, kind, estado, reason) => {
  const entry = model(more as Partial<ModelCatalogEntry>)
  const verdict = compatibilidade(entry, kind && { name: 'a.x', kind }, t, tn)
  expect(verdict).toEqual({ estado, motivo: expect.stringContaining(reason) })
})

test.each<[path: string, sequencia: string | null, evidencia?: string, espaco?: string]>([
  ['/d/sub-01_ses-1_T1w.nii.gz', 't1', '_t1w'],
  ['C:\\d\\sub-01_ce-gd_T1w.nii.gz', 't1c', 'ce-gd + _t1w'],
  ['sub-01_ce-gd_FLAIR.nii', 'flair', '_flair (ce-gd)'],
  ['sub-01_space-MNI152_T1w.nii', 't1', '_t1w', 'MNI152'],
  ['sub-01_space-MNI152_mask.nii', null, undefined, 'MNI152'],
  ['sub-01_run-1.nii', null],
])('the sequence of %s', (path, sequencia, evidencia, espaco) => {
  const origem = sequencia ? 'bids' : 'desconhecida'
  expect(reconhecer(path)).toEqual({ sequencia, origem, evidencia, espaco })
})

test('names and labels that people write in their own ways', () => {
  const { entidades, sufixo } = partirNomeBids('/x/SUB-01_Run-_foo-1_sub-02__Bold.nii.gz/')
  expect([[...entidades], sufixo]).toEqual([[['sub', '02']], 'bold'])
  expect(reconhecerManual(' T1 pós-contraste ')).toEqual({
    sequencia: 't1c',
    origem: 'manual',
    evidencia: 'T1 pós-contraste',
  })
  expect(reconhecerManual('  ').sequencia).toBeNull()
  const known = new Map([['sono', model()]])
  expect(modelosDeEtiquetas([' Sono ', 'sono', 'eeg'], known)).toEqual([model()])
  expect(porcentagem(status('baixando', { bytesProntos: 9 * MB }))).toBe(100)
})
