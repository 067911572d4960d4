/*
 * Tries problemsOf and cataloguesOf on small families written in place, each flaw beside a family
 * that is in order.
 */
import { expect, test } from 'vitest'
import { cataloguesOf, problemsOf } from './texts.mjs'

const fine = { file: 'a.ts', texts: { 'a.b': ['{n} um', '{n} one', '{n} uno'] } }

test.each([
  [{ 'a.c': ['{n} um', 'one', '{n} uno'] }, /"a\.c".*placeholders/],
  [{ 'a.c': ['um', ' ', 'uno'] }, /"a\.c".*missing/],
  [{ 'a.c': ['um', 'on\ne', 'uno'] }, /"a\.c".*line break/],
  [{ 'a.c.um': ['um', 'one', 'uno'] }, /"a\.c\.outros" is missing/],
  [{ 'a.b': ['um', 'one', 'uno'] }, /b\.ts: "a\.b" stands in a\.ts too/],
  [{ aC: ['um', 'one', 'uno'] }, /"aC".*differently/],
])('%o is not let through', (texts, sentence) => {
  // The first family alone gives no sentence, so the single one expected next must come from b.ts.
  expect(problemsOf([fine])).toEqual([])
  expect(problemsOf([fine, { file: 'b.ts', texts }])).toEqual([expect.stringMatching(sentence)])
})

test('each language gets its texts in the order of the keys', () => {
  // The second file holds the key that sorts first, so keeping the order of the files would fail
  // here.
  const catalogues = cataloguesOf([fine, { file: 'b.ts', texts: { 'a.a': ['um', 'one', 'uno'] } }])
  expect(catalogues.map((catalogue) => Object.entries(catalogue).flat())).toEqual([
    ['a.a', 'um', 'a.b', '{n} um'],
    ['a.a', 'one', 'a.b', '{n} one'],
    ['a.a', 'uno', 'a.b', '{n} uno'],
  ])
})
