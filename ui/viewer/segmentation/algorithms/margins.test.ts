/*
 * Counts the voxels that margem changes in a small cube, starting from a lone centre voxel or a
 * filled grid, for margins that grow, shrink or do nothing.
 */
import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { margem } from './margins'

test('a margin reaches every voxel within it, its end included, and spares the faces of the grid', () => {
  const dims: Triple = [7, 7, 7]
  const centre = 3 + 7 * (3 + 7 * 3)
  const one = () => {
    const labels = new Uint8Array(343)
    labels[centre] = 1
    return labels
  }
  const full = () => new Uint8Array(343).fill(1)
  // With 1 mm voxels, 1 reaches the 6 face neighbours, 1.5 also the 12 across edges (√2), and 1.8
  // the 8 corners too (√3).
  const cases: [labels: Uint8Array, pixDims: Triple, mm: number, changed: number][] = [
    [one(), [1, 1, 1], 1, 6],
    [one(), [1, 1, 1], 1.5, 18],
    [one(), [1, 1, 1], 1.8, 26],
    [one(), [1, 1, 3], 2, 12],
    [one(), [1.1, 1.1, 1.1], 2.2, 32],
    [one(), [1.2, 1.2, 1.2].map(Math.fround) as Triple, 3.6, 122],
    [one(), [1, 1, 1], -1, 1],
    [one(), [1, 1, 1], 0, 0],
    [one(), [1, 1, 1], Number.NaN, 0],
    [full(), [1, 1, 1], -3, 0],
    [full().fill(0, 0, 49), [1, 1, 1], -2, 98],
  ]
  for (const [labels, pixDims, mm, alterados] of cases) {
    // Having `mm` on both sides makes a failure show which margin it was.
    expect({ mm, ...margem(labels, dims, pixDims, 1, mm) }).toMatchObject({ mm, alterados })
  }
})
