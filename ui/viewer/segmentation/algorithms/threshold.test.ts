import { expect, test } from 'vitest'
import { limiar } from './threshold'

test('both limits are included, and what is not finite lies within none', () => {
  const volume = [0.9, 1, 2, 3, 3.1, Number.NaN, Infinity, -Infinity]
  const mask = new Uint8Array(volume.length).fill(7)
  expect(limiar(volume, 1, 3, mask)).toBe(3)
  expect([...mask]).toEqual([0, 1, 1, 1, 0, 0, 0, 0])
  expect(limiar(volume, -Infinity, Infinity, mask)).toBe(5)
})
