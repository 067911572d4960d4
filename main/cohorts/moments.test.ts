import { expect, test } from 'vitest'
import cases from '../../r-library/tests/moments.tsv?raw'
import { dates, placesInTime } from './moments'

/** Cards put them in order by the same cases. */
const [, ...lines] = cases.trimEnd().split('\n')
test.each(lines.map((line) => line.split('\t') as [string, string]))('by %s: %s', (by, moments) => {
  const labels = moments.split('|')
  expect(placesInTime(labels.toReversed())).toEqual(by === 'tabela' ? null : [...labels.keys()].reverse())
})

test('a long report that begins with a number is soon known to be no date', () => {
  expect(dates([`3 lesões ${'de substância branca '.repeat(60)}`])).toEqual([null])
})
