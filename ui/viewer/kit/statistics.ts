import type { Plane, PlaneGeometry } from './plane'

/** Drawn on a plane's picture, in its pixels: the first one reaches from 0 to 1, its centre is 0.5. */
export type PlaneRegion = { plane: Plane } & (
  | Area
  | { tipo: 'linha'; col0: number; row0: number; col1: number; row1: number }
)

type Area =
  | { tipo: 'retangulo'; col0: number; row0: number; col1: number; row1: number }
  | { tipo: 'circulo'; col: number; row: number; raioMm: number }

/** Over the finite values of a region. */
export interface RegionStatistics {
  n: number
  media: number
  /** Of a sample: divided by n - 1. */
  desvio: number
  minimo: number
  maximo: number
  p5: number
  p25: number
  mediana: number
  p75: number
  p95: number
  areaMm2: number
  volumeMl: number
}

/** Over the finite values of a voxel's course. */
export interface SeriesSummary {
  media: number
  desvio: number
  /** In percent; not a number when the mean is 0. */
  cv: number
  minimo: number
  maximo: number
}

/** Of the pixels whose centres lie in the region. Null when there are none, and for a line. */
export function estatisticasRegiao(
  image: Float32Array,
  geom: PlaneGeometry,
  region: PlaneRegion,
  thicknessMm: number,
): RegionStatistics | null {
  if (region.tipo === 'linha') return null
  const values = valuesIn(image, geom, region).sort()
  const n = values.length
  if (n === 0) return null
  const areaMm2 = n * geom.dCol * geom.dRow
  return {
    n,
    ...meanAndDeviation(values),
    minimo: values[0]!,
    maximo: values[n - 1]!,
    p5: quantil(values, 0.05),
    p25: quantil(values, 0.25),
    mediana: quantil(values, 0.5),
    p75: quantil(values, 0.75),
    p95: quantil(values, 0.95),
    areaMm2,
    volumeMl: (areaMm2 * thicknessMm) / 1000,
  }
}

/** A quantile of sorted values, straight between its two neighbours, as R computes it by default. */
export function quantil(sorted: ArrayLike<number>, q: number): number {
  if (sorted.length === 0) return Number.NaN
  const position = (sorted.length - 1) * q
  const low = sorted[Math.floor(position)]!
  const high = sorted[Math.ceil(position)]!
  return low + (high - low) * (position - Math.floor(position))
}

export function resumirSerie(values: ArrayLike<number>): SeriesSummary | null {
  const finite = Float64Array.from(values).filter(Number.isFinite)
  if (finite.length === 0) return null
  const { media, desvio } = meanAndDeviation(finite)
  let minimo = Infinity
  let maximo = -Infinity
  for (const value of finite) {
    minimo = Math.min(minimo, value)
    maximo = Math.max(maximo, value)
  }
  return { media, desvio, cv: media === 0 ? Number.NaN : (desvio / Math.abs(media)) * 100, minimo, maximo }
}

function valuesIn(
  image: Float32Array,
  { width, height, dCol, dRow }: PlaneGeometry,
  region: Area,
): Float64Array {
  const { left, right, top, bottom, holds } = shapeOf(region, dCol, dRow)
  const [firstColumn, lastColumn] = [Math.max(0, Math.floor(left)), Math.min(width, Math.ceil(right)) - 1]
  const [firstRow, lastRow] = [Math.max(0, Math.floor(top)), Math.min(height, Math.ceil(bottom)) - 1]
  const size = Math.max(0, lastColumn - firstColumn + 1) * Math.max(0, lastRow - firstRow + 1)
  const values = new Float64Array(size)
  let n = 0
  for (let row = firstRow; row <= lastRow; row++) {
    for (let column = firstColumn; column <= lastColumn; column++) {
      const value = image[row * width + column]!
      if (Number.isFinite(value) && holds(column + 0.5, row + 0.5)) values[n++] = value
    }
  }
  return values.subarray(0, n)
}

/** A region's outermost edges, and whether it holds a point. */
function shapeOf(region: Area, dCol: number, dRow: number) {
  if (region.tipo === 'retangulo') {
    const left = Math.min(region.col0, region.col1)
    const right = Math.max(region.col0, region.col1)
    const top = Math.min(region.row0, region.row1)
    const bottom = Math.max(region.row0, region.row1)
    const holds = (x: number, y: number) => x >= left && x <= right && y >= top && y <= bottom
    return { left, right, top, bottom, holds }
  }
  // Round on the body, so where pixels are oblong it is an ellipse of them.
  const { col, row, raioMm } = region
  return {
    left: col - raioMm / dCol,
    right: col + raioMm / dCol,
    top: row - raioMm / dRow,
    bottom: row + raioMm / dRow,
    holds: (x: number, y: number) => ((x - col) * dCol) ** 2 + ((y - row) * dRow) ** 2 <= raioMm ** 2,
  }
}

function meanAndDeviation(values: Float64Array): { media: number; desvio: number } {
  let sum = 0
  for (const value of values) sum += value
  const media = sum / values.length
  let squares = 0
  for (const value of values) squares += (value - media) ** 2
  return { media, desvio: values.length > 1 ? Math.sqrt(squares / (values.length - 1)) : 0 }
}
