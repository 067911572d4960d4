import type { Triple } from '../../../../shared/imaging'
import { aroundSegment } from './around'
import { piecesLost } from './components'
import { escreverMascara, extrairMascara, type LockedIds } from './labels'
import { filterLines, isConstant } from './lines'
import { margemBinaria } from './margins'

export type SmoothingMode = 'mediana' | 'gaussiana' | 'abertura' | 'fechamento'

/**
 * Replaces a segment by a smoother one. The radius counts voxels of the finest direction, and is as long in the others:
 * thick slices would lose their lesions else. Pieces too small for it stay as they are: answers how many.
 */
export function suavizar(
  rotulos: Uint8Array,
  dims: Triple,
  pixDims: Triple,
  alvo: number,
  modo: SmoothingMode,
  raio: number,
  bloqueados?: LockedIds,
): number {
  if (!(raio > 0)) return 0
  // Only closing needs to see further, since it grows first.
  const around = modo === 'fechamento' ? Math.ceil(raio) + 1 : 1
  const finest = Math.min(...pixDims)
  const sizes = pixDims.map((size) => size / finest) as Triple
  const margin: Triple = [around, around, around]
  const small = aroundSegment(rotulos, dims, alvo, bloqueados, margin, (labels, size, locked) => {
    const smooth = smoothed(extrairMascara(labels, alvo), size, sizes, modo, raio)
    const small = piecesLost(labels, size, alvo, smooth, 0.5)
    for (let i = 0; i < smooth.length; i++) if (small.has(i)) smooth[i] = 1
    escreverMascara(labels, smooth, alvo, locked)
    return small.count
  })
  return small ?? 0
}

function smoothed(
  mask: Uint8Array,
  dims: Triple,
  sizes: Triple,
  mode: SmoothingMode,
  radius: number,
): Uint8Array {
  if (mode === 'mediana') return median(mask, dims, sizes, Math.max(1, Math.round(radius)))
  if (mode === 'gaussiana') {
    const blurred = new Float32Array(mask)
    gaussianaSeparavel(blurred, dims, sizes.map((size) => radius / size) as Triple)
    return atLeast(blurred, 0.5)
  }
  const first = mode === 'abertura' ? -radius : radius
  const field = new Float32Array(mask.length)
  const between = new Uint8Array(mask.length)
  margemBinaria(mask, dims, sizes, first, field, between)
  margemBinaria(between, dims, sizes, -first, field, mask)
  return mask
}

/** Of zeros and ones, the median is what most of them are. */
function median(mask: Uint8Array, dims: Triple, sizes: Triple, radius: number): Uint8Array {
  const sums = new Float32Array(mask)
  // The cube ends with its outermost voxels; of thick ones it may hold a part.
  const reach = sizes.map((size) => Math.max(0, (radius + 0.5) / size - 0.5)) as Triple
  caixaSeparavel(sums, dims, reach)
  const volume = reach.reduce((product, voxels) => product * (2 * voxels + 1), 1)
  // Sums of parts are rounded.
  return atLeast(sums, volume / 2 - 0.001)
}

function atLeast(field: Float32Array, limit: number): Uint8Array {
  const mask = new Uint8Array(field.length)
  for (let i = 0; i < mask.length; i++) if (field[i]! >= limit) mask[i] = 1
  return mask
}

/** Puts the sum of the box around it in the place of each voxel. Beyond the grid, its faces go on. */
export function caixaSeparavel(campo: Float32Array, dims: Triple, raios: Triple) {
  filterLines(campo, dims, (line, sums, n, axis) => {
    somaJanela1D(line, sums, n, raios[axis]!)
    return true
  })
}

/**
 * The sums of the samples at most `raio` away, the first and the last sample going on beyond the ends. Of the next ones
 * counts the part that the radius has beyond a whole number.
 */
export function somaJanela1D(linha: Float64Array, saida: Float64Array, n: number, radius: number) {
  if (n === 0) return
  const raio = Math.floor(radius)
  const part = radius - raio
  const last = n - 1
  let sum = (raio + 1) * linha[0]!
  for (let i = 1; i <= raio; i++) sum += linha[Math.min(i, last)]!
  saida[0] = sum
  for (let i = 1; i < n; i++) {
    sum += linha[Math.min(i + raio, last)]! - linha[Math.max(i - raio - 1, 0)]!
    saida[i] = sum
  }
  if (part === 0) return
  for (let i = 0; i < n; i++) {
    saida[i]! += part * (linha[Math.max(i - raio - 1, 0)]! + linha[Math.min(i + raio + 1, last)]!)
  }
}

/** Blurs a field by a Gaussian of so many voxels along each axis. Beyond the grid, its faces go on. */
export function gaussianaSeparavel(campo: Float32Array, dims: Triple, sigmas: Triple) {
  const bells = sigmas.map(bellOf)
  const padded = new Float64Array(Math.max(...dims) + Math.max(...bells.map(({ length }) => length)))
  filterLines(campo, dims, (line, out, n, axis) => {
    if (isConstant(line, n)) return false
    const weights = bells[axis]!
    const reach = (weights.length - 1) / 2
    padded.fill(line[0]!, 0, reach)
    padded.set(line.subarray(0, n), reach)
    padded.fill(line[n - 1]!, reach + n)
    convolve(padded, weights, out, n)
    return true
  })
}

function bellOf(sigma: number): Float64Array {
  const reach = Math.max(1, Math.ceil(3 * sigma))
  const bell = Float64Array.from({ length: 2 * reach + 1 }, (_, i) =>
    Math.exp(-((i - reach) ** 2) / (2 * sigma ** 2)),
  )
  const total = bell.reduce((sum, weight) => sum + weight)
  return bell.map((weight) => weight / total)
}

function convolve(padded: Float64Array, weights: Float64Array, out: Float64Array, n: number) {
  for (let i = 0; i < n; i++) {
    let sum = 0
    for (let k = 0; k < weights.length; k++) sum += weights[k]! * padded[i + k]!
    out[i] = sum
  }
}
