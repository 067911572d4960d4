import type { Triple } from '../../../../shared/imaging'
import { filterLines, isConstant } from './lines'

/** The squared distance of a voxel to a set that has none. */
export const INF_DT = 1e20

/**
 * For each place q the smallest (q − p)²·passo + f[p] over all p, in linear time: the lower envelope of the parabolas
 * that stand at each p. `v` takes their places and `z`, one longer, the boundaries between them.
 */
export function dt1d(
  f: Float64Array,
  d: Float64Array,
  v: Int32Array,
  z: Float64Array,
  n: number,
  passo: number,
) {
  let k = 0
  v[0] = 0
  z[0] = Number.NEGATIVE_INFINITY
  z[1] = INF_DT
  for (let q = 1; q < n; q++) {
    let boundary = crossing(f, q, v[k]!, passo)
    while (boundary <= z[k]!) boundary = crossing(f, q, v[--k]!, passo)
    v[++k] = q
    z[k] = boundary
    z[k + 1] = INF_DT
  }
  k = 0
  for (let q = 0; q < n; q++) {
    while (z[k + 1]! < q) k++
    const p = v[k]!
    d[q] = (q - p) * (q - p) * passo + f[p]!
  }
}

/** Where the parabola at `q` comes to lie below that of `p`. */
function crossing(f: Float64Array, q: number, p: number, passo: number): number {
  return ((f[q]! - f[p]!) / passo + q * q - p * p) / (2 * (q - p))
}

/** From 0 in a set of voxels and `INF_DT` elsewhere to each voxel's squared distance from the set, in mm². */
export function edtQuadrada(campo: Float32Array | Float64Array, dims: Triple, pixDims: Triple) {
  const longest = Math.max(...dims)
  const places = new Int32Array(longest)
  const boundaries = new Float64Array(longest + 1)
  const steps = pixDims.map((size) => (size > 0 ? size * size : 1))
  filterLines(campo, dims, (line, out, n, axis) => {
    // Most lines are, outside and deep inside the set: their distances are right already.
    if (isConstant(line, n)) return false
    dt1d(line, out, places, boundaries, n, steps[axis]!)
    return true
  })
}

/**
 * The squared distance up to which a voxel lies within so many mm. Sizes and distances are rounded: one that lies right
 * at the end still does.
 */
export function squaredReach(mm: number): number {
  return mm * mm * (1 + 1e-6)
}

/** Takes the zero level of a signed distance from the centres of the voxels to the border between them. */
export function meioVoxel(pixDims: readonly number[]): number {
  return (0.5 * pixDims.reduce((sum, size) => sum + size, 0)) / pixDims.length
}
