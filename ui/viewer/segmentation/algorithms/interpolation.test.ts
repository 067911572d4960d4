import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { preencherEntreFatias } from './interpolation'

const dims: Triple = [12, 9, 10]

/** A square of 3 × 3 voxels in each of the slices, its corner at the given x. */
function squares(corners: Record<number, number>): Uint8Array {
  const labels = new Uint8Array(12 * 9 * 10)
  for (const [z, x] of Object.entries(corners)) {
    for (let y = 3; y < 6; y++) labels.fill(1, x + 12 * (y + 9 * Number(z)), x + 3 + 12 * (y + 9 * Number(z)))
  }
  return labels
}

test('a drawing that moved from slice to slice is carried along, and the slices that gained by it are counted', () => {
  const labels = squares({ 1: 2, 2: 2, 6: 6, 9: 6 })
  expect(preencherEntreFatias(labels, dims, 1, 2)).toBe(5)
  expect(labels).toEqual(squares({ 1: 2, 2: 2, 3: 3, 4: 4, 5: 5, 6: 6, 7: 6, 8: 6, 9: 6 }))
  expect(preencherEntreFatias(labels, dims, 1, 2)).toBe(0)
})

test('without two drawings, or into a locked segment, nothing is filled', () => {
  const single = squares({ 4: 2 })
  expect(preencherEntreFatias(single, dims, 1, 2)).toBe(0)
  const two = squares({ 1: 2, 4: 2 })
  expect(preencherEntreFatias(two, dims, 1, 2, [1])).toBe(0)
  expect([single, two]).toEqual([squares({ 4: 2 }), squares({ 1: 2, 4: 2 })])
})
