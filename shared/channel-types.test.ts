import { expect, test } from 'vitest'
import cases from '../r-library/tests/channel-types.tsv?raw'
import { inferChannelType } from './channel-types'

// The analysis cards are held to the same table.
test.each(
  cases
    .trimEnd()
    .split('\n')
    .slice(1)
    .map((line) => line.split('\t')),
)('channels of the type %s: %s', (type, names) => {
  const labels = names!.split('|')
  expect(inferChannelType(labels)).toEqual(labels.map(() => type))
})
