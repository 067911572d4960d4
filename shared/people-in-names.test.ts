import { expect, test } from 'vitest'
import cases from '../r-library/tests/codes-in-names.tsv?raw'
import { areOthers, namedIn } from './people-in-names'

test('files name others, or one person, or nobody, as the R library has it', () => {
  const rows = cases.trim().split('\n').slice(1)
  const wrong = rows.filter((row) => {
    const [one = '', other = '', names] = row.split('\t')
    return areOthers(namedIn(one), namedIn(other)) !== (names === 'another')
  })
  expect(wrong).toEqual([])
})
