import type { Triple } from '../../../../shared/imaging'

/** How the slices across an axis lie in a grid. */
export interface Slices {
  count: number
  /** Of one of them, as a grid of its own. */
  size: Triple
  /** Those of the first slice; each next one's lie `step` further on. */
  voxels: Int32Array
  step: number
}

export function slicesAcross(dims: Triple, axis: 0 | 1 | 2): Slices {
  const strides = [1, dims[0], dims[0] * dims[1]] as const
  const [a, b] = ([0, 1, 2] as const).filter((other) => other !== axis) as [0 | 1, 1 | 2]
  const voxels = new Int32Array(dims[a] * dims[b])
  for (let at = 0; at < voxels.length; at++) {
    voxels[at] = (at % dims[a]) * strides[a] + Math.floor(at / dims[a]) * strides[b]
  }
  return { count: dims[axis], size: [dims[a], dims[b], 1], voxels, step: strides[axis] }
}
