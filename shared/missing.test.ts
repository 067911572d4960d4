import { expect, test, vi } from 'vitest'
import { isMissing } from './missing'

vi.mock('../r-library/lib/data/missing-words.txt?raw', () => ({ default: 'n/a\nnão veio\n' }))

test('a laboratory may add longer words', () => {
  expect(['N/A', 'Não veio', '', 'veio'].map(isMissing)).toEqual([true, true, true, false])
})
