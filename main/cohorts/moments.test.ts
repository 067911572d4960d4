import { expect, test } from 'vitest'
import { dates } from './moments'

test('a long report that begins with a number is soon known to be no date', () => {
  expect(dates([`3 lesões ${'de substância branca '.repeat(60)}`])).toEqual([null])
})
