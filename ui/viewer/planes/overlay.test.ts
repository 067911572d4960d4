import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Lumacrest } from '../../../bridge/lumacrest'
import type { Triple } from '../../../shared/imaging'
import { connectBridge } from '../../shell'
import { sampleView, sampleVolume } from './dev/sampleView'
import { withoutFailed } from './failed'
import { misplacementOf, ontoGrid } from './grids'
import {
  adicionarSobreposicao,
  atualizarSobreposicao,
  carregarSobreposicao,
  firstLimits,
  overlayOf,
  removerSobreposicao,
  rereadOverlay,
} from './overlay'
import { isAroundZero } from './signed'
import type { VolumeView } from './view'

type Answer = (volume: Parameters<typeof sampleVolume>[0] | string) => Promise<void>

/** A back end that reads each file when the test says so: a volume, or why it can't be read. */
function backEnd({ chosen = [] }: { chosen?: string[] } = {}) {
  const reading: Record<string, Answer> = {}
  const nifti = (path: string) =>
    new Promise((resolve) => {
      reading[path] = async (given) => {
        resolve(
          typeof given === 'string' ? { ok: false, error: given } : { ok: true, data: sampleVolume(given) },
        )
        await vi.advanceTimersByTimeAsync(0)
      }
    })
  const convert = async (path: string) => ({ ok: true, data: { path: `${path}.nii.gz` } })
  connectBridge({ img: { nifti, convert }, fs: { pickFiles: async () => chosen } } as unknown as Lumacrest)
  return reading
}

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const stateOf = (view: VolumeView) => {
  const { layer, request, mismatch, error } = overlayOf(view).getState()
  return { shown: layer?.path, loading: request !== null, refused: mismatch?.overlayDims, error }
}
const rest = { loading: false, refused: undefined, error: null }

test('the newest request wins, and what cannot be laid over the volume leaves the last overlay', async () => {
  const reading = backEnd()
  const view = sampleView()
  carregarSobreposicao(view, 'slow')
  carregarSobreposicao(view, 'quick')
  await reading.quick!({})
  await reading.slow!({})
  expect(stateOf(view)).toEqual({ ...rest, shown: 'quick' })

  carregarSobreposicao(view, 'other')
  await reading.other!({ dims: [4, 5, 7] })
  expect(stateOf(view)).toEqual({ ...rest, shown: 'quick', refused: [4, 5, 7] })
  carregarSobreposicao(view, 'broken')
  expect(stateOf(view)).toEqual({ ...rest, shown: 'quick', loading: true })
  await reading.broken!('O arquivo acaba antes da hora.')
  expect(stateOf(view)).toEqual({ ...rest, shown: 'quick', error: 'O arquivo acaba antes da hora.' })

  carregarSobreposicao(view, 'late')
  removerSobreposicao(view)
  await reading.late!({})
  expect(stateOf(view)).toEqual({ ...rest, shown: undefined })
})

test('a file that is read again is drawn as before, between its own limits unless others were chosen', async () => {
  const reading = backEnd()
  const view = sampleView()
  const reread = async (max: number) => {
    rereadOverlay(view)
    await reading.map!({ stats: { min: 0, max } })
    const { visivel, cmapNome, upperThreshold } = overlayOf(view).getState().layer!
    return [visivel, cmapNome, upperThreshold]
  }
  carregarSobreposicao(view, 'map')
  await reading.map!({ stats: { min: 0, max: 8 } })
  atualizarSobreposicao(view, { visivel: false, cmapNome: 'viridis' })
  expect(await reread(12)).toEqual([false, 'viridis', 12])
  atualizarSobreposicao(view, { upperThreshold: 5 })
  expect(await reread(20)).toEqual([false, 'viridis', 5])
})

test('the address brings its overlay and takes it away, but never one that the person added', async () => {
  const reading = backEnd({ chosen: ['mine'] })
  const view = sampleView()
  const visit = (overlay?: string) => view.setState({ attachment: { overlay } })
  visit('brought')
  overlayOf(view)
  await reading.brought!({})
  expect(stateOf(view).shown).toBe('brought')
  visit()
  expect(stateOf(view)).toEqual({ ...rest, shown: undefined })

  visit('brought')
  await reading.brought!({})
  removerSobreposicao(view)
  view.setState({ displayed: true })
  expect(stateOf(view)).toEqual({ ...rest, shown: undefined })
  visit('brought')
  await reading.brought!({})
  expect(stateOf(view)).toEqual({ ...rest, shown: 'brought' })

  adicionarSobreposicao(view)
  await vi.advanceTimersByTimeAsync(0)
  await reading.mine!({})
  visit('another')
  visit()
  await reading.another!({})
  expect(stateOf(view)).toEqual({ ...rest, shown: 'mine' })
})

test('what only R reads is converted on the way, and keeps its name', async () => {
  const reading = backEnd()
  const view = sampleView()
  const laid = carregarSobreposicao(view, '/mri/aseg.mgz')
  await vi.advanceTimersByTimeAsync(0)
  await reading['/mri/aseg.mgz.nii.gz']!({})
  await laid
  expect(stateOf(view).shown).toBe('/mri/aseg.mgz')
})

test('voxels that lie more than half a voxel apart are told, above all when left is right', () => {
  const base = sampleVolume({ pixDims: [1, 1, 4] })
  const cases: [what: string, over: Parameters<typeof sampleVolume>[0], found: string | null][] = [
    ['the same', {}, null],
    ['less than half a voxel', { origin: [0.4, 0, -1.9] }, null],
    ['more than half a voxel', { origin: [0, 0, 2.1] }, 'elsewhere'],
    ['a little larger voxels', { pixDims: [1, 1.2, 4] }, 'elsewhere'],
    // Over the very same place, but its first voxel is the body's rightmost.
    ['stored from the right', { orientation: ['L', 'A', 'S'], origin: [3, 0, 0] }, 'mirrored'],
    ['no place', { origin: [Number.NaN, 0, 0] }, 'elsewhere'],
    ['a file that does not say where it lies', { origin: [0, 0, 9], sformCode: 0 }, null],
  ]
  for (const [what, over, found] of cases)
    expect(misplacementOf(base, sampleVolume({ pixDims: [1, 1, 4], ...over })), what).toBe(found)
})

test('a map is first seen without its weakest quarter, labels from the least one', () => {
  const labels = [0, 2, 2, 2, 0, 3, 3, 116, 116, 116]
  const cases: [data: number[], min: number, max: number, lower: number, upper: number][] = [
    [[], 0, 8, 2, 8],
    [[], -5, 0, -5, 0],
    [[], -3, -3, -3, -2],
    [labels, 0, 116, 2, 116],
    // A scan of whole numbers, a map of fractions, and one label alone.
    [[0, 9, 8, 8, 7, 4, 0, 2], 0, 8, 2, 8],
    [[0, 1.5, 1.5, 1.5, 1.5, 8], 0, 8, 2, 8],
    [[0, 1, 1, 1], 0, 1, 0.25, 1],
  ]
  for (const [data, min, max, lowerThreshold, upperThreshold] of cases) {
    const volume = sampleVolume({ data: Float32Array.from(data), stats: { min, max } })
    expect(firstLimits(volume, 'hot'), String(data)).toEqual({ lowerThreshold, upperThreshold })
  }
})

test('both signs of a map are seen, also of one that is mostly empty, but not those of a scan', () => {
  const filled = (...parts: [value: number, voxels: number][]) =>
    Float32Array.from(parts.flatMap(([value, voxels]) => new Array<number>(voxels).fill(value)))
  const cases: [what: string, data: Float32Array, signed: boolean][] = [
    ['two clusters', filled([0, 900], [-4.2, 30], [3.9, 20]), true],
    ['directions', filled([0, 600], [-1, 200], [1, 200]), true],
    ['a CT that was cut off', filled([-100, 500], [0, 20], [30, 300], [100, 50]), false],
    ['a CT that was cut off, with 0 around', filled([0, 900], [-100, 50], [30, 300], [240, 50]), false],
    ['gains alone', filled([0, 900], [3.9, 20]), false],
  ]
  for (const [what, data, signed] of cases) {
    const stats = { min: Math.min(...data), max: Math.max(...data) }
    expect(isAroundZero(sampleVolume({ data, stats })), what).toBe(signed)
  }
})

test('a map goes from its true lowest to its true highest value, a few failed voxels aside', () => {
  // Most voxels are noise around 0, and a few reach up to -9.9 and 8.
  const map = Float32Array.from({ length: 100_000 }, (_, i) =>
    i % 1000 ? Math.sin(i) : (i / 100_000) * 17.9 - 9.9,
  )
  const stats = { min: -9.9, max: 1e6, p2: -1, p98: 1, hasOutliers: true as const }
  const cases: [what: string, failed: number[], highest: number][] = [
    ['failed', [9999, Number.NaN, 5000, 1e6], 7.821],
    ['too near to be failed', [50], 50],
    ['with others between', [20, 60, 200, 700, 2000, 9000], 9000],
  ]
  for (const [what, failed, highest] of cases) {
    const data = Float32Array.from([...failed, ...map.subarray(failed.length)])
    const { min, max } = withoutFailed(sampleVolume({ data, stats })).stats
    expect(min, what).toBeCloseTo(-9.721, 3)
    expect(max, what).toBeCloseTo(highest, 3)
  }
})

test('of a probability, what is nearly sure is seen, however little that is', async () => {
  const reading = backEnd()
  const view = sampleView()
  carregarSobreposicao(view, 'lesions.nii')
  await reading['lesions.nii']!({ stats: { min: 0, max: 1, p2: 0, p98: 0.001, hasOutliers: true } })
  expect(overlayOf(view).getState().layer).toMatchObject({ lowerThreshold: 0.25, upperThreshold: 1 })
})

test('a file whose axes have another order or direction is put where it belongs, and no other', () => {
  const base = sampleVolume({ dims: [2, 3, 4], pixDims: [1, 2, 3], origin: [5, -7, 9] })
  base.header.affine[0]![1] = 0.1
  base.data = Float32Array.from({ length: 24 }, (_, i) => i)
  /** The base as it would be stored along `order` of its axes, those of `back` from their other ends. */
  const stored = (order: number[], back: number[]) => {
    const dims = order.map((axis) => base.dims[axis]!) as Triple
    const data = new Float32Array(24)
    for (let i = 0; i < 24; i++) {
      const at = [i % 2, Math.floor(i / 2) % 3, Math.floor(i / 6)]
      for (const axis of back) at[axis] = base.dims[axis]! - 1 - at[axis]!
      const [x, y, z] = order.map((axis) => at[axis]!) as Triple
      data[x + dims[0] * (y + dims[1] * z)] = i
    }
    const affine = base.header.affine.map((row) => [
      ...order.map((axis) => row[axis]! * (back.includes(axis) ? -1 : 1)),
      back.reduce((sum, axis) => sum + (base.dims[axis]! - 1) * row[axis]!, row[3]),
    ])
    return { ...base, dims, data, header: { ...base.header, affine } } as typeof base
  }
  for (const order of [
    [0, 1, 2],
    [1, 0, 2],
    [2, 0, 1],
    [2, 1, 0],
  ]) {
    for (const back of [[], [0], [1, 2], [0, 1, 2]]) {
      const found = ontoGrid(base, stored(order, back))
      expect([order, back, found.dims, ...found.data]).toEqual([order, back, base.dims, ...base.data])
      expect(misplacementOf(base, found)).toBeNull()
    }
  }
  const elsewhere = stored([0, 1, 2], [0])
  elsewhere.header.affine[0]![3] += 4
  expect(ontoGrid(base, elsewhere)).toBe(elsewhere)
})

/** A ball of 40 voxels across, filled from each voxel's place in a long row of numbers that look random. */
function ball(inside: (noise: number, i: number) => number, outside = (_noise: number) => 0): Float32Array {
  return Float32Array.from({ length: 48 ** 3 }, (_, i) => {
    const away = Math.hypot((i % 48) - 24, (Math.floor(i / 48) % 48) - 24, Math.floor(i / 2304) - 24)
    const noise = Math.sin(i * 12.9898) + Math.sin(i * 78.233) + Math.sin(i * 37.719)
    return away < 20 ? inside(noise, i) : outside(noise)
  })
}

test.each<[what: string, data: Float32Array, name: string, colours: string, lower: number]>([
  ['a loss', ball((noise, i) => (i % 500 === 7 ? -8 : 0.6 * noise)), 't', 'sinais', 2],
  ['a gain', ball((noise, i) => (i % 500 === 7 ? 8 : 0.6 * noise)), 't', 'sinais', 2],
  [
    'what is left above a limit',
    ball((_, i) => (i % 50 === 7 ? 8 : i % 999 === 5 ? -4 : 0)),
    't',
    'sinais',
    2,
  ],
  ['nothing but a loss', ball((_, i) => (i % 50 === 7 ? -8 : 0)), 't', 'sinais', 2],
  ['a loss nearly everywhere', ball((noise, i) => (i === 56_472 ? 0.1 : noise - 5)), 't', 'sinais', 2],
  [
    'a CT',
    ball(
      (noise) => 40 + 9 * noise,
      () => -1000,
    ),
    'ct',
    'hot',
    0.25 * 67,
  ],
  [
    'a CT resampled with 0 around',
    ball((noise, i) => (i % 48 < 20 ? -1000 : 40 + 9 * noise)),
    'ct',
    'hot',
    0,
  ],
  [
    'a scan in z values',
    ball(
      (noise) => 1.5 + 0.2 * noise,
      (noise) => 0.02 * noise - 0.7,
    ),
    't1',
    'hot',
    0,
  ],
  ['a scan that was resampled', ball((noise, i) => (i % 700 ? 900 + noise : -80)), 't1', 'hot', 0],
  ['one sign', ball((noise) => 4 + noise), 'fa', 'hot', 0],
])('%s begins with its colours', async (_, data, path, colours, lower) => {
  const reading = backEnd()
  const dims: Triple = [48, 48, 48]
  const view = sampleView({ dims })
  const stats = { min: data.reduce((a, b) => Math.min(a, b)), max: data.reduce((a, b) => Math.max(a, b)) }
  carregarSobreposicao(view, path)
  await reading[path]!({ dims, data, stats })
  const { layer } = overlayOf(view).getState()
  expect(layer).toMatchObject({ cmapNome: colours })
  expect(layer!.lowerThreshold).toBeCloseTo(colours === 'sinais' ? lower : 0.25 * stats.max, 0)
  // Another colour map shows what it always did, until somebody sets limits.
  atualizarSobreposicao(view, { cmapNome: 'jet' })
  const first = stats.max > 0 ? 0.25 * stats.max : stats.min
  expect(overlayOf(view).getState().layer!.lowerThreshold).toBeCloseTo(first, 5)
  atualizarSobreposicao(view, { lowerThreshold: 1 })
  atualizarSobreposicao(view, { cmapNome: 'sinais' })
  expect(overlayOf(view).getState().layer!.lowerThreshold).toBe(1)
})
