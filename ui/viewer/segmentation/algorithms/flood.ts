import type { Triple } from '../../../../shared/imaging'
import { isInside, type Neighbourhood, PilhaIndices } from './neighbours'

/** What may be flooded, and what was. */
export const OPEN = 1
export const FLOODED = 2

/** Floods all open voxels that are connected with a seed, and the seeds themselves. Answers how many those are. */
export function flood(
  field: Uint8Array,
  dims: Triple,
  neighbours: Neighbourhood,
  seeds: Iterable<number>,
): number {
  return floodWhere(field, OPEN, field, dims, neighbours, seeds)
}

/** The same for the voxels of a label, marked in another array: what lies elsewhere costs nothing. */
export function floodWhere(
  labels: Uint8Array,
  label: number,
  field: Uint8Array,
  [nx, ny, nz]: Triple,
  { dx, dy, dz, deslocamento, n }: Neighbourhood,
  seeds: Iterable<number>,
): number {
  const stack = new PilhaIndices()
  for (const seed of seeds) {
    field[seed] = FLOODED
    stack.empilhar(seed)
  }
  let voxels = 0
  while (!stack.vazia) {
    const at = stack.desempilhar()
    const row = Math.floor(at / nx)
    const x = at - row * nx
    const z = Math.floor(row / ny)
    const y = row - z * ny
    for (let k = 0; k < n; k++) {
      if (!isInside(x + dx[k]!, y + dy[k]!, z + dz[k]!, nx, ny, nz)) continue
      const next = at + deslocamento[k]!
      if (labels[next] !== label || field[next] === FLOODED) continue
      field[next] = FLOODED
      stack.empilhar(next)
    }
    voxels++
  }
  return voxels
}
