import type { Triple } from '../../../../shared/imaging'
import { cruzamento, dentro, type ProfilePoint } from '../../kit'

const MAX_SAMPLES = 20_000

/** Over the samples of a line that have a value. */
export interface ProfileSummary {
  /** How far along the line the last of them lies. */
  comprimentoMm: number
  amostras: number
  minimo: number
  maximo: number
  media: number
  /** Of a sample: divided by n - 1. */
  desvio: number
  peakMm: number
  /** Between the places where the peak has fallen halfway to the minimum; null when it doesn't on both sides. */
  halfHeightWidthMm: number | null
  /** Per millimetre. */
  steepestGradient: number
}

/** Values along a line between two voxels, about two for each voxel. None when both ends are the same. */
export function amostrarLinha(
  samples: Float32Array,
  dims: Readonly<Triple>,
  voxelMm: Readonly<Triple>,
  start: Readonly<Triple>,
  end: Readonly<Triple>,
): ProfilePoint[] {
  const along = end.map((at, axis) => at - start[axis]!)
  const voxels = Math.hypot(...along)
  if (!(voxels > 0 && voxels < Infinity)) return []
  const count = Math.min(MAX_SAMPLES, Math.ceil(2 * voxels) + 1)
  const lengthMm = Math.hypot(...along.map((step, axis) => step * voxelMm[axis]!))
  return Array.from({ length: count }, (_, i) => {
    const part = i / (count - 1)
    const [x, y, z] = start.map((at, axis) => at + along[axis]! * part) as Triple
    return { mm: lengthMm * part, valor: amostrarTrilinear(samples, dims, x, y, z), x, y, z }
  })
}

/** The value at a place between voxels; not a number outside the volume. */
export function amostrarTrilinear(
  samples: Float32Array,
  [nx, ny, nz]: Readonly<Triple>,
  x: number,
  y: number,
  z: number,
): number {
  if (!dentro(x, nx) || !dentro(y, ny) || !dentro(z, nz)) return Number.NaN
  const [x0, y0, z0] = [Math.floor(x), Math.floor(y), Math.floor(z)]
  const x1 = Math.min(x0 + 1, nx - 1)
  const row = (y: number, z: number) => {
    const first = nx * (Math.min(y, ny - 1) + ny * Math.min(z, nz - 1))
    return between(samples[first + x0]!, samples[first + x1]!, x - x0)
  }
  const slice = (z: number) => between(row(y0, z), row(y0 + 1, z), y - y0)
  return between(slice(z0), slice(z0 + 1), z - z0)
}

function between(a: number, b: number, part: number): number {
  return a * (1 - part) + b * part
}

export function resumirPerfil(samples: ProfilePoint[]): ProfileSummary | null {
  const points = samples.filter(({ valor }) => Number.isFinite(valor))
  const amostras = points.length
  if (amostras < 2) return null
  let sum = 0
  let minimo = Infinity
  let peak = 0
  let steepestGradient = 0
  points.forEach((point, i) => {
    sum += point.valor
    minimo = Math.min(minimo, point.valor)
    if (point.valor > points[peak]!.valor) peak = i
    const before = points[i - 1]
    if (!before || point.mm <= before.mm) return
    const steepness = Math.abs(point.valor - before.valor) / (point.mm - before.mm)
    steepestGradient = Math.max(steepestGradient, steepness)
  })
  const media = sum / amostras
  const squares = points.reduce((sum, { valor }) => sum + (valor - media) ** 2, 0)
  const { valor: maximo, mm: peakMm } = points[peak]!
  return {
    comprimentoMm: points[amostras - 1]!.mm,
    amostras,
    minimo,
    maximo,
    media,
    desvio: Math.sqrt(squares / (amostras - 1)),
    peakMm,
    halfHeightWidthMm: widthAt((minimo + maximo) / 2, points, peak),
    steepestGradient,
  }
}

/** From where the values rise to a level before the peak to where they fall to it behind the peak. */
function widthAt(level: number, points: ProfilePoint[], peak: number): number | null {
  let left = peak
  while (left > 0 && !(points[left - 1]!.valor <= level && level <= points[left]!.valor)) left--
  let right = peak
  const last = points.length - 1
  while (right < last && !(points[right]!.valor >= level && level >= points[right + 1]!.valor)) right++
  if (left === 0 || right === last) return null
  const width =
    cruzamento(points[right]!, points[right + 1]!, level) -
    cruzamento(points[left - 1]!, points[left]!, level)
  return width > 0 ? width : null
}
