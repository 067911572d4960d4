/*
 * Checks a range's median, spread and limits against values worked out by hand, with strays, a
 * negative tolerance and no samples.
 */
import { expect, test } from 'vitest'
import { FAIXA_VAZIA, faixaRobusta } from './range'

test('a range follows most of the samples, whatever the strays', () => {
  const samples = Float32Array.of(100, 2, 1, 4, 3, 999)
  // Of the first five samples the median is 3 and the median deviation 1, hence 3 ± 2.5 · 1.4826;
  // 999 lies beyond `n`.
  const range = faixaRobusta(samples, 5, 2.5)
  expect(range).toMatchObject({ centro: 3, dispersao: 1.4826, amostras: 5 })
  expect([range.inf, range.sup]).toEqual([expect.closeTo(-0.7065, 9), expect.closeTo(6.7065, 9)])
  expect(faixaRobusta(samples, 5, -1)).toMatchObject({ inf: 3, sup: 3 })
  expect(faixaRobusta(samples.subarray(1), 4, 0).centro).toBe(2.5)
  expect(faixaRobusta(samples, 0, 1)).toEqual(FAIXA_VAZIA)
})
