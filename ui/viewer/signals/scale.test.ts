/*
 * Checks the helpers for clocks, axis steps and medians against worked values, with edge cases
 * such as NaN, infinity and empty input.
 */
import { expect, test } from 'vitest'
import { clock, mediana, niceValue, tickStep, ticks } from './scale'

test('times are written as clocks show them', () => {
  const seconds = [65.4, 3725, -2.5, 59.96, 3599.96, -0.01, Number.NaN]
  expect(seconds.map(clock)).toEqual(['1:05,4', '1:02:05,0', '-0:02,5', '1:00,0', '1:00:00,0', '0:00,0', '—'])
})

test('scales take round values', () => {
  const values = [0.03, 0.05, 7, 200, 201, 5e-12, 1e-13, 0, Number.POSITIVE_INFINITY]
  expect(values.map(niceValue)).toEqual([0.05, 0.05, 10, 200, 500, 5e-12, 1e-13, 1, 1])
  expect([1, 10, 60, 3600].map(tickStep)).toEqual([0.2, 2, 10, 600])
  expect(ticks(3.1, 10, 2)).toEqual([4, 6, 8, 10])
})

test('the middle value is that of the sorted ones', () => {
  // 389 and 1001 share no factor, so every number from 0 to 1000 occurs once, out of order, and
  // the middle is 500.
  const mixed = Array.from({ length: 1001 }, (_, i) => (i * 389) % 1001)
  const cases = [
    [],
    [Number.NaN],
    [7],
    [3, 1, 2, Number.NaN],
    [5, 5, 5, 1e9, 5],
    mixed,
    mixed.map((i) => i % 7),
  ]
  expect(cases.map((values) => mediana(Float32Array.from(values)))).toEqual([0, 0, 7, 2, 5, 500, 3])
})
