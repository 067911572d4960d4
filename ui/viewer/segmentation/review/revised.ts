import type { Triple } from '../../../../shared/imaging'
import type { MaskReviewRecord } from '../../../../shared/rigor'
import { t } from '../../../shell'
import type { Segment } from '../../kit'
import { rotuloValido } from '../algorithms/labels'
import { isInside, neighbourhood } from '../algorithms/neighbours'
import { countValues, idsOf } from '../algorithms/reading'
import type { MaskProposal } from './proposal'
import { decisoesDaRevisao } from './record'

type Named = Pick<Segment, 'id' | 'valor' | 'nome'>

interface Revised {
  rotulos: Uint8Array
  /** Those that occur. */
  ids: number[]
  /** What the proposal lacks. Those of older masks have no number of their own yet. */
  novos: (Omit<Named, 'valor'> & { valor?: number })[]
}

/**
 * The labels that a reviewed mask was saved from. In the file the lesions of a class are one: they come apart as in the
 * proposal, and what was painted since belongs to the one that it touches.
 */
export function revisedLabels(
  samples: ArrayLike<number>,
  dims: Triple,
  { proposta, segmentos }: MaskProposal,
  registro: MaskReviewRecord,
): Revised {
  // Older masks hold the ids.
  const isOld = registro.segmentos.length > 0 && registro.segmentos.every(({ valor }) => valor === undefined)
  const known = segmentos.map(({ id, valor, nome }) => ({ id, nome, valor: isOld ? id : valor }))
  const present = countValues(samples, proposta.length)
  const novos = segmentsBeyond(known, [...present.keys()], registro)

  const valueOfId = new Float64Array(256)
  /** By number in the file: of a class and its lesions, the class, which stands before them. */
  const idOf = new Map<number, number>()
  const shared = new Set<number>()
  for (const { id, valor } of [...known, ...novos]) {
    valueOfId[id] = valor
    if (idOf.has(valor)) shared.add(valor)
    else idOf.set(valor, id)
  }
  const decisoes = decisoesDaRevisao(registro)
  const rotulos = new Uint8Array(proposta.length)
  const painted = new Uint8Array(shared.size > 0 ? rotulos.length : 0)
  for (let i = 0; i < rotulos.length; i++) {
    const value = Math.round(samples[i]!)
    if (!value) continue
    const proposed = proposta[i]!
    // Where a refused one was, somebody has painted since.
    if (valueOfId[proposed] === value && decisoes.get(proposed) !== 'recusado') rotulos[i] = proposed
    else {
      rotulos[i] = idOf.get(value) ?? 0
      if (shared.has(value)) painted[i] = 1
    }
  }
  if (shared.size > 0) joinWhatTouches(rotulos, painted, dims, valueOfId)
  return {
    rotulos,
    ids: [...countValues(rotulos, rotulos.length).keys()],
    novos: isOld ? novos.map(({ id, nome }) => ({ id, nome })) : novos,
  }
}

/** What a person has added, as recorded, and what no record knows. */
function segmentsBeyond(known: Named[], present: number[], registro: MaskReviewRecord): Named[] {
  const named = (id: number, valor: number, nome = '') => ({
    id,
    valor,
    nome: nome || t('rotulos.desconhecido', { valor }),
  })
  const recorded = registro.segmentos
    .filter(({ id }) => rotuloValido(id) && !known.some((one) => one.id === id))
    .map(({ id, valor = id, nome }) => named(id, valor, nome))
  const all = [...known, ...recorded]
  const strange = present.filter((value) => value > 0 && !all.some(({ valor }) => valor === value))
  const ids = idsOf(strange, new Set(all.map(({ id }) => id)))
  return [
    // Lesions that somebody parted are one class again.
    ...recorded.filter(({ valor }) => present.includes(valor) && !known.some((one) => one.valor === valor)),
    ...[...ids].map(([valor, id]) => named(id, valor)),
  ]
}

/** Painted voxels take the label of the nearest that has the same number in the file; where there is none, they keep theirs. */
function joinWhatTouches(rotulos: Uint8Array, painted: Uint8Array, dims: Triple, valueOfId: Float64Array) {
  const neighboursOf = neighboursIn(dims)
  const alike = (a: number, b: number) => valueOfId[rotulos[a]!] === valueOfId[rotulos[b]!]
  let front: [voxel: number, label: number][] = []
  for (let i = painted.indexOf(1); i >= 0; i = painted.indexOf(1, i + 1)) {
    const touched = neighboursOf(i).find((k) => !painted[k] && alike(i, k))
    if (touched !== undefined) front.push([i, rotulos[touched]!])
  }
  while (front.length > 0) {
    const next: typeof front = []
    for (const [i, label] of front) {
      if (!painted[i]) continue
      painted[i] = 0
      rotulos[i] = label
      for (const k of neighboursOf(i)) if (painted[k] && alike(i, k)) next.push([k, label])
    }
    front = next
  }
}

function neighboursIn(dims: Triple): (voxel: number) => number[] {
  const [nx, ny, nz] = dims
  const { dx, dy, dz, deslocamento } = neighbourhood(dims, 3)
  return (voxel) => {
    const x = voxel % nx
    const y = Math.floor(voxel / nx) % ny
    const z = Math.floor(voxel / (nx * ny))
    const found: number[] = []
    for (const [step, offset] of deslocamento.entries()) {
      if (isInside(x + dx[step]!, y + dy[step]!, z + dz[step]!, nx, ny, nz)) found.push(voxel + offset)
    }
    return found
  }
}
