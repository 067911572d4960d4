import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { estatisticas } from './statistics'

test('each label that occurs is counted and boxed, also across rows, slices and the end of the grid', () => {
  const dims: Triple = [7, 10, 10]
  // From an odd address, and longer than the grid.
  const labels = new Uint8Array(711).subarray(1)
  const put = (id: number, x: number, y: number, z: number) => {
    labels[x + 7 * (y + 10 * z)] = id
  }
  put(255, 3, 4, 5)
  labels.fill(2, 5, 79)
  labels.fill(9, 698)
  expect(estatisticas(labels, dims, [0.5, 0.5, 2])).toEqual([
    { id: 2, voxels: 74, volumeMm3: 37, caixa: [0, 0, 0, 6, 9, 1] },
    { id: 9, voxels: 2, volumeMm3: 1, caixa: [5, 9, 9, 6, 9, 9] },
    { id: 255, voxels: 1, volumeMm3: 0.5, caixa: [3, 4, 5, 3, 4, 5] },
  ])
  expect(estatisticas(new Uint8Array(700), dims, [1, 1, 1])).toEqual([])
})
