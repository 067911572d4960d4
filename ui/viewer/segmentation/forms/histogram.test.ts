import { expect, test } from 'vitest'
import { countIntensities } from './histogram'

test('each intensity counts in its bar, what lies beside the range at its ends', () => {
  const counts = countIntensities([0, 0.5, 1, 95.9, 96, 192, -7, 500, Number.NaN, Infinity], 0, 192)
  const filled = Object.entries(counts).filter(([, count]) => count > 0)
  expect(filled).toEqual(Object.entries({ 0: 3, 1: 1, 95: 1, 96: 1, 191: 2 }))
})

test('of millions of samples only some are looked at', () => {
  const looked = (samples: number) =>
    countIntensities(new Uint8Array(samples), 0, 1).reduce((sum, count) => sum + count)
  expect([3_999_999, 6_000_000].map(looked)).toEqual([3_999_999, 2_000_000])
})
