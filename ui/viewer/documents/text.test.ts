import { expect, test } from 'vitest'
import { t } from '../../shell'
import { findMatches, jsonErrorPt, parseJson } from './text'
import { toggleRow, treeRows } from './tree'

test('matches are found whatever the case, never one over another, and up to a limit', () => {
  const starts = (line: string, query: string) =>
    findMatches([line], query).matches.map(({ start, end }) => line.slice(start, end) + start)
  expect(starts('abab ab', 'AB')).toEqual(['ab0', 'ab2', 'ab5'])
  expect(starts('aaaa', 'aa')).toEqual(['aa0', 'aa2'])
  // A letter that is two in lower case moves nothing.
  expect(starts('İİ ANA', 'ana')).toEqual(['ANA3'])
  const lines = Array(1999).fill('x')
  expect(findMatches(lines, 'x')).toMatchObject({ matches: { length: 1999 }, truncated: false })
  expect(findMatches([...lines, 'xx'], 'x')).toMatchObject({ matches: { length: 2000 }, truncated: true })
  expect(findMatches(lines, '').matches).toEqual([])
})

test('a JSON that does not parse says where, as far as the parser does', () => {
  const cases = [
    ['Bad control character in JSON at position 11 (line 3 column 1)', 'há um erro na linha 3, coluna 1'],
    ['Unexpected token } in JSON at position 11', 'há um erro no caractere 11'],
    ['Unexpected end of JSON input', 'o texto termina antes da hora ou não segue a sintaxe'],
  ] as const
  for (const [message, reason] of cases) expect(jsonErrorPt(new SyntaxError(message), t)).toBe(reason)
  expect(parseJson('{"a": 1,}')).toHaveProperty('problem')
})

test('a tree shows two hundred children a node, and forgets what was open in a closed one', () => {
  const value = { list: Array.from({ length: 250 }, (_, i) => i), deep: { deeper: { deepest: null } } }
  const rows = treeRows('f.json', value, 1)
  const labels = (tree: typeof rows) => tree.map(({ label, depth }) => '.'.repeat(depth) + label)
  expect(labels(rows)).toEqual(['f.json', '.list', '.deep'])

  const list = toggleRow(rows, 1, 1)
  expect(list).toHaveLength(3 + 201)
  expect(list[202]).toMatchObject({ hidden: 50, depth: 2 })
  expect(toggleRow(list, 1, 1)).toEqual(rows)

  const inner = toggleRow(toggleRow(rows, 2, 1), 3, 1)
  expect(labels(inner)).toEqual(['f.json', '.list', '.deep', '..deeper', '...deepest'])
  const closed = toggleRow(inner, 2, 1)
  expect(labels(closed)).toEqual(labels(rows))
  expect(labels(toggleRow(closed, 2, 1))).toEqual(['f.json', '.list', '.deep', '..deeper'])
})
