import { beforeEach, expect, test, vi } from 'vitest'
import type { Lumacrest } from '../../../../bridge/lumacrest'
import type { MaskWriteRequest, Triple } from '../../../../shared/imaging'
import type { MaskReview, MaskReviewRecord } from '../../../../shared/rigor'
import { connectBridge, useStore as useShell } from '../../../shell'
import { sampleView, sampleVolume } from '../../planes/dev/sampleView'
import { carregarSobreposicao } from '../../planes/overlay'
import type { VolumeView } from '../../planes/view'
import { ACTIONS } from '../actions'
import { criarMascaraVazia, gravarSegmentacao } from '../files'
import { followEditor } from '../followEditor'
import { alterarSegmento, apagarSegmento, criarSegmento } from '../segments'
import { editorOf, isUnsaved, setParameters } from '../state'
import { abrirPasso, desfazer, fecharPasso, publicar } from '../undo'
import { changeReview, decide, destravarProposta } from './actions'
import { editarComoSegmentos } from './adopt'
import { continueReview } from './resume'
import { earlierReview } from './review'
import { gravarRevisao } from './save'

const DIMS: Triple = [7, 1, 1]
const PROPOSAL = '/d/glioma-rotulos.nii.gz'
const PROPOSED = [2, 2, 1, 1, 4, 4, 0]
const NAME = '/d/glioma-rotulos_revisada'
const ok = <T>(data: T) => ({ ok: true, data })
const failed = (error: string, code = '') => ({ ok: false, error, code })

/** A folder, which fails as the test says. */
function folder() {
  const files = new Map<string, unknown>([[PROPOSAL, Uint8Array.from(PROPOSED)]])
  const fails = { stat: '', read: '', table: '', record: '' }
  const whileWriting = vi.fn()
  const saveDialog = vi.fn(async (_: string) => PROPOSAL)
  const recordOf = (mask: string) => mask.replace('.nii.gz', '.revisao.json')
  connectBridge({
    models: { list: async () => [] },
    fs: {
      saveDialog,
      stat: async (path: string) =>
        files.has(path) && path !== fails.stat ? ok({ modifiedAt: '' }) : failed('', 'EREAD'),
      writeFile: async (path: string, text: string) => {
        if (fails.table) return failed(fails.table)
        files.set(path, text)
        return ok({ path })
      },
    },
    img: {
      nifti: async (path: string) =>
        ok(sampleVolume({ dims: DIMS, data: Float32Array.from(files.get(path) as Uint8Array) })),
      writeMask: async ({ destPath, data, valores, somenteNovo }: MaskWriteRequest) => {
        if (somenteNovo && files.has(destPath)) return failed('taken', 'EEXIST')
        files.set(
          destPath,
          Array.from(data, (label) => valores![label]!),
        )
        whileWriting()
        return ok({ path: destPath, bytes: 1, contagem: [] })
      },
    },
    mask: {
      readReview: async (mask: string) =>
        fails.read ? failed(fails.read) : ok(files.get(recordOf(mask)) ?? null),
      saveReview: async (mask: string, review: MaskReview) => {
        if (fails.record) return failed(fails.record)
        files.set(recordOf(mask), { ...review, quando: `${files.size}`, hashRevisada: '' })
        return ok({ path: recordOf(mask) })
      },
    },
  } as unknown as Lumacrest)
  return { files, fails, whileWriting, saveDialog }
}

beforeEach(() => {
  vi.stubGlobal('innerWidth', 1440)
  useShell.setState({ toasts: [] })
})
const messages = () => useShell.getState().toasts.map(({ kind, message }) => `${kind}: ${message}`)
const stateOf = (view: VolumeView) => editorOf(view).getState()
const labelsOf = (view: VolumeView) => [...stateOf(view).estado!.rotulos]

async function openProposal(path = PROPOSAL) {
  const view = sampleView({ dims: DIMS })
  followEditor(view)
  await carregarSobreposicao(view, path)
  await editarComoSegmentos(view)
  changeReview(view, ({ revisor }) => ({ revisor: { ...revisor, nome: 'Ana' } }))
  return view
}

function draw(view: VolumeView, voxel: number, label: number) {
  const step = abrirPasso(view, 'segmentacao.ferramenta.pincel')
  stateOf(view).estado!.rotulos[voxel] = label
  publicar(view)
  fecharPasso(view, step)
}

async function save(view: VolumeView) {
  await vi.waitFor(() => expect(stateOf(view).revisao!.contagem).not.toBeNull())
  const saving = gravarRevisao(view)
  await vi.waitFor(() => expect(stateOf(view).pergunta).not.toBeNull())
  stateOf(view).pergunta!.answer(true)
  await saving
}

test('mask, table and record are of one moment, and a review is taken up where it was left', async () => {
  const { files, fails, whileWriting } = folder()
  const other = Uint8Array.of(9)
  files.set(`${NAME}.nii.gz`, other)
  const view = await openProposal()
  await gravarRevisao(view)
  expect(stateOf(view).pergunta).toBeNull()
  destravarProposta(view)
  criarSegmento(view)
  alterarSegmento(view, 3, { nome: 'Cisto' })
  draw(view, 6, 3)
  decide(view, 4, 'recusado')
  apagarSegmento(view, 1)
  // A disk that stumbles says nothing of what is there.
  fails.stat = `${NAME}.nii.gz`
  whileWriting.mockImplementationOnce(() => draw(view, 0, 3))
  await save(view)
  expect(files.get(`${NAME}.nii.gz`)).toBe(other)
  expect(files.get(`${NAME}-2.nii.gz`)).toEqual([2, 2, 0, 0, 0, 0, 5])
  expect(files.get(`${NAME}-2_volumes.csv`)).toMatch(
    /\n2,Tumor inteiro,corrigido,2,2,.*\n3,Cisto,corrigido,1,1,.*\n$/,
  )
  const record = files.get(`${NAME}-2.revisao.json`) as MaskReviewRecord
  expect(record.segmentos.map(({ id, decisao, dice }) => [id, decisao, dice])).toEqual([
    [2, 'corrigido', 0.5],
    [4, 'recusado', 1],
    [3, 'corrigido', null],
    // With the tumour that enhances, which lies in it.
    [1, 'recusado', 2 / 3],
  ])
  // What was drawn meanwhile is in no file.
  expect(isUnsaved(stateOf(view))).toBe(true)

  const later = await openProposal()
  await continueReview(later, earlierReview(stateOf(later).revisao!)!)
  expect(labelsOf(later)).toEqual([2, 2, 1, 1, 4, 4, 3])
  expect(stateOf(later).estado!.segmentos.at(-1)).toMatchObject({ id: 3, valor: 5, nome: 'Cisto' })
  expect(stateOf(later).revisao!.verdict.decisoes.get(4)).toBe('recusado')
  desfazer(later)
  expect(labelsOf(later)).toEqual(PROPOSED)

  // Either all of it comes, or nothing.
  draw(later, 0, 0)
  changeReview(later, ({ revisor }) => ({ revisor: { ...revisor, nome: 'Bia' } }))
  decide(later, 4, 'aceito')
  for (const [agrees, labels, decision] of [
    [false, [0, ...PROPOSED.slice(1)], 'aceito'],
    [true, [2, 2, 1, 1, 4, 4, 3], 'recusado'],
  ] as const) {
    const continuing = continueReview(later, earlierReview(stateOf(later).revisao!)!)
    await vi.waitFor(() => expect(stateOf(later).pergunta).not.toBeNull())
    stateOf(later).pergunta!.answer(agrees)
    await continuing
    expect(labelsOf(later)).toEqual(labels)
    expect(stateOf(later).revisao!.verdict.decisoes.get(4)).toBe(decision)
    expect(stateOf(later).revisao!.revisor.nome).toBe('Bia')
  }
})

test('each reader goes on with their own review, which no mask without a record hides', async () => {
  const { files } = folder()
  const signed = (nome: string, quando: string) => ({
    ...{ modelId: 'm', quando, revisor: { nome }, hashRevisada: '' },
    segmentos: [{ id: 2, nome: '', decisao: 'aceito' }],
  })
  for (const [name, record] of Object.entries({
    '': signed('Ana', '2026-01'),
    '-2': signed('Bia', '2026-02'),
    '-3': null,
  })) {
    files.set(`${NAME}${name}.nii.gz`, Uint8Array.from(PROPOSED))
    if (record) files.set(`${NAME}${name}.revisao.json`, record)
  }
  const view = await openProposal()
  const offered = (nome: string) => {
    changeReview(view, ({ revisor }) => ({ revisor: { ...revisor, nome } }))
    return earlierReview(stateOf(view).revisao!)?.mascara
  }
  expect(['ana ', 'Bia', 'Caio', ''].map(offered)).toEqual(
    ['', '-2', '-2', '-2'].map((name) => `${NAME}${name}.nii.gz`),
  )
})

test('the mask alone lacks what was refused, too, and has no name of a review', async () => {
  const { files, saveDialog } = folder()
  const view = await openProposal()
  destravarProposta(view)
  decide(view, 4, 'recusado')
  saveDialog.mockImplementationOnce(async (path: string) => path)
  await gravarSegmentacao(view)
  expect(files.get('/d/glioma-rotulos_mascara.nii.gz')).toEqual([2, 2, 1, 1, 0, 0, 0])
})

test('a record names the tools that changed the mask, and counts the time for which that was on display', async () => {
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => queueMicrotask(action))
  const now = vi.spyOn(Date, 'now')
  const { files } = folder()
  const view = await openProposal()
  const pass = (seconds: number, displayed: boolean) => {
    now.mockReturnValue(Date.now() + 1000 * seconds)
    view.setState({ displayed })
  }
  pass(0, true)
  destravarProposta(view)
  pass(20, false)
  pass(40_000, true)
  setParameters(view, { margemMm: 1 })
  for (const segmentoAtivo of [2, 4]) {
    editorOf(view).setState({ segmentoAtivo })
    for (const tool of ['margem', 'ilhas'] as const) {
      ACTIONS[tool](view)
      await vi.waitFor(() => expect(stateOf(view).ocupadoLocal).toBeNull())
    }
  }
  apagarSegmento(view, 1)
  desfazer(view)
  pass(10, true)
  await save(view)
  now.mockRestore()
  expect(files.get(`${NAME}.revisao.json`)).toMatchObject({ ferramentas: ['margem'], duracaoS: 30 })
})

test('of a record that was edited elsewhere only what can be read counts', async () => {
  const { files } = folder()
  files.set(`${NAME}.nii.gz`, Uint8Array.of(2, 2, 0, 0, 4, 4, 3))
  files.set(`${NAME}.revisao.json`, {
    segmentos: [null, { id: 1, nome: { a: 1 }, decisao: 'recusado' }, { id: 3, nome: ['Cisto'] }],
    quando: '2026',
    ferramentas: 'pincel',
    revisor: { nome: { a: 1 } },
    observacao: 7,
  })
  const view = await openProposal()
  await continueReview(view, earlierReview(stateOf(view).revisao!)!)
  const { estado, revisao } = stateOf(view)
  expect(labelsOf(view)).toEqual([2, 2, 1, 1, 4, 4, 3])
  expect(estado!.segmentos.every(({ nome }) => typeof nome === 'string' && nome)).toBe(true)
  expect(revisao).toMatchObject({ ferramentas: [], revisor: { nome: 'Ana' }, verdict: { observacao: '' } })
})

test.each([null, {}])('a mask whose record is missing or damaged is taken up too (%o)', async (record) => {
  const { files } = folder()
  if (record) files.set(`${NAME}.revisao.json`, record)
  files.set(`${NAME}.nii.gz`, Uint8Array.of(2, 0, 0, 0, 4, 4, 0))
  const view = await openProposal()
  await continueReview(view, earlierReview(stateOf(view).revisao!)!)
  expect(labelsOf(view)).toEqual([2, 0, 1, 1, 4, 4, 0])
  expect([...stateOf(view).revisao!.verdict.decisoes]).toEqual([[1, 'recusado']])
})

test('whatever fails, what is on the disk is told, and a mask never lies where no record may', async () => {
  const { files, fails } = folder()
  const begin = async () => {
    const view = await openProposal()
    destravarProposta(view)
    draw(view, 0, 1)
    decide(view, 4, 'recusado')
    return view
  }
  let view = await begin()
  useShell.setState({ toasts: [] })
  await gravarSegmentacao(view)
  expect([...(files.get(PROPOSAL) as Uint8Array)]).toEqual(PROPOSED)
  fails.read = 'forbidden'
  await save(view)
  expect(files.size).toBe(1)
  // Known from now on.
  await gravarRevisao(view)
  expect(stateOf(view).pergunta).toBeNull()
  fails.read = ''
  view = await begin()
  useShell.setState(({ toasts }) => ({ toasts: toasts.filter(({ kind }) => kind === 'error') }))
  fails.record = 'full'
  await save(view)
  expect(isUnsaved(stateOf(view))).toBe(true)
  fails.record = ''
  fails.table = 'full.'
  await save(view)
  expect(isUnsaved(stateOf(view))).toBe(false)
  expect(messages()).toEqual([
    expect.stringContaining('glioma-rotulos.nii.gz é a proposta do modelo'),
    'error: forbidden. Nenhum arquivo foi gravado.',
    'error: full. Ficaram no disco, sem o registro da revisão: glioma-rotulos_revisada.nii.gz, glioma-rotulos_revisada_volumes.csv.',
    'success: undefined',
    'warning: full. A máscara e o registro da revisão estão gravados.',
  ])
})

test('lesions are decided one by one and are one class in the file, which comes apart again', async () => {
  const { files } = folder()
  const proposal = '/d/wmh-segmentacao.nii.gz'
  files.set(proposal, [77, 77, 0, 0, 77, 0, 41])
  const [lesions, large, small] = [77, 1, 2]
  const view = await openProposal(proposal)
  destravarProposta(view)
  decide(view, lesions, 'recusado')
  expect([...stateOf(view).revisao!.verdict.decisoes.keys()]).toEqual([lesions, large, small])
  // Takes its class back, but not the other one.
  decide(view, large, 'corrigido')
  draw(view, 2, lesions)
  // Where the refused one was, too.
  draw(view, 4, lesions)
  await save(view)
  const saved = (name: string) => files.get(`/d/wmh-segmentacao_revisada${name}`)
  expect(saved('.nii.gz')).toEqual([77, 77, 77, 0, 77, 0, 41])
  expect(saved('_volumes.csv')).toMatch(/\n77,.*,corrigido,4,2,sim,.*,77\n1,Lesão 1,corrigido,2,2,.*,77\n$/)
  const first = saved('.revisao.json') as MaskReviewRecord
  expect(first.segmentos.map(({ id, valor, decisao, volumeMm3 }) => [id, valor, decisao, volumeMm3])).toEqual(
    [
      [41, 41, 'aceito', 1],
      [lesions, 77, 'corrigido', 4],
      [large, 77, 'corrigido', 2],
      [small, 77, 'recusado', 0],
    ],
  )

  files.set('/d/wmh-segmentacao_revisada.revisao.json', { ...first, duracaoS: 1000 })
  const again = await openProposal(proposal)
  await continueReview(again, earlierReview(stateOf(again).revisao!)!)
  expect(labelsOf(again)).toEqual([large, large, large, 0, lesions, 0, 41])
  await save(again)
  expect(saved('-2.nii.gz')).toEqual(saved('.nii.gz'))
  const timeOf = (name: string) => (saved(name) as MaskReviewRecord).duracaoS
  expect(timeOf('-2.revisao.json')).toBeGreaterThanOrEqual(1000)
  // Somebody else's time is not that of a new review.
  const anew = await openProposal(proposal)
  destravarProposta(anew)
  apagarSegmento(anew, lesions)
  expect(labelsOf(anew)).toEqual([0, 0, 0, 0, 0, 0, 41])
  desfazer(anew)
  await save(anew)
  expect(saved('-3.nii.gz')).toEqual(files.get(proposal))
  expect(timeOf('-3.revisao.json')).toBeLessThan(1000)
})

test('lesions that are parted stay lesions', async () => {
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => queueMicrotask(action))
  const { files } = folder()
  const proposal = '/d/wmh-segmentacao.nii.gz'
  files.set(proposal, [77, 0, 0, 0, 0, 0, 41])
  const view = await openProposal(proposal)
  destravarProposta(view)
  for (const voxel of [2, 4]) draw(view, voxel, 77)
  editorOf(view).setState({ segmentoAtivo: 77 })
  setParameters(view, { minVoxelsComponentes: 0 })
  ACTIONS.componentes(view)
  await vi.waitFor(() => expect(stateOf(view).ocupadoLocal).toBeNull())
  expect(new Set(labelsOf(view))).toEqual(new Set([1, 0, 77, 2, 41]))
  await save(view)
  const saved = (name: string) => files.get(`/d/wmh-segmentacao_revisada${name}`)
  expect(saved('.nii.gz')).toEqual([77, 0, 77, 0, 77, 0, 41])
  expect(saved('_volumes.csv')).toMatch(/\n77,.*,corrigido,3,1,sim,.*,77\n/)
  const later = await openProposal(proposal)
  await continueReview(later, earlierReview(stateOf(later).revisao!)!)
  expect(labelsOf(later)).toEqual([1, 0, 77, 0, 77, 0, 41])
})

test('a mask saved with the ids of its segments is still taken up', async () => {
  const { files } = folder()
  const proposal = '/d/wmh-segmentacao.nii.gz'
  files.set(proposal, [77, 77, 0, 0, 77, 0, 41])
  files.set('/d/wmh-segmentacao_revisada.nii.gz', [1, 1, 2, 3, 2, 0, 41])
  const segmentos = [77, 1, 2, 3, 41].map((id) => ({ id, nome: `s${id}`, decisao: 'corrigido' }))
  files.set('/d/wmh-segmentacao_revisada.revisao.json', { modelId: 'm', quando: '', segmentos })
  const view = await openProposal(proposal)
  await continueReview(view, earlierReview(stateOf(view).revisao!)!)
  expect(labelsOf(view)).toEqual([1, 1, 2, 3, 2, 0, 41])
  await save(view)
  expect(files.get('/d/wmh-segmentacao_revisada-2.nii.gz')).toEqual([77, 77, 77, 86, 77, 0, 41])
})

test('a review that was declined can be asked for again', async () => {
  folder()
  const view = sampleView({ dims: DIMS })
  followEditor(view)
  criarMascaraVazia(view)
  criarSegmento(view)
  draw(view, 0, 1)
  for (const answer of [false, true]) {
    view.setState({ attachment: { overlay: PROPOSAL, revisar: true } })
    await vi.waitFor(() => expect(stateOf(view).pergunta).not.toBeNull())
    stateOf(view).pergunta!.answer(answer)
    await vi.waitFor(() => expect(stateOf(view).abrindo).toBe(false))
  }
  expect(labelsOf(view)).toEqual(PROPOSED)
  destravarProposta(view)
  draw(view, 0, 1)
  // It goes on where it was.
  view.setState({ attachment: { overlay: PROPOSAL, revisar: true } })
  expect(stateOf(view).abrindo).toBe(false)
})
