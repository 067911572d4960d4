import { afterEach, expect, test } from 'vitest'
import { definirIdiomaDaTela } from '../../shell/language'
import { length, parseTyped, sample } from './numbers'

afterEach(() => definirIdiomaDaTela('pt'))

test.each([
  [() => sample(11_103), '11.103'],
  [() => sample(-123_456), '-123.456'],
  [() => sample(1234.56), '1.235'],
  // Single precision has lost its last digits.
  [() => sample(614_454_277), '6,14e+8'],
  [() => sample(-0), '0'],
  [() => sample(null), '—'],
  [() => length(12.345, 2), '12,35'],
  [() => length(-0.0025, 2), '-0,0025'],
])('%s gives %s', (text, expected) => {
  expect(text()).toBe(expected)
})

test('what parts the thousands on the screen does so where it is typed', () => {
  const cases: [typed: string, pt: number, en: number, es: number][] = [
    ['11,150', 11.15, 11_150, 11.15],
    ['11.150', 11_150, 11.15, 11_150],
    ['-1,234,567.5', Number.NaN, -1_234_567.5, Number.NaN],
    ['-1.234.567,5', -1_234_567.5, Number.NaN, -1_234_567.5],
    [' 11,15 ', 11.15, 11.15, 11.15],
    ['0,125', 0.125, 0.125, 0.125],
    ['0.125', 0.125, 0.125, 0.125],
    // Spanish writes four digits without a point.
    ['2.326', 2326, 2.326, 2.326],
    ['6,14e+8', 6.14e8, 6.14e8, 6.14e8],
    ['dez', Number.NaN, Number.NaN, Number.NaN],
  ]
  for (const [typed, ...expected] of cases) {
    const read = (['pt', 'en', 'es'] as const).map((language) => {
      definirIdiomaDaTela(language)
      return parseTyped(typed)
    })
    expect(read, typed).toEqual(expected)
  }
})
