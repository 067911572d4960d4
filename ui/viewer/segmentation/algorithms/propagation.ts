import type { Triple } from '../../../../shared/imaging'
import { FLOODED, flood, OPEN } from './flood'
import { isWritable, type LockedIds, tabelaBloqueio, totalVoxels } from './labels'
import { montarVizinhanca } from './neighbours'
import { faixaRobusta, type RobustRange } from './range'
import { slicesAcross } from './slices'

export interface PropagationOptions {
  /** The axis across the slices. */
  eixo: 0 | 1 | 2
  /** Else the slice that holds most of the segment. */
  fatiaInicial?: number
  /** Toward higher slices, toward lower ones, or both, the higher first. */
  sentido?: 1 | -1 | 0
  /** The largest part by which the area may change from one slice to the next. */
  variacaoMaxima: number
  /** How many times their spread the intensities may differ from those of the slice before. */
  tolerancia?: number
  /** Of both directions together. */
  maxFatias?: number
  bloqueados?: LockedIds
}

/** Why a direction ended: not run, edge, budget, drawn already, nothing alike, area changes too much. */
export type PropagationStop = 'nenhum' | 'borda' | 'limite' | 'anotada' | 'vazio' | 'variacao'

export interface PropagationResult {
  /** -1 when there was none to start from. */
  fatiaInicial: number
  /** The lowest and the highest slice of what is now connected. */
  primeira: number
  ultima: number
  /** How many slices were written. */
  fatias: number
  paradaMenos: PropagationStop
  paradaMais: PropagationStop
  areaInicial: number
  /** The largest change of the area that occurred. */
  variacaoMaior: number
}

/** Carries a segment from the slice where it was drawn to the next ones, as long as they look alike. */
export function propagarPorIntensidade(
  volume: Float32Array,
  rotulos: Uint8Array,
  dims: Triple,
  alvo: number,
  opcoes: PropagationOptions,
): PropagationResult {
  const { eixo, fatiaInicial = -1, sentido = 0, tolerancia = 2.5, bloqueados } = opcoes
  const allowed = Math.max(0, opcoes.variacaoMaxima)
  const most = Math.max(1, Math.floor(opcoes.maxFatias ?? dims[eixo]))
  const locked = tabelaBloqueio(bloqueados)
  const result: PropagationResult = {
    fatiaInicial: -1,
    primeira: -1,
    ultima: -1,
    fatias: 0,
    paradaMenos: 'nenhum',
    paradaMais: 'nenhum',
    areaInicial: 0,
    variacaoMaior: 0,
  }
  if (!isWritable(rotulos, dims, alvo, locked) || volume.length < totalVoxels(dims)) return result

  const { count, size, voxels, step } = slicesAcross(dims, eixo)
  const neighbours = montarVizinhanca(26, size)
  const drawnOn = (slice: number) => positions(voxels, (voxel) => rotulos[voxel + slice * step] === alvo)
  const isSlice = Number.isInteger(fatiaInicial) && fatiaInicial >= 0 && fatiaInicial < count
  const start = isSlice ? fatiaInicial : fullestSlice(count, (slice) => drawnOn(slice).length)
  const drawn = drawnOn(start)
  if (!drawn.length) return result
  Object.assign(result, { fatiaInicial: start, primeira: start, ultima: start, areaInicial: drawn.length })

  /** The positions on a slice that are alike and connected with those of the slice before. */
  const alikeOn = (slice: number, before: Int32Array, { inf, sup }: RobustRange) => {
    const field = new Uint8Array(voxels.length)
    for (let at = 0; at < field.length; at++) {
      const voxel = voxels[at]! + slice * step
      if (volume[voxel]! >= inf && volume[voxel]! <= sup && !locked[rotulos[voxel]!]) field[at] = OPEN
    }
    flood(
      field,
      size,
      neighbours,
      before.filter((at) => field[at] === OPEN),
    )
    return positions(field, (state) => state === FLOODED)
  }

  const march = (direction: 1 | -1): PropagationStop => {
    let before = drawn
    for (let slice = start + direction; ; slice += direction) {
      if (slice < 0 || slice >= count) return 'borda'
      if (result.fatias >= most) return 'limite'
      if (drawnOn(slice).length) return 'anotada'
      const samples = Float32Array.from(before, (at) => volume[voxels[at]! + (slice - direction) * step]!)
      const finite = samples.filter(Number.isFinite)
      const range = faixaRobusta(finite, finite.length, tolerancia)
      const next = alikeOn(slice, before, range)
      if (!next.length) return 'vazio'
      const change = Math.abs(next.length - before.length) / before.length
      if (change > allowed) return 'variacao'
      for (const at of next) rotulos[voxels[at]! + slice * step] = alvo
      result.fatias++
      result.variacaoMaior = Math.max(result.variacaoMaior, change)
      result.primeira = Math.min(result.primeira, slice)
      result.ultima = Math.max(result.ultima, slice)
      before = next
    }
  }
  if (sentido !== -1) result.paradaMais = march(1)
  if (sentido !== 1) result.paradaMenos = march(-1)
  return result
}

function positions(values: Int32Array | Uint8Array, isWanted: (value: number) => boolean): Int32Array {
  const found = new Int32Array(values.length)
  let count = 0
  for (let at = 0; at < values.length; at++) if (isWanted(values[at]!)) found[count++] = at
  return found.slice(0, count)
}

/** The lowest of them. */
function fullestSlice(count: number, areaOf: (slice: number) => number): number {
  let fullest = 0
  let most = 0
  for (let slice = 0; slice < count; slice++) {
    const area = areaOf(slice)
    if (area > most) [fullest, most] = [slice, area]
  }
  return fullest
}
