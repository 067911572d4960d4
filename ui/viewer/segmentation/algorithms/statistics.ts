import type { Triple } from '../../../../shared/imaging'
import { totalVoxels } from './labels'
import { wordsOf } from './words'

export interface LabelStatistics {
  id: number
  voxels: number
  volumeMm3: number
  /** The lowest x, y and z among its voxels, then the highest. */
  caixa: [number, number, number, number, number, number]
}

/** Of each label that occurs, in ascending order, whether it has a segment or not. */
export function estatisticas(rotulos: Uint8Array, dims: Triple, pixDims: Triple): LabelStatistics[] {
  const [nx, ny, nz] = dims
  const n = Math.min(rotulos.length, totalVoxels(dims))
  const words = wordsOf(rotulos)
  const found: LabelStatistics[] = []
  let start = 0
  while (start < n) {
    const id = rotulos[start]!
    const row = Math.floor(start / nx)
    // Only the background has no box, for which a stretch must end with its row.
    const end = stretchEnd(rotulos, words, start, id ? Math.min(n, (row + 1) * nx) : n)
    if (id) {
      found[id] ??= { id, voxels: 0, volumeMm3: 0, caixa: [nx, ny, nz, 0, 0, 0] }
      found[id].voxels += end - start
      const z = Math.floor(row / ny)
      widen(found[id].caixa, start - row * nx, end - 1 - row * nx, row - z * ny, z)
    }
    start = end
  }
  const voxelMm3 = pixDims[0] * pixDims[1] * pixDims[2]
  return Object.values(found).map((one) => ({ ...one, volumeMm3: one.voxels * voxelMm3 }))
}

/** The size of several segments together. */
export function measureOf(statistics: readonly LabelStatistics[], ids: readonly number[]) {
  const counted = statistics.filter(({ id }) => ids.includes(id))
  return {
    voxels: counted.reduce((sum, { voxels }) => sum + voxels, 0),
    volumeMm3: counted.reduce((sum, { volumeMm3 }) => sum + volumeMm3, 0),
  }
}

/** Where the stretch of equal labels ends that begins at `start`. */
function stretchEnd(labels: Uint8Array, words: Uint32Array, start: number, limit: number): number {
  const label = labels[start]!
  const four = (label * 0x01010101) >>> 0
  let at = start + 1
  while (at < limit && labels[at] === label) {
    if (at % 4 === 0 && at + 4 <= limit && words[at >> 2] === four) at += 4
    else at++
  }
  return at
}

export function widen(box: LabelStatistics['caixa'], x0: number, x1: number, y: number, z: number) {
  if (x0 < box[0]) box[0] = x0
  if (y < box[1]) box[1] = y
  if (z < box[2]) box[2] = z
  if (x1 > box[3]) box[3] = x1
  if (y > box[4]) box[4] = y
  if (z > box[5]) box[5] = z
}

export function mililitros(voxels: number, [x, y, z]: Triple): number {
  return (voxels * x * y * z) / 1000
}
