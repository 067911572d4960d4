import { expect, test, vi } from 'vitest'
import { isMissing } from './missing'

vi.mock('../r-library/lib/data/missing-words.txt?raw', () => ({ default: 'n/a\r\nnão veio' }))

test('a laboratory may add longer words, whatever its editor makes of the ends of lines', () => {
  expect(['N/A', 'Não veio', '', 'veio'].map(isMissing)).toEqual([true, true, true, false])
})
