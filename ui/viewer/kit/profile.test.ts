/*
 * Checks the rounding of scale bar lengths, and the level crossings, bounds and table text of a
 * profile. The cases are literal inputs with their expected results, so no volume has to be
 * loaded.
 */
import { expect, test } from 'vitest'
import { passoRedondo } from './figure'
import { cruzamento, dentro, perfilParaCsv } from './profile'

test('a scale bar has a round length that still fits', () => {
  const cases = [
    ...[[7.3, 5] as const, [23, 20], [150, 100], [4.99, 2], [1000, 1000], [0.34, 0.2], [0.3, 0.2], [5, 5]],
    ...[[9.99, 5] as const, [2, 2], [0, 10], [-1, 10], [Number.NaN, 10]],
  ]
  for (const [mm, round] of cases) expect([mm, passoRedondo(mm!)]).toEqual([mm, round])
})

test('a profile crosses a level between its samples, and is written as a table', () => {
  const from = { mm: 10, valor: 0, x: 0, y: 0, z: 0 }
  expect(cruzamento(from, { ...from, mm: 12, valor: 100 }, 50)).toBe(11)
  // Both samples have the value 0, so the rise is 0 and the start is the answer, not a division by
  // zero.
  expect(cruzamento(from, { ...from, mm: 12 }, 50)).toBe(10)
  expect([-0.01, 0, 9, 9.01].map((at) => dentro(at, 10))).toEqual([false, true, true, false])

  const samples = [
    { mm: 2.5, valor: 0.1, x: 10, y: 20.25, z: 3 },
    { mm: 0.03125, valor: Number.NaN, x: -0.0001, y: 0, z: 0 },
  ]
  expect(perfilParaCsv(samples)).toBe(
    'mm,valor,x,y,z\n2.5000,0.1,10.000,20.250,3.000\n0.0313,,-0.000,0.000,0.000\n',
  )
  // The step is 0.0005 / 2 = 0.00025, whose logarithm rounds down to -4, so 2 + 4 = 6 decimals are
  // written.
  const fine = [0, 0.00025, 0.0005].map((mm) => ({ ...from, mm }))
  expect(perfilParaCsv(fine).match(/^[\d.]+/gm)).toEqual(['0.000000', '0.000250', '0.000500'])
})
