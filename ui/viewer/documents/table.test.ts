import { expect, test } from 'vitest'
import type { TableData } from '../../../shared/workspace'
import { cellNumber, longestTexts, t } from '../../shell'
import { formatCell, numericColumns, orderRows, rowTexts, summarize } from './table'

const TABLE: TableData = {
  columns: ['nome', 'idade', 'altura', 'nota'],
  rows: [
    ['Élio', 31, 1.5, '10'],
    ['ana', null, 2.25, 'item10'],
    ['Ábaco', 7, null, 'item2'],
    ['José', 31, 0.000001, 'Item1'],
    [null, 12, 3, null],
    ['Zoé', 100, 10, '2'],
  ],
  totalRows: 6,
}
const { columns, rows } = TABLE

test('sorting agrees with pandas, and missing cells stand last both ways', () => {
  const cases: [column: string, ascending: number[], descending: number[]][] = [
    ['nome', [2, 1, 0, 3, 5, 4], [5, 3, 0, 1, 2, 4]],
    ['idade', [2, 4, 0, 3, 5, 1], [5, 0, 3, 4, 2, 1]],
    ['altura', [3, 0, 1, 4, 5, 2], [5, 4, 1, 0, 3, 2]],
    // Numbers inside texts count as numbers.
    ['nota', [5, 0, 3, 2, 1, 4], [1, 2, 3, 0, 5, 4]],
  ]
  for (const [name, ascending, descending] of cases) {
    const column = columns.indexOf(name)
    expect(orderRows(rows, { column, descending: false }, 'pt-BR'), name).toEqual(ascending)
    expect(orderRows(rows, { column, descending: true }, 'pt-BR'), name).toEqual(descending)
  }
})

test.each([
  ['the day first', ['13/02/2026', '02/03/2026', null, '01/12/2025'], [3, 0, 1, 2]],
  ['the month first', ['02/13/2026', '03/02/2026', null, '12/01/2025'], [3, 0, 1, 2]],
])('dates with %s are sorted by time', (_, dates, order) => {
  const rows = dates.map((date) => [date])
  expect(orderRows(rows, { column: 0, descending: false }, 'pt-BR')).toEqual(order)
})

test('a summary agrees with pandas, over the given rows only', () => {
  expect(numericColumns(TABLE)).toEqual([false, true, true, false])
  const all = [...rows.keys()]
  expect(summarize(rows, all, 1, 'idade', true)).toEqual({
    index: 1,
    name: 'idade',
    numeric: true,
    n: 5,
    missing: 1,
    distinct: 4,
    mean: 36.2,
    sd: expect.closeTo(37.29209031416716, 12),
    median: 31,
    min: 7,
    max: 100,
  })
  const cases: [what: string, column: number, some: number[], expected: object][] = [
    ['texts', 3, all, { n: 5, missing: 1, distinct: 5, mean: null, sd: null }],
    ['an even count', 1, [0, 2], { n: 2, mean: 19, median: 19 }],
    ['a single number', 1, [4], { n: 1, mean: 12, sd: 0, median: 12 }],
    ['none', 1, [1], { n: 0, missing: 1, distinct: 0, mean: null, max: null }],
  ]
  for (const [what, column, some, expected] of cases)
    expect(summarize(rows, some, column, '', column === 1), what).toMatchObject(expected)
})

test('the filter sees numbers as they are written, and never two cells as one', () => {
  const [first, , , fourth] = rowTexts(rows)
  expect(first).toContain('1.5')
  expect(first).not.toContain('311')
  expect(fourth).toContain('0.000001')
})

test('a year is written as one', () => {
  expect([2023, 1234.5, 0].map((cell) => formatCell(cell, t))).toEqual(['2023', '1.234,5', '0'])
})

test('a column is as wide as its longest number, whatever its size', () => {
  const numbers = [0, 1, -0.1234567, 12.5, 999.9999999, -1234.5678, 0.1 + 0.2, 2e-9, 1234567, -9.87e14, 1e20]
  const pairs = numbers.flatMap((a) => numbers.map((b) => [a, b]))
  const widest = pairs.map((pair) => Math.max(...pair.map((cell) => cellNumber(cell).length)))
  const [first, second] = [0, 1].map((i) => pairs.map((pair) => pair[i]!))
  expect(longestTexts(Array(pairs.length).fill(''), [first!, second!])).toEqual(widest)
})
