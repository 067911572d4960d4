/*
 * Checks which pixels a drawn region counts, and the statistics over their values and over a
 * series. The pictures are plain arrays of 400 values, read through two geometries that differ
 * only in one voxel size, which makes the pixels of the second oblong.
 */
import { expect, test } from 'vitest'
import { buildGeom } from './plane'
import {
  estatisticasRegiao,
  type PlaneRegion,
  quantil,
  type RegionStatistics,
  resumirSerie,
} from './statistics'

const geom = buildGeom('coronal', [20, 1, 20], [1, 1, 1], ['R', 'A', 'S'], [0, 0, 0])
const flat = buildGeom('coronal', [20, 1, 20], [1, 1, 3], ['R', 'A', 'S'], [0, 0, 0])
const plane = 'coronal'

test('a region counts the pixels whose centres it holds', () => {
  const ones = new Float32Array(400).fill(1)
  const rectangle = (col0: number, row0: number, col1: number, row1: number): PlaneRegion => ({
    plane,
    tipo: 'retangulo',
    col0,
    row0,
    col1,
    row1,
  })
  const circle = (col: number, row: number, raioMm: number): PlaneRegion => ({
    plane,
    tipo: 'circulo',
    col,
    row,
    raioMm,
  })
  // The first rectangle has its corners swapped; it holds the column centres 2.5 to 5.5 and the
  // row centres 4.5 and 5.5, so 4 × 2 = 8. On oblong pixels the circle holds seven in a line
  // through its centre and one on either side, 3 mm away, so 9.
  const cases: [PlaneRegion, typeof geom, n: number | undefined][] = [
    [rectangle(5.7, 6, 2.3, 4.1), geom, 8],
    [rectangle(3.2, 3.2, 3.4, 3.4), geom, undefined],
    [rectangle(-9, -9, 99, 99), geom, 400],
    [rectangle(30, 30, 40, 40), geom, undefined],
    [circle(10.5, 10.5, 1), geom, 5],
    [circle(10.5, 10.5, 3), flat, 9],
    [circle(0, 0, 1), geom, 1],
    [{ plane, tipo: 'linha', col0: 0, row0: 0, col1: 9, row1: 9 }, geom, undefined],
  ]
  for (const [region, on, n] of cases) {
    expect({ region, n: estatisticasRegiao(ones, on, region, 1)?.n }).toEqual({ region, n })
  }
})

test('a region and a series are summed up over their numbers, as R and NumPy do', () => {
  // The region covers the first five values; NaN is left out, so n is 4. A 99 would show up in the
  // maximum if a pixel outside were counted.
  const values = Float32Array.of(4, 1, Number.NaN, 3, 2, ...new Array(395).fill(99))
  const region: PlaneRegion = { plane, tipo: 'retangulo', col0: 0, row0: 0, col1: 5, row1: 1 }
  // The squares add up to 5, and the root of 5 / 3 is 1.29. The area is 4 pixels of 3 mm², and 12
  // × 14 / 1000 gives the volume.
  const { desvio, ...others } = estatisticasRegiao(values, flat, region, 14)!
  expect(desvio).toBeCloseTo(1.2909944487, 9)
  expect(others).toEqual({
    n: 4,
    media: 2.5,
    minimo: 1,
    maximo: 4,
    mediana: 2.5,
    p25: 1.75,
    p75: 3.25,
    p5: expect.closeTo(1.15),
    p95: expect.closeTo(3.85),
    areaMm2: 12,
    volumeMl: 0.168,
  } satisfies Omit<RegionStatistics, 'desvio'>)
  expect([quantil([], 0.5), quantil([7], 0.9), quantil([1, 3], 0.25)]).toEqual([Number.NaN, 7, 1.5])

  const series = { media: 12, desvio: 2, cv: expect.closeTo(16.6667, 3), minimo: 10, maximo: 14 }
  expect(resumirSerie([10, Number.NaN, 14, 12])).toEqual(series)
  expect(resumirSerie([-1, 1])).toMatchObject({ media: 0, cv: Number.NaN })
  expect(resumirSerie([5])).toMatchObject({ desvio: 0, cv: 0 })
  expect(resumirSerie([Number.NaN])).toBeNull()
})
