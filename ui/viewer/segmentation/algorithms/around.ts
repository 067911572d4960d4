import type { Triple } from '../../../../shared/imaging'
import { isWritable, type LockedIds, tabelaBloqueio, totalVoxels } from './labels'
import { estatisticas } from './statistics'

/** Changes the labels of a small grid in place, which begins at `from` in the whole one. */
export type Work<T> = (labels: Uint8Array, dims: Triple, locked: Uint8Array, from: Triple) => T

/**
 * Lets a tool work on the part of the labels that holds a segment and so many voxels around it. With at least one, the
 * tools that look at neighbours and distances find there what they would find on the whole grid, and a small segment of
 * a large scan costs little. The labels change only once the work is done. Answers null when there is nothing to do:
 * the segment is empty, locked or none at all.
 */
export function aroundSegment<T>(
  rotulos: Uint8Array,
  dims: Triple,
  alvo: number,
  bloqueados: LockedIds | undefined,
  margin: Triple,
  work: Work<T>,
): T | null {
  const locked = tabelaBloqueio(bloqueados)
  if (!isWritable(rotulos, dims, alvo, locked)) return null
  const box = estatisticas(rotulos, dims, [1, 1, 1]).find(({ id }) => id === alvo)?.caixa
  if (!box) return null
  const from = margin.map((voxels, axis) => Math.max(0, box[axis]! - voxels)) as Triple
  const to = margin.map((voxels, axis) => Math.min(dims[axis]!, box[axis + 3]! + voxels + 1))
  const size = to.map((end, axis) => end - from[axis]!) as Triple

  const part = new Uint8Array(totalVoxels(size))
  forEachRow(dims, from, size, (row, at) => part.set(rotulos.subarray(row, row + size[0]), at))
  const result = work(part, size, locked, from)
  forEachRow(dims, from, size, (row, at) => rotulos.set(part.subarray(at, at + size[0]), row))
  return result
}

/** Gives where each row of the part begins in the whole grid and in the part. */
export function forEachRow(
  [nx, ny]: Triple,
  [x, y, z]: Triple,
  size: Triple,
  visit: (row: number, at: number) => void,
) {
  for (let k = 0; k < size[2]; k++) {
    for (let j = 0; j < size[1]; j++) visit(x + nx * (y + j + ny * (z + k)), size[0] * (j + size[1] * k))
  }
}
