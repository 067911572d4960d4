/*
 * Runs `areElectrodePairs` over a shared table, a list of labels per row.
 */
import { expect, test } from 'vitest'
import cases from '../r-library/tests/electrode-pairs.tsv?raw'
import { areElectrodePairs } from './electrode-pairs'

// The analysis cards are held to the same table.
test.each(
  cases
    .trimEnd()
    .split('\n')
    .slice(1)
    .map((line) => line.split('\t')),
)('%s of these are pairs: %s', (pairs, names) => {
  const labels = names!.split('|')
  // With a word other than `all` or `none`, just the last label is no pair.
  expect(areElectrodePairs(labels)).toEqual(
    labels.map((_, i) => pairs === 'all' || (pairs !== 'none' && i < labels.length - 1)),
  )
})
