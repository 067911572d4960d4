import type { Tractogram, Triple } from '../../../shared/imaging'
import { paintDirection } from './direction'
import { planejarAmostragem } from './sampling'

/** Which streamlines are shown, and of how many. */
export interface StreamlineSampling {
  /** Ascending. */
  indices: Uint32Array
  passo: number
  totalFeixes: number
  feixesMostrados: number
  totalPontos: number
  pontosMostrados: number
  decimado: boolean
}

/** In millimetres. All zero when there is no point. */
export interface StreamlineBox {
  min: Triple
  max: Triple
  centro: Triple
  /** From the centre to a corner. */
  raio: number
  /** Points so far from all others that they would leave nothing of these to be seen. The box is without them. */
  strays: number
}

export interface PointScalars {
  escalares?: Float32Array
  escalarMin: number
  escalarMax: number
}

/** Streamlines as they are drawn: one behind the other, x, y and z of each point in millimetres. */
export interface StreamlineBuffers extends PointScalars {
  posicoes: Float32Array
  /** Unit vectors, or zero where a streamline runs nowhere. */
  tangentes: Float32Array
  /** Red, green and blue of each point's direction. */
  cores: Uint8Array
  /** Where each streamline begins, counted in points, and a last entry where the last one ends. */
  offsets: Uint32Array
  nPontos: number
  nFeixes: number
  caixa: StreamlineBox
  comprimentos: Float32Array
  /** Of the whole file, also when only a sample of it was loaded. */
  selecao: StreamlineSampling
}

export interface BufferOptions {
  passo?: number
  tetoPontos?: number
  /** The name of a scalar. */
  escalar?: string | null
  /** What the whole file holds. */
  totalFeixesArquivo?: number
  totalPontosArquivo?: number
}

export function montarBuffers(tracto: Tractogram, options: BufferOptions = {}): StreamlineBuffers {
  const total = streamlinesOf(tracto)
  const planned = planejarAmostragem(total, tracto.offsets[total] ?? 0, options.tetoPontos)
  const local = selecionar(tracto, options.passo ?? planned)
  const { posicoes, offsets } = gather(tracto, local)
  const tangents = tangentes(posicoes, offsets)
  return {
    posicoes,
    offsets,
    tangentes: tangents,
    cores: coresPorDirecao(tangents),
    ...pointScalars(tracto, local.indices, options.escalar),
    nPontos: posicoes.length / 3,
    nFeixes: local.feixesMostrados,
    caixa: caixaEnvolvente(posicoes),
    comprimentos: comprimentosDosFeixes(posicoes, offsets),
    selecao: ofFile(local, options),
  }
}

/** Every `passo`-th streamline, from the first on. */
export function selecionar(tracto: Tractogram, passo: number): StreamlineSampling {
  const { offsets } = tracto
  const step = Math.floor(passo) > 0 ? Math.floor(passo) : 1
  const totalFeixes = streamlinesOf(tracto)
  const feixesMostrados = Math.ceil(totalFeixes / step)
  const indices = new Uint32Array(feixesMostrados)
  let pontosMostrados = 0
  for (let i = 0; i < feixesMostrados; i++) {
    const line = i * step
    indices[i] = line
    pontosMostrados += Math.max(0, offsets[line + 1]! - offsets[line]!)
  }
  const totalPontos = offsets[totalFeixes] ?? 0
  const decimado = feixesMostrados < totalFeixes
  return { indices, passo: step, totalFeixes, feixesMostrados, totalPontos, pontosMostrados, decimado }
}

/** The chosen scalar beside the points of the given streamlines. Without one, the range is 0 to 1. */
export function pointScalars(
  { escalares, offsets }: Tractogram,
  lines: Uint32Array,
  escalar?: string | null,
): PointScalars {
  const source = escalar ? escalares?.[escalar] : undefined
  if (!source) return { escalarMin: 0, escalarMax: 1 }
  let count = 0
  for (const line of lines) count += Math.max(0, offsets[line + 1]! - offsets[line]!)
  const values = new Float32Array(count)
  let next = 0
  let [min, max] = [Infinity, -Infinity]
  for (const line of lines) {
    for (let i = offsets[line]!; i < offsets[line + 1]!; i++) {
      const value = source[i] ?? 0
      values[next++] = value
      if (!Number.isFinite(value)) continue
      if (value < min) min = value
      if (value > max) max = value
    }
  }
  if (min > max) return { escalares: values, escalarMin: 0, escalarMax: 1 }
  return { escalares: values, escalarMin: min, escalarMax: max === min ? min + 1e-6 : max }
}

/** Towards the neighbours of each point. Where points coincide, towards the next that don't. */
export function tangentes(posicoes: Float32Array, offsets: Uint32Array): Float32Array {
  const out = new Float32Array(3 * Math.floor(posicoes.length / 3))
  for (let line = 0; line + 1 < offsets.length; line++) {
    const first = offsets[line]!
    const last = offsets[line + 1]! - 1
    for (let i = first; i <= last && last > first; i++) {
      let a = i > first ? i - 1 : i
      let b = i < last ? i + 1 : i
      for (;;) {
        const x = posicoes[3 * b]! - posicoes[3 * a]!
        const y = posicoes[3 * b + 1]! - posicoes[3 * a + 1]!
        const z = posicoes[3 * b + 2]! - posicoes[3 * a + 2]!
        const length = Math.sqrt(x * x + y * y + z * z)
        if (length > 1e-9 && length < Infinity) {
          out[3 * i] = x / length
          out[3 * i + 1] = y / length
          out[3 * i + 2] = z / length
        }
        if (!(length <= 1e-9)) break
        if (a > first) a--
        else if (b < last) b++
        else break
      }
    }
  }
  return out
}

function coresPorDirecao(tangents: Float32Array): Uint8Array {
  const colours = new Uint8Array(tangents.length)
  for (let i = 0; i + 2 < tangents.length; i += 3) {
    paintDirection(colours, i, tangents[i]!, tangents[i + 1]!, tangents[i + 2]!)
  }
  return colours
}

/** From the first point to the one before `end`. */
function comprimentoDoFeixe(posicoes: Float32Array, first: number, end: number): number {
  let length = 0
  for (let i = 3 * first + 3; i < 3 * end; i += 3) {
    const x = posicoes[i]! - posicoes[i - 3]!
    const y = posicoes[i + 1]! - posicoes[i - 2]!
    const z = posicoes[i + 2]! - posicoes[i - 1]!
    length += Math.sqrt(x * x + y * y + z * z)
  }
  return length
}

function comprimentosDosFeixes(posicoes: Float32Array, offsets: Uint32Array): Float32Array {
  const lengths = new Float32Array(Math.max(0, offsets.length - 1))
  for (let line = 0; line < lengths.length; line++) {
    lengths[line] = comprimentoDoFeixe(posicoes, offsets[line]!, offsets[line + 1]!)
  }
  return lengths
}

/** So many times wider than most points do, a streamline never reaches. */
const FAR = 20
const SAMPLE_SIZE = 5000

/** What lies far from most points; sides without any bound for few of them. */
function reachOf(posicoes: Float32Array): { middle: Triple; reach: number } {
  const count = Math.floor(posicoes.length / 3)
  const step = Math.max(1, Math.floor(count / SAMPLE_SIZE))
  const middle: Triple = [0, 0, 0]
  let widest = 0
  for (let axis = 0; axis < 3; axis++) {
    const sample = new Float32Array(Math.ceil(count / step)).map((_, i) => posicoes[3 * i * step + axis]!)
    const sorted = sample.filter(Number.isFinite).sort()
    const at = (share: number) => sorted[Math.floor(share * (sorted.length - 1))] ?? 0
    middle[axis] = at(0.5)
    widest = Math.max(widest, at(0.95) - at(0.05))
  }
  return { middle, reach: widest > 0 ? FAR * widest : Infinity }
}

/** Leaves out points that lie nowhere, or far away. */
function caixaEnvolvente(posicoes: Float32Array): StreamlineBox {
  const min: Triple = [Infinity, Infinity, Infinity]
  const max: Triple = [-Infinity, -Infinity, -Infinity]
  const { middle, reach } = reachOf(posicoes)
  const [mx, my, mz] = middle
  let strays = 0
  for (let i = 0; i + 2 < posicoes.length; i += 3) {
    const x = posicoes[i]!
    const y = posicoes[i + 1]!
    const z = posicoes[i + 2]!
    if (!Number.isFinite(x + y + z)) continue
    if (Math.abs(x - mx) > reach || Math.abs(y - my) > reach || Math.abs(z - mz) > reach) {
      strays++
      continue
    }
    if (x < min[0]) min[0] = x
    if (x > max[0]) max[0] = x
    if (y < min[1]) min[1] = y
    if (y > max[1]) max[1] = y
    if (z < min[2]) min[2] = z
    if (z > max[2]) max[2] = z
  }
  if (min[0] > max[0]) return { min: [0, 0, 0], max: [0, 0, 0], centro: [0, 0, 0], raio: 0, strays }
  const centro = min.map((low, axis) => (low + max[axis]!) / 2) as Triple
  return { min, max, centro, raio: Math.hypot(...max.map((high, axis) => high - min[axis]!)) / 2, strays }
}

function streamlinesOf({ n, offsets }: Tractogram): number {
  return Math.max(0, Math.min(n, offsets.length - 1))
}

/** The chosen streamlines without gaps. When that is what the file holds, its own arrays serve. */
function gather({ pontos, offsets }: Tractogram, { indices, decimado, pontosMostrados }: StreamlineSampling) {
  const end = offsets[indices.length] ?? 0
  if (!decimado && offsets[0] === 0 && end === pontosMostrados) {
    return { posicoes: pontos.subarray(0, 3 * end), offsets: offsets.subarray(0, indices.length + 1) }
  }
  const posicoes = new Float32Array(3 * pontosMostrados)
  const starts = new Uint32Array(indices.length + 1)
  for (const [i, line] of indices.entries()) {
    const from = offsets[line]!
    const to = Math.max(from, offsets[line + 1]!)
    posicoes.set(pontos.subarray(3 * from, 3 * to), 3 * starts[i]!)
    starts[i + 1] = starts[i]! + to - from
  }
  return { posicoes, offsets: starts }
}

/** What was loaded may itself be a sample. */
function ofFile(local: StreamlineSampling, options: BufferOptions): StreamlineSampling {
  const totalFeixes = Math.max(local.totalFeixes, Math.floor(options.totalFeixesArquivo ?? 0))
  const totalPontos = Math.max(local.totalPontos, Math.floor(options.totalPontosArquivo ?? 0))
  const { feixesMostrados } = local
  const passo = feixesMostrados ? Math.max(1, Math.round(totalFeixes / feixesMostrados)) : local.passo
  return { ...local, passo, totalFeixes, totalPontos, decimado: feixesMostrados < totalFeixes }
}
