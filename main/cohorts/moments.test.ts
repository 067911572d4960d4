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

test('several people may be seen on one day, and in several arms of a trial', () => {
  expect(placesInTime(['15/03/2020 08:30', '02/01/2020 09:00', '15/03/2020 07:30'])).toEqual([1, 0, 1])
  expect(placesInTime(['month_6_arm_1', 'baseline_arm_1', 'month_6_arm_2'])).toEqual([1, 0, 1])
})
