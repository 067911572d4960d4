import { expect, test } from 'vitest'
import { numeroOuNulo, textoDe, trimmed } from './values'

const cases = [
  { value: ' sub-01\n', shown: 'sub-01', name: 'sub-01', number: null },
  { value: 'a\0b', shown: 'a\0b', name: '', number: null },
  { value: '12', shown: '12', name: '12', number: null },
  { value: 0, shown: '', name: '', number: 0 },
  { value: Number.NaN, shown: '', name: '', number: null },
  { value: ['x'], shown: '', name: '', number: null },
]

test.each(cases)('$value is taken for nothing else', ({ value, shown, name, number }) => {
  expect([trimmed(value), textoDe(value), numeroOuNulo(value)]).toEqual([shown, name, number])
})
