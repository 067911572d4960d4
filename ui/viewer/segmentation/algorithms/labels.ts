import type { Triple } from '../../../../shared/imaging'
import type { Segment } from '../../kit'

export interface SegmentationState {
  dims: Triple
  /** Voxel sizes in mm. */
  pixDims: Triple
  /** A segment's id for each voxel, x fastest; 0 is background. Shared by all who hold the state, and edited in place. */
  rotulos: Uint8Array
  /** In the order in which they are listed. */
  segmentos: Segment[]
}

/** Ids whose voxels stay as they are. */
export type LockedIds = Iterable<number>

export function totalVoxels([nx, ny, nz]: Triple): number {
  return nx * ny * nz
}

export function criarSegmentacao(
  dims: Triple,
  pixDims: Triple,
  segmentos: readonly Segment[] = [],
): SegmentationState {
  const sizes = dims.map((size) => Math.max(1, Math.floor(size))) as Triple
  return {
    dims: sizes,
    pixDims: pixDims.map((size) => (size > 0 ? size : 1)) as Triple,
    rotulos: new Uint8Array(totalVoxels(sizes)),
    segmentos: [...segmentos],
  }
}

export function rotuloValido(alvo: unknown): alvo is number {
  return Number.isInteger(alvo) && (alvo as number) >= 1 && (alvo as number) <= 255
}

/** 1 for each locked label. The background is never locked. */
export function tabelaBloqueio(bloqueados: LockedIds = []): Uint8Array {
  const table = new Uint8Array(256)
  for (const id of bloqueados) if (rotuloValido(id)) table[id] = 1
  return table
}

/** Whether a tool may write a segment: not when it is locked, nor into labels that don't fill their grid. */
export function isWritable(rotulos: Uint8Array, dims: Triple, alvo: number, tab: Uint8Array): boolean {
  return rotuloValido(alvo) && !tab[alvo] && rotulos.length >= totalVoxels(dims)
}

export function rotulosBloqueados(segmentos: readonly Segment[]): Set<number> {
  return new Set(segmentos.filter((segment) => segment.bloqueado).map((segment) => segment.id))
}

export function extrairMascara(rotulos: Uint8Array, alvo: number): Uint8Array {
  const mask = new Uint8Array(rotulos.length)
  for (let i = 0; i < mask.length; i++) if (rotulos[i] === alvo) mask[i] = 1
  return mask
}

/** Makes segments background. Answers how many voxels changed. */
export function eraseLabels(rotulos: Uint8Array, ids: Iterable<number>): number {
  const leaves = tabelaBloqueio(ids)
  let changed = 0
  for (let i = 0; i < rotulos.length; i++) {
    if (!leaves[rotulos[i]!]) continue
    rotulos[i] = 0
    changed++
  }
  return changed
}

/** For each label, the number that stands for it in files. */
export function labelValues(segmentos: readonly Segment[]): number[] {
  const values = Array.from({ length: 256 }, (_, label) => label)
  for (const { id, valor } of segmentos) values[id] = valor
  return values
}

/**
 * Makes a mask the whole extent of a segment, but for the voxels that locked ones hold. Answers how many voxels
 * changed.
 */
export function escreverMascara(
  rotulos: Uint8Array,
  nova: Uint8Array,
  alvo: number,
  tab: Uint8Array,
): number {
  const n = Math.min(rotulos.length, nova.length)
  let changed = 0
  for (let i = 0; i < n; i++) {
    const label = rotulos[i]!
    if (nova[i] ? label === alvo || tab[label] : label !== alvo) continue
    rotulos[i] = nova[i] ? alvo : 0
    changed++
  }
  return changed
}

/** Adds a mask to a segment. */
export function aplicarPreVisualizacao(
  rotulos: Uint8Array,
  previa: Uint8Array,
  alvo: number,
  bloqueados?: LockedIds,
) {
  const locked = tabelaBloqueio(bloqueados)
  if (!rotuloValido(alvo) || locked[alvo]) return
  const n = Math.min(rotulos.length, previa.length)
  for (let i = 0; i < n; i++) if (previa[i] && !locked[rotulos[i]!]) rotulos[i] = alvo
}
