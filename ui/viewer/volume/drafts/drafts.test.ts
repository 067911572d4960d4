import { beforeEach, expect, test, vi } from 'vitest'
import type { Lumacrest } from '../../../../bridge/lumacrest'
import type { AuthStatus } from '../../../../shared/account'
import type { Draft, DraftToKeep } from '../../../../shared/drafts'
import type { Triple } from '../../../../shared/imaging'
import { connectBridge, useStore } from '../../../shell'
import { sampleView, sampleVolume } from '../../planes/dev/sampleView'
import { overlayOf } from '../../planes/overlay'
import type { VolumeView } from '../../planes/view'
import { criarMascaraVazia } from '../../segmentation/files'
import { followEditor } from '../../segmentation/followEditor'
import { decide, destravarProposta } from '../../segmentation/review/actions'
import { editarComoSegmentos } from '../../segmentation/review/adopt'
import { alterarSegmento, criarSegmento } from '../../segmentation/segments'
import { editorOf, isUnsaved } from '../../segmentation/state'
import { abrirPasso, fecharPasso, publicar } from '../../segmentation/undo'
import { annotationsOf, placePoint } from '../annotations/state'
import { decodeRuns, encodeRuns } from './runs'
import { draftsOf, followDrafts, leaveDrafts, recover } from './state'

const DIMS: Triple = [7, 5, 3]
const PROPOSAL = '/d/glioma-rotulos.nii.gz'
const A_MINUTE = 60_000
const ok = <T>(data: T) => ({ ok: true, data })

let kept: Map<string, DraftToKeep>
let written: string[]
let proposal: Float32Array | null
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('innerWidth', 1440)
  vi.stubGlobal('requestIdleCallback', (work: IdleRequestCallback) =>
    setTimeout(() => work({ didTimeout: false, timeRemaining: () => 0 })),
  )
  useStore.setState({ auth: { state: 'signed-in', session: { user: { id: 1 } } } as AuthStatus })
  kept = new Map()
  written = []
  proposal = Float32Array.from({ length: 105 }, (_, i) => i % 3)
  connectBridge({
    models: { list: async () => [] },
    fs: { stat: async () => ({ ok: false }) },
    mask: { readReview: async () => ok(null) },
    img: {
      nifti: async () =>
        proposal ? ok(sampleVolume({ dims: DIMS, data: proposal.slice() })) : { ok: false, error: 'gone' },
    },
    drafts: {
      list: async (_: unknown, of: string) => ok([...kept.values()].filter((draft) => draft.of === of)),
      read: async (id: string) => ok(kept.get(id)),
      async keep(draft: DraftToKeep) {
        written.push(draft.kind)
        kept.set(draft.id, draft)
        return ok(null)
      },
      async drop(id: string) {
        kept.delete(id)
        return ok(null)
      },
    },
  } as unknown as Lumacrest)
})

function open() {
  const view = sampleView({ dims: DIMS })
  const stop = [followEditor(view), followDrafts(view)]
  return Object.assign(view, { close: () => stop.forEach((each) => void each()) })
}

function draw(view: VolumeView, voxel: number, label: number) {
  const step = abrirPasso(view, 'segmentacao.ferramenta.pincel')
  editorOf(view).getState().estado!.rotulos[voxel] = label
  publicar(view)
  fecharPasso(view, step)
}

function paint() {
  const view = open()
  criarMascaraVazia(view)
  criarSegmento(view)
  alterarSegmento(view, 1, { nome: 'Lesão' })
  draw(view, 9, 1)
  return view
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** As after another start: the first view's page is gone. */
async function reopened() {
  const view = open()
  await pass(0)
  const { offered } = draftsOf(view).store.getState()
  return { view, offered: offered as Draft[] }
}

test('what was painted and marked is there again after the page has died, until it is saved', async () => {
  const lost = paint()
  annotationsOf(lost).setState({ emCurso: [] })
  placePoint.press(lost, { plane: 'axial', column: 2, row: 2 } as never)
  await pass(A_MINUTE)
  expect(written.toSorted()).toEqual(['annotations', 'mask'])

  const { view, offered } = await reopened()
  for (const draft of offered) {
    const done = recover(view, draft)
    await pass(1000)
    await done
  }
  const { estado } = editorOf(view).getState()
  expect(estado!.rotulos[9]).toBe(1)
  expect(estado!.segmentos).toMatchObject([{ id: 1, nome: 'Lesão' }])
  expect(isUnsaved(editorOf(view).getState())).toBe(true)
  expect(annotationsOf(view).getState().marcacoes!.marcacoes).toHaveLength(1)
  expect(draftsOf(view).store.getState().offered).toEqual([])

  annotationsOf(view).setState({ areAnnotationsUnsaved: false })
  editorOf(view).setState(({ changes }) => ({ savedChanges: changes }))
  await pass(A_MINUTE)
  expect(kept.size).toBe(0)
})

test.each([
  ['reversed', 'turned over'],
  ['gone', 'asked about'],
])('work on an earlier conversion that is %s is %s', async (earlier) => {
  const [old, now] = ['0', '1'].map((key) => `/cache/convertidos/${key.repeat(32)}/nm.nii.gz`)
  const data = Float32Array.from({ length: 105 }, (_, i) => i)
  /** Of voxels, whose rows hold 7 and whose slices 35: the first row is the last. */
  const other = (i: number) => i + 7 * (4 - 2 * (Math.floor(i / 7) % 5))
  const openOn = (filePath: string, data: Float32Array) => {
    const view = sampleView({ dims: DIMS, filePath, data, sformCode: 0 }, '/d/nm.dcm')
    followEditor(view)
    followDrafts(view)
    return view
  }
  const lost = openOn(old!, data)
  criarMascaraVazia(lost)
  criarSegmento(lost)
  draw(lost, 9, 1)
  annotationsOf(lost).setState({ emCurso: [] })
  placePoint.press(lost, { plane: 'axial', column: 2, row: 4 } as never)
  await pass(A_MINUTE)

  proposal = earlier === 'gone' ? null : data
  const view = openOn(
    now!,
    data.map((_, i) => data[other(i)]!),
  )
  await pass(0)
  for (const draft of draftsOf(view).store.getState().offered) {
    const done = recover(view, draft)
    await pass(1000)
    expect(editorOf(view).getState().pergunta !== null).toBe(earlier === 'gone')
    editorOf(view).getState().pergunta?.answer(false)
    await done
  }
  const found = {
    voxel: editorOf(view).getState().estado?.rotulos.indexOf(1),
    set: annotationsOf(view).getState().marcacoes,
  }
  const turned = { voxel: other(9), set: { volumePath: '/d/nm.dcm', marcacoes: [{ pontos: [{ y: 4 }] }] } }
  expect(found).toMatchObject(earlier === 'gone' ? { voxel: undefined, set: null } : turned)
})

test('a closed document leaves nothing, but one that ended otherwise keeps its last stroke', async () => {
  const closed = paint()
  await pass(A_MINUTE)
  expect(kept.size).toBe(1)
  draw(closed, 10, 1)
  await leaveDrafts(closed, 'close')
  closed.close()
  await pass(A_MINUTE)
  expect(kept.size).toBe(0)

  const broken = paint()
  broken.close()
  await pass(0)
  expect(kept.size).toBe(1)
  const left = paint()
  await leaveDrafts(left, 'quit')
  expect(kept.size).toBe(2)
})

test('nothing is read while somebody draws, but a minute is the most', async () => {
  const view = paint()
  view.drag = { move() {}, end() {} }
  await pass(A_MINUTE / 2)
  expect(written).toEqual([])
  await pass(A_MINUTE / 2)
  expect(written).toEqual(['mask'])
})

test.each([true, false])('a review goes on, as a mask when its proposal is gone (%s)', async (isThere) => {
  const lost = open()
  lost.setState({ attachment: { overlay: PROPOSAL } })
  overlayOf(lost)
  await pass(0)
  await editarComoSegmentos(lost)
  destravarProposta(lost)
  decide(lost, 2, 'recusado')
  draw(lost, 0, 1)
  await pass(A_MINUTE)
  expect([...kept.values()][0]!.proposal).toBe(PROPOSAL)

  if (!isThere) proposal = null
  const { view, offered } = await reopened()
  const done = recover(view, offered[0]!)
  await pass(1000)
  await done
  const { estado, revisao } = editorOf(view).getState()
  expect([...estado!.rotulos.slice(0, 4)]).toEqual([1, 1, 2, 0])
  expect(revisao?.verdict.decisoes).toEqual(isThere ? new Map([[2, 'recusado']]) : undefined)
})

test('stretches of labels come back as they were, whatever their lengths', () => {
  const labels = new Uint8Array(70_001)
  for (const [from, to, label] of [
    [0, 1, 255],
    [3, 130, 7],
    [130, 131, 8],
    [4096, 37_003, 128],
    [70_000, 70_001, 1],
  ] as const)
    labels.fill(label, from, to)
  for (const part of [labels, labels.subarray(1), labels.subarray(5, 6), labels.subarray(0, 0)]) {
    const back = new Uint8Array(part.length)
    decodeRuns(encodeRuns(part), back)
    expect(back).toEqual(part.slice())
  }
})
