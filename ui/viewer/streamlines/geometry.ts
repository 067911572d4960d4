import type { Affine, Triple } from '../../../shared/imaging'
import { cross } from '../kit/vectors'

/** A grid of voxels, and where it lies in the body. */
export interface VolumeGeometry {
  dims: Triple
  /** The upper three rows of the matrix, one after the other. The centre of a voxel has whole coordinates. */
  mundoParaVoxel: Float64Array
}

/** Voxels are counted in 32 bits. */
const MAX_VOXELS = 2 ** 32 - 1

/** Null for a grid without voxels, with too many of them, or that lies nowhere. */
export function geometriaDoVolume(dims: Triple, afim: Affine | Float32Array): VolumeGeometry | null {
  if (!(Math.min(...dims) > 0 && dims[0] * dims[1] * dims[2] <= MAX_VOXELS)) return null
  const mundoParaVoxel = inverterAfim(afim)
  return mundoParaVoxel && { dims, mundoParaVoxel }
}

/** The upper three rows of the way back, one after the other. Null where there is none. */
export function inverterAfim(afim: Affine | Float32Array): Float64Array | null {
  const entries = [...(afim instanceof Float32Array ? afim : afim.flat())]
  const [x, y, z] = [0, 4, 8].map((row) => entries.slice(row, row + 3)) as [Triple, Triple, Triple]
  const columns = [cross(y, z), cross(z, x), cross(x, y)] as const
  const determinant = x[0] * columns[0][0] + x[1] * columns[0][1] + x[2] * columns[0][2]
  if (!(Math.abs(determinant) >= 1e-12 && Math.abs(determinant) < Infinity)) return null
  const inverse = new Float64Array(12)
  for (let row = 0; row < 3; row++) {
    for (const [column, values] of columns.entries()) {
      const value = values[row]! / determinant
      inverse[4 * row + column] = value
      inverse[4 * row + 3]! -= value * entries[4 * column + 3]!
    }
  }
  return inverse
}
