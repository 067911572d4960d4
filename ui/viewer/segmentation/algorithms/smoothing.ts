import type { Triple } from '../../../../shared/imaging'
import { aroundSegment } from './around'
import { escreverMascara, extrairMascara, type LockedIds } from './labels'
import { filterLines, isConstant } from './lines'
import { margemBinaria } from './margins'

export type SmoothingMode = 'mediana' | 'gaussiana' | 'abertura' | 'fechamento'

/** Replaces a segment by a smoother one. The radius counts voxels, whatever their sizes. */
export function suavizar(
  rotulos: Uint8Array,
  dims: Triple,
  alvo: number,
  modo: SmoothingMode,
  raio: number,
  bloqueados?: LockedIds,
) {
  if (!(raio > 0)) return
  // Only closing needs to see further, since it grows first.
  const around = modo === 'fechamento' ? Math.ceil(raio) + 1 : 1
  aroundSegment(rotulos, dims, alvo, bloqueados, [around, around, around], (labels, size, locked) => {
    const mask = extrairMascara(labels, alvo)
    escreverMascara(labels, smoothed(mask, size, modo, raio), alvo, locked)
  })
}

function smoothed(mask: Uint8Array, dims: Triple, mode: SmoothingMode, radius: number): Uint8Array {
  if (mode === 'mediana') return median(mask, dims, Math.max(1, Math.round(radius)))
  if (mode === 'gaussiana') {
    const blurred = new Float32Array(mask)
    gaussianaSeparavel(blurred, dims, radius)
    return atLeast(blurred, 0.5)
  }
  const first = mode === 'abertura' ? -radius : radius
  const field = new Float32Array(mask.length)
  const between = new Uint8Array(mask.length)
  margemBinaria(mask, dims, [1, 1, 1], first, field, between)
  margemBinaria(between, dims, [1, 1, 1], -first, field, mask)
  return mask
}

/** Of zeros and ones, the median is what most of them are. */
function median(mask: Uint8Array, dims: Triple, radius: number): Uint8Array {
  const sums = new Int32Array(mask)
  caixaSeparavel(sums, dims, radius)
  return atLeast(sums, (2 * radius + 1) ** 3 / 2)
}

function atLeast(field: Float32Array | Int32Array, limit: number): Uint8Array {
  const mask = new Uint8Array(field.length)
  for (let i = 0; i < mask.length; i++) if (field[i]! >= limit) mask[i] = 1
  return mask
}

/** Puts the sum of the cube around it in the place of each voxel. Beyond the grid, its faces go on. */
export function caixaSeparavel(campo: Int32Array, dims: Triple, raio: number) {
  filterLines(campo, dims, (line, sums, n) => {
    somaJanela1D(line, sums, n, raio)
    return true
  })
}

/** The sums of the samples at most `raio` away, the first and the last sample going on beyond the ends. */
export function somaJanela1D(linha: Float64Array, saida: Float64Array, n: number, raio: number) {
  if (n === 0) return
  const last = n - 1
  let sum = (raio + 1) * linha[0]!
  for (let i = 1; i <= raio; i++) sum += linha[Math.min(i, last)]!
  saida[0] = sum
  for (let i = 1; i < n; i++) {
    sum += linha[Math.min(i + raio, last)]! - linha[Math.max(i - raio - 1, 0)]!
    saida[i] = sum
  }
}

/** Blurs a field by a Gaussian of `sigma` voxels. Beyond the grid, its faces go on. */
export function gaussianaSeparavel(campo: Float32Array, dims: Triple, sigma: number) {
  const reach = Math.max(1, Math.ceil(3 * sigma))
  const bell = Float64Array.from({ length: 2 * reach + 1 }, (_, i) =>
    Math.exp(-((i - reach) ** 2) / (2 * sigma ** 2)),
  )
  const total = bell.reduce((sum, weight) => sum + weight)
  const weights = bell.map((weight) => weight / total)
  const padded = new Float64Array(Math.max(...dims) + 2 * reach)
  filterLines(campo, dims, (line, out, n) => {
    if (isConstant(line, n)) return false
    padded.fill(line[0]!, 0, reach)
    padded.set(line.subarray(0, n), reach)
    padded.fill(line[n - 1]!, reach + n)
    convolve(padded, weights, out, n)
    return true
  })
}

function convolve(padded: Float64Array, weights: Float64Array, out: Float64Array, n: number) {
  for (let i = 0; i < n; i++) {
    let sum = 0
    for (let k = 0; k < weights.length; k++) sum += weights[k]! * padded[i + k]!
    out[i] = sum
  }
}
