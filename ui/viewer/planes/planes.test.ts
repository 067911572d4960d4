import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Lumacrest } from '../../../bridge/lumacrest'
import type { NiftiVolume, Triple } from '../../../shared/imaging'
import { connectBridge } from '../../shell'
import { medir, voxelToMm } from '../kit'
import { sampleView } from './dev/sampleView'
import { chooseTime, framesOf } from './frames'
import { frameSeconds, seriesOf } from './series'
import { createVolumeView, focusPlane, setWindowSafe, shownPlanes, type VolumeView } from './view'
import { draggedWindow, initialWindow } from './window'

const STATS = { min: 0, max: 400, mean: 0, std: 0, p2: 10, p98: 200, nonZeroVoxels: 0 }

function open(dims: Triple, { timePoints = 1, orientation = ['R', 'A', 'S'], units = 'mm / s' } = {}) {
  const volume = {
    filePath: '/d/a.nii',
    dims,
    timePoints,
    header: { orientation, sformCode: 1, pixDims: [1, 1, 1, 2000], units, tr: 2000 },
    stats: { ...STATS, histogram: { bins: [], counts: [] } },
    data: new Float32Array(dims[0] * dims[1] * dims[2]),
  } as unknown as NiftiVolume
  const options = { colormap: 'grayscale', interpolate: true, showCrosshair: true } as const
  const view = createVolumeView(volume, options, new AbortController().signal)
  view.setState({ displayed: true })
  return view
}

const at = (z: number) => ({ x: 0, y: 0, z })

/** A back end that answers when the test says so. */
function backEnd() {
  const asked: { what: unknown; answer(result: unknown): Promise<unknown> }[] = []
  const request = (what: unknown) =>
    new Promise((resolve) => {
      const answer = (result: unknown) => {
        resolve(result)
        return vi.advanceTimersByTimeAsync(0)
      }
      asked.push({ what, answer })
    })
  connectBridge({
    img: { niftiVolume: (_: string, time: number) => request(time), voxelSeries: request },
  } as unknown as Lumacrest)
  return asked
}

const frame = (value: number) => ({ ok: true, data: { data: Float32Array.of(value) } })
const shown = (view: VolumeView) => {
  const { time, frame, playing, frameError } = view.getState()
  return { time, shown: frame.time, value: frame.data[0], playing, frameError }
}

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a volume shows the planes that it has, by the names that people know', () => {
  const cases: [dims: Triple, orientation: string[], planes: string[]][] = [
    [
      [4, 5, 6],
      ['R', 'A', 'S'],
      ['axial', 'coronal', 'sagittal'],
    ],
    // Its first cut, across the third axis, shows the body from the front.
    [
      [4, 5, 6],
      ['L', 'I', 'A'],
      ['coronal', 'axial', 'sagittal'],
    ],
    [[64, 64, 1], ['R', 'A', 'S'], ['axial']],
    [[64, 1, 40], ['R', 'A', 'S'], ['coronal']],
    [[1, 1, 40], ['R', 'A', 'S'], []],
  ]
  for (const [dims, orientation, planes] of cases) {
    const view = open(dims, { orientation })
    expect(shownPlanes(view, 'ortho'), String(dims)).toEqual(planes)
    if (planes.length > 0) expect(focusPlane(view, view.getState())).toBe(planes[0])
  }
  const view = open([4, 5, 6])
  view.setState({ mode: 'coronal' })
  expect(focusPlane(view, view.getState())).toBe('coronal')
})

test('no side and no place are claimed where the file gives none', () => {
  const { header } = sampleView({ sformCode: 0, pixDims: [1, 1, 2] }).volume
  expect([header.orientation, voxelToMm(header.affine, 1, 1, 1)]).toEqual([['?', '?', '?'], null])
  expect(medir({ tipo: 'linha', pontos: [at(0), at(3)] }, header.pixDims, header.affine)?.valor).toBe(6)
})

test('the window begins without extremes and never closes', () => {
  const starts: [change: Partial<typeof STATS>, low: number, high: number][] = [
    [{}, 10, 200],
    [{ p2: 0, p98: 0 }, 0, 400],
    [{ p2: 7, p98: 7, min: 7, max: 7 }, 7, 8],
  ]
  for (const [change, low, high] of starts)
    expect(initialWindow({ ...STATS, ...change, histogram: { bins: [], counts: [] } })).toEqual({ low, high })

  const view = open([2, 2, 2])
  const sets: [a: number, b: number, low: number, high: number][] = [
    [5, 2, 2, 5],
    [3, 3, 3, 3.000001],
    [Number.NaN, 9, 3, 3.000001],
  ]
  for (const [a, b, low, high] of sets) {
    setWindowSafe(view, a, b)
    expect(view.getState().window).toEqual({ low, high })
  }
  expect(draggedWindow({ low: 100, high: 200 }, view.volume.stats, 20, 30)).toEqual({ low: 120, high: 240 })
  expect(draggedWindow({ low: 100, high: 200 }, view.volume.stats, -1000, 0)).toEqual({
    low: 149.8,
    high: 150.2,
  })
  const failed = { ...view.volume.stats, min: 1, max: 1e6, p2: 1, p98: 3, hasOutliers: true as const }
  expect(draggedWindow({ low: 1, high: 3 }, failed, 200, 0)).toEqual({ low: 0.5, high: 3.5 })
})

test('the newest frame asked for is shown; one that cannot be read gives the last one back', async () => {
  const asked = backEnd()
  const view = open([1, 1, 1], { timePoints: 9 })
  chooseTime(view, 3)
  chooseTime(view, 4)
  chooseTime(view, 5)
  expect(asked.map(({ what }) => what)).toEqual([3])
  await asked[0]!.answer(frame(33))
  expect(shown(view)).toMatchObject({ time: 5, shown: 0 })
  await asked[1]!.answer(frame(55))
  expect(asked.map(({ what }) => what)).toEqual([3, 5])
  expect(shown(view)).toMatchObject({ time: 5, shown: 5, value: 55 })

  view.setState({ playing: true, time: 6 })
  await asked[2]!.answer({ ok: false, error: 'O arquivo acaba no volume 6.' })
  const failed = { time: 5, shown: 5, value: 55, playing: false, frameError: 'O arquivo acaba no volume 6.' }
  expect(shown(view)).toEqual(failed)

  // Frames seen before need no reading, the first one least of all.
  chooseTime(view, 3)
  expect(shown(view)).toMatchObject({ shown: 3, value: 33 })
  chooseTime(view, 0)
  expect(view.getState().frame.data).toBe(view.volume.data)
  expect(asked).toHaveLength(3)
})

test('a film waits for the frame that is being read, and begins again at its end', async () => {
  const asked = backEnd()
  const frames = new Set<(now: number) => void>()
  vi.stubGlobal('requestAnimationFrame', (next: (now: number) => void) => frames.add(next))
  vi.stubGlobal('cancelAnimationFrame', () => frames.clear())
  const pass = (ms: number) => {
    vi.advanceTimersByTime(ms)
    const due = [...frames]
    frames.clear()
    for (const next of due) next(performance.now())
  }
  const view = open([1, 1, 1], { timePoints: 3 })
  const stop = framesOf(view).play()
  pass(100)
  expect(view.getState().time).toBe(0)
  pass(30)
  pass(130)
  pass(130)
  expect(shown(view)).toMatchObject({ time: 1, shown: 0 })
  await asked[0]!.answer(frame(1))
  pass(130)
  await asked[1]!.answer(frame(2))
  pass(130)
  expect(shown(view)).toMatchObject({ time: 0, shown: 0 })
  stop()
  expect(frames.size).toBe(0)
})

test('a voxel’s course is asked for where the cross-hair rests, and only for eyes that see it', async () => {
  const asked = backEnd()
  const view = open([9, 9, 9], { timePoints: 3 })
  const course = seriesOf(view)
  for (let x = 0; x < 5; x++) {
    view.setState({ position: [x, 0, 0] })
    vi.advanceTimersByTime(100)
  }
  expect(asked).toEqual([])
  vi.advanceTimersByTime(100)
  expect(asked.map(({ what }) => what)).toEqual([{ path: '/d/a.nii', x: 4, y: 0, z: 0 }])

  view.setState({ position: [8, 0, 0] })
  vi.advanceTimersByTime(200)
  await asked[0]!.answer({ ok: true, data: { values: [1, 2, 3], tr: 2 } })
  expect(course.getState()).toMatchObject({ loading: true, series: null })
  await asked[1]!.answer({ ok: true, data: { values: [10, 12, 14], tr: 2 } })
  expect(course.getState()).toMatchObject({
    loading: false,
    series: { voxel: [8, 0, 0], resumo: { media: 12, desvio: 2 } },
  })

  view.setState({ position: [7, 0, 0] })
  view.setState({ displayed: false })
  vi.advanceTimersByTime(1000)
  expect(asked).toHaveLength(2)
  expect(course.getState().loading).toBe(false)
})

test('the time between frames is in seconds, whatever the file counts in', () => {
  const cases: [units: string, seconds: number | null][] = [
    ['mm / ms', 2],
    ['mm / s', 2000],
    ['mm', 2000],
    ['mm / Hz', null],
  ]
  for (const [units, seconds] of cases)
    expect(frameSeconds(open([2, 2, 2], { units }).volume.header), units).toBe(seconds)
})
