import type { Triple } from '../../../../shared/imaging'
import { drawingsOn } from './drawings'
import { FLOODED, flood, OPEN } from './flood'
import { isWritable, type LockedIds, tabelaBloqueio, totalVoxels } from './labels'
import { montarVizinhanca } from './neighbours'
import { faixaRobusta } from './range'
import { type Slices, slicesAcross } from './slices'

export interface PropagationOptions {
  /** The axis across the slices. */
  eixo: 0 | 1 | 2
  /** Else the slice that holds most of the segment. */
  fatiaInicial?: number
  /** What to start from on that slice: else from all that is drawn there, each piece for itself. */
  inicio?: readonly Int32Array[]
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

  const slices = slicesAcross(dims, eixo)
  const { count, size, voxels, step } = slices
  const neighbours = montarVizinhanca(26, size)
  const isDrawnOn = (slice: number) => (at: number) => rotulos[voxels[at]! + slice * step] === alvo
  const isSlice = Number.isInteger(fatiaInicial) && fatiaInicial >= 0 && fatiaInicial < count
  const start = isSlice ? fatiaInicial : fullestSlice(rotulos, alvo, slices)
  const drawn = opcoes.inicio ?? drawingsOn(rotulos, [alvo], slices, start).map(({ pixels }) => pixels)
  if (!drawn.length) return result
  const areaInicial = drawn.reduce((sum, { length }) => sum + length, 0)
  Object.assign(result, { fatiaInicial: start, primeira: start, ultima: start, areaInicial })
  const written: number[] = []

  /** The positions on a slice that are alike and connected with those of the slice before. */
  const alikeOn = (slice: number, shape: Int32Array, from: number): Int32Array => {
    const samples = Float32Array.from(shape, (at) => volume[voxels[at]! + from * step]!).filter(
      Number.isFinite,
    )
    const { inf, sup } = faixaRobusta(samples, samples.length, tolerancia)
    const field = new Uint8Array(voxels.length)
    for (let at = 0; at < field.length; at++) {
      const voxel = voxels[at]! + slice * step
      if (volume[voxel]! >= inf && volume[voxel]! <= sup && !locked[rotulos[voxel]!]) field[at] = OPEN
    }
    flood(
      field,
      size,
      neighbours,
      shape.filter((at) => field[at] === OPEN),
    )
    return positions(field, FLOODED)
  }

  const march = (direction: 1 | -1): PropagationStop => {
    let shapes = drawn.map((shape) => ({ shape, area: shape.length }))
    for (let slice = start + direction; ; slice += direction) {
      if (slice < 0 || slice >= count) return 'borda'
      if (written.length >= most) return 'limite'
      const next = joined(
        shapes.map(({ shape }) => ({
          shape: alikeOn(slice, shape, slice - direction),
          area: shape.length,
        })),
      )
      let stop: PropagationStop = 'vazio'
      // All are looked at before one is written: they don't stop one another.
      shapes = next.filter(({ shape, area }) => {
        if (!shape.length) return false
        const change = Math.abs(shape.length - area) / area
        stop = shape.some(isDrawnOn(slice)) ? 'anotada' : 'variacao'
        if (stop === 'anotada' || change > allowed) return false
        result.variacaoMaior = Math.max(result.variacaoMaior, change)
        return true
      })
      if (!shapes.length) return stop
      for (const { shape } of shapes) for (const at of shape) rotulos[voxels[at]! + slice * step] = alvo
      written.push(slice)
    }
  }
  if (sentido !== -1) result.paradaMais = march(1)
  if (sentido !== 1) result.paradaMenos = march(-1)
  result.fatias = written.length
  result.primeira = Math.min(start, ...written)
  result.ultima = Math.max(start, ...written)
  return result
}

function positions(field: Uint8Array, wanted: number): Int32Array {
  const found = new Int32Array(field.length)
  let count = 0
  for (let at = 0; at < field.length; at++) if (field[at] === wanted) found[count++] = at
  return found.slice(0, count)
}

/** A shape that is carried on, and how large it was on the slice before. */
interface Carried {
  shape: Int32Array
  area: number
}

/** Those that meet go on as one. */
function joined(carried: Carried[]): Carried[] {
  const apart: Carried[] = []
  for (const one of carried) {
    const places = new Set(one.shape)
    let { area } = one
    for (const other of apart.filter(({ shape }) => shape.some((at) => places.has(at)))) {
      apart.splice(apart.indexOf(other), 1)
      for (const at of other.shape) places.add(at)
      area += other.area
    }
    apart.push({ shape: Int32Array.from(places), area })
  }
  return apart
}

/** The lowest of them. */
function fullestSlice(labels: Uint8Array, alvo: number, { count, voxels, step }: Slices): number {
  const areas = Array.from({ length: count }, (_, slice) => {
    let area = 0
    for (const voxel of voxels) if (labels[voxel + slice * step] === alvo) area++
    return area
  })
  return areas.indexOf(areas.reduce((most, area) => Math.max(most, area), 0))
}
