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

test('a comma parts the thousands only where the screen writes them so', () => {
  const cases: [typed: string, pt: number, en: number][] = [
    ['11,150', 11.15, 11_150],
    ['-1,234,567.5', Number.NaN, -1_234_567.5],
    [' 11,15 ', 11.15, 11.15],
    ['0,125', 0.125, 0.125],
    ['2.326', 2.326, 2.326],
    ['dez', Number.NaN, Number.NaN],
  ]
  for (const [typed, ...expected] of cases) {
    const read = (['pt', 'en'] as const).map((language) => {
      definirIdiomaDaTela(language)
      return parseTyped(typed)
    })
    expect(read, typed).toEqual(expected)
  }
})
