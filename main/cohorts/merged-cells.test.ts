import { expect, test } from 'vitest'
import cases from '../../r-library/tests/merged-cells.tsv?raw'
import { withMerged } from './merged-cells'
import { traitsOf } from './traits'

/** How many rows are of the person above; cards are tried with the same cases. */
const [, ...lines] = cases.trimEnd().split('\n')
test.each(lines.map((line) => line.split('\t') as [string, string, string]))(
  'merged cells, or people without an identifier: %s',
  async (_, below, content) => {
    const [columns, ...cells] = content.split('|').map((line) => line.split(';')) as [string[], ...string[][]]
    const rows = cells.map((row) =>
      row.map((cell) => (/^\d+(\.\d+)?$/.test(cell) ? Number(cell) : cell || null)),
    )
    const table = { columns, rows, totalRows: rows.length }
    const texts = rows.map(([code]) => (code === null ? null : String(code)))
    expect((await withMerged(texts, traitsOf(table), table)).below).toBe(Number(below))
  },
)

test('a slip in twenty rows leaves merged cells resolved in long tables, too', async () => {
  const rows = Array.from({ length: 9000 }, (_, i) => [i % 3 ? null : `p${i}`, i % 30 === 1 ? -1 : i % 3])
  const table = { columns: ['registro', 'mes'], rows, totalRows: rows.length }
  const texts = rows.map(([text]) => text as string | null)
  const found = await withMerged(texts, [], table)
  expect([found.below, found.texts[1]]).toEqual([6000, 'p0'])
})
