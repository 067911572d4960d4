import { expect, test } from 'vitest'
import cases from '../r-library/tests/codes-in-names.tsv?raw'
import { areOne, areOthers, namedIn } from './people-in-names'

test('files name others, or one person, or nobody, as the R library has it', () => {
  const rows = cases.trim().split('\n').slice(1)
  const wrong = rows.filter((row) => {
    const [one = '', other = '', names] = row.split('\t')
    const people = [namedIn(one), namedIn(other)] as const
    return names !== (areOne(...people) ? 'same' : areOthers(...people) ? 'another' : 'unknown')
  })
  expect(wrong).toEqual([])
})
