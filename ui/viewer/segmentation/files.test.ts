import { beforeEach, expect, test, vi } from 'vitest'
import type { Lumacrest } from '../../../bridge/lumacrest'
import type { MaskWriteRequest, Triple } from '../../../shared/imaging'
import { connectBridge, useStore as useShell } from '../../shell'
import { sampleView, sampleVolume } from '../planes/dev/sampleView'
import { readLabels } from './algorithms/reading'
import { abrirMascara, criarMascaraVazia, gravarSegmentacao } from './files'
import { criarSegmento } from './segments'
import { editorOf, isUnsaved, setParameters, showPreview } from './state'
import { aplicarLimiar } from './threshold'
import { abrirPasso, desfazer, fecharPasso } from './undo'

const DIMS: Triple = [2, 3, 1]

/** A back end with a mask to open, which writes when the test says so. */
function backEnd(mask: Parameters<typeof sampleVolume>[0]) {
  const written: { data: number[]; end(): void }[] = []
  const writeMask = ({ data: labels, valores, destPath }: MaskWriteRequest) =>
    new Promise((resolve) => {
      const end = () => resolve({ ok: true, data: { path: destPath, bytes: 1, contagem: [] } })
      written.push({ data: Array.from(labels, (label) => valores![label]!), end })
    })
  const saveDialog = async (begin: string) => begin.replace('t1_mascara', 'new')
  connectBridge({
    img: { nifti: async () => ({ ok: true, data: sampleVolume(mask) }), writeMask },
    fs: { pickFiles: async () => ['/d/m.nii'], saveDialog },
  } as unknown as Lumacrest)
  return written
}

beforeEach(() => useShell.setState({ toasts: [] }))
const toasts = () => useShell.getState().toasts.map(({ kind, title }) => `${kind}: ${title}`)

test('samples become labels, and those that a mask cannot hold are told', () => {
  const samples = [0.4, 0.6, 255.4, 300, 2022, 2022, -3, Number.NaN, Infinity, 2 ** 25, 2 ** 25]
  const labels = new Uint8Array(samples.length)
  const { ids, dropped } = readLabels(samples, labels)
  expect([...ids]).toEqual([
    [1, 1],
    [255, 255],
    [300, 2],
    [2022, 3],
  ])
  expect(dropped).toEqual({ quantos: 2, voxels: 3, valores: '-3, 33554432' })
  expect([...labels]).toEqual([0, 1, 255, 2, 3, 3, 0, 0, 0, 0, 0])
  const many = readLabels(
    Array.from({ length: 260 }, (_, i) => i),
    new Uint8Array(260),
  )
  expect(many.dropped?.valores).toBe('256–259')
})

test('only what was written counts as saved, and another mask takes the place of unsaved work when the person agrees', async () => {
  const written = backEnd({ dims: DIMS, data: Float32Array.of(0, 1011, 0, 0, 3, 3) })
  const view = sampleView({ dims: DIMS, filePath: '/cache/1/t1.nii.gz' }, '/d/t1.mgz')
  const store = editorOf(view)
  await abrirMascara(view)
  expect(store.getState().estado!.segmentos.map(({ id, cor }) => [id, cor])).toEqual([
    [3, '#ffd400'],
    [1, '#00e5ff'],
  ])
  const change = (voxel: number) => {
    const step = abrirPasso(view, 'segmentacao.ferramenta.pincel')
    store.getState().estado!.rotulos[voxel] = 3
    fecharPasso(view, step)
  }
  const save = async (meanwhile: () => void) => {
    const saving = gravarSegmentacao(view)
    await vi.waitFor(() => expect(written.length).toBeGreaterThan(0))
    meanwhile()
    const { data, end } = written.pop()!
    end()
    await saving
    return data
  }
  change(0)
  expect(await save(() => change(2))).toEqual([3, 1011, 0, 0, 3, 3])
  expect(isUnsaved({ ...store.getState(), statsSujas: true })).toBe(true)
  await save(() => {})
  expect(isUnsaved({ ...store.getState(), statsSujas: true })).toBe(false)
  expect(store.getState().lastMask).toBe('/d/new.nii.gz')

  change(3)
  store.setState({ statsSujas: true })
  const labels = store.getState().estado!.rotulos
  for (const agrees of [false, true]) {
    const opening = abrirMascara(view)
    await vi.waitFor(() => expect(store.getState().pergunta).not.toBeNull())
    store.getState().pergunta!.answer(agrees)
    await opening
    expect(store.getState().estado!.rotulos === labels).toBe(!agrees)
  }
  // The steps and the file were the other mask's.
  desfazer(view)
  expect([...store.getState().estado!.rotulos]).toEqual([0, 1, 0, 0, 3, 3])
  expect(store.getState().lastMask).toBeNull()
})

test('what an opened file is not is said, and where else it lies is asked about before it is saved', async () => {
  const written = backEnd({
    dims: DIMS,
    data: Float32Array.of(0, 1, 0.4, 0.7, 3, 3),
    origin: [0, 0, 9],
    timePoints: 3,
  })
  const view = sampleView({ dims: DIMS })
  const store = editorOf(view)
  await abrirMascara(view)
  expect(store.getState().aviso).toMatch(/^2 voxels .* inteiro .*outros 2\.$/)
  for (const agrees of [false, true]) {
    const saving = gravarSegmentacao(view)
    await vi.waitFor(() => expect(store.getState().pergunta).not.toBeNull())
    store.getState().pergunta!.answer(agrees)
    if (agrees) await vi.waitFor(() => expect(written).toHaveLength(1))
    written[0]?.end()
    await saving
  }
  expect(written.map(({ data }) => data)).toEqual([[0, 1, 0, 1, 3, 3]])
})

test('a mask that knows which way is up is doubted on a scan that does not', async () => {
  const doubts = async (orientation: [string, string, string], sformCode: number) => {
    backEnd({ dims: DIMS, data: Float32Array.of(0, 1, 0, 0, 3, 3), orientation })
    const view = sampleView({ dims: DIMS, sformCode })
    await abrirMascara(view)
    return editorOf(view).getState().aviso !== null
  }
  expect([await doubts(['L', 'P', 'S'], 0), await doubts(['R', 'A', 'S'], 0)]).toEqual([true, false])
  expect(await doubts(['L', 'P', 'S'], 1)).toBe(false)
})

test('a limit at the end of its slider leaves out nothing of later frames', async () => {
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => queueMicrotask(action))
  const view = sampleView({ dims: DIMS, stats: { min: 0, max: 8 } })
  view.setState({ frame: { time: 1, data: Float32Array.of(-5, 0, 4, 8, 9, 99) } })
  criarMascaraVazia(view)
  criarSegmento(view)
  for (const [limInf, limSup, voxels] of [
    [0, 8, 6],
    [4, 8, 4],
    [0, 7.9, 3],
    [4, 9, 3],
  ] as const) {
    setParameters(view, { limInf, limSup })
    showPreview(view, { isComputingPreview: true })
    aplicarLimiar(view)
    await vi.waitFor(() => expect(editorOf(view).getState().ocupadoLocal).toBeNull())
    expect(editorOf(view).getState().thresholdPreview?.voxels).toBe(voxels)
  }
  vi.unstubAllGlobals()
})

test('no mask is begun that could not be saved or does not fit', async () => {
  const large = sampleView({ dims: [513, 512, 512], data: new Float32Array(0) })
  criarMascaraVazia(large)
  expect(editorOf(large).getState().estado).toBeNull()
  backEnd({ dims: [3, 2, 1] })
  const view = sampleView({ dims: DIMS })
  await abrirMascara(view)
  backEnd({ dims: DIMS })
  await abrirMascara(view)
  expect(editorOf(view).getState().estado).toBeNull()
  expect(toasts()).toEqual([
    expect.stringContaining('error: '),
    expect.stringContaining('3×2×1'),
    expect.stringContaining('warning: '),
  ])
})
