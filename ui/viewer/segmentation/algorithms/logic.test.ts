/*
 * Runs logica on one row of seven voxels, with a mask or another label as second operand, and
 * compares every label afterwards. Rows that expect `before` cover calls that are refused or leave
 * nothing to change.
 */
import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { type LogicOperation, logica } from './logic'

const dims: Triple = [7, 1, 1]
const before = [0, 1, 1, 2, 3, 4, 1]
/**
 * Voxel 4 lies in the mask but bears the locked 3, so it stays 3 in every case.
 */
const mask = Uint8Array.of(1, 1, 0, 1, 1, 0, 0)

// Label 3 is locked.
const cases: [LogicOperation, other: number | Uint8Array, target: number, after: number[]][] = [
  ['uniao', mask, 1, [1, 1, 1, 1, 3, 4, 1]],
  ['intersecao', mask, 1, [0, 1, 0, 2, 3, 4, 0]],
  ['subtracao', mask, 1, [0, 0, 1, 2, 3, 4, 1]],
  ['copiar', mask, 1, [1, 1, 0, 1, 3, 4, 0]],
  ['uniao', 2, 1, [0, 1, 1, 1, 3, 4, 1]],
  ['uniao', 3, 1, before],
  ['copiar', 3, 1, [0, 0, 0, 2, 3, 4, 0]],
  ['copiar', 1, 1, before],
  ['copiar', 0, 1, before],
  ['copiar', mask.subarray(1), 1, before],
  ['copiar', mask, 3, before],
  ['copiar', mask, 256, before],
]
test.each(cases)('%s with %j into %i', (operation, other, target, after) => {
  // logica edits in place; a copy keeps `before` intact for the next case.
  const labels = Uint8Array.from(before)
  logica(labels, dims, target, other, operation, [3])
  expect([...labels]).toEqual(after)
})
