import { expect, test } from 'vitest'
import cases from '../../r-library/tests/numbered-anew.tsv?raw'
import { numberedAnew } from './numbered-anew'
import { traitsOf } from './traits'

/** Cards are tried with the same cases. */
const [, ...lines] = cases.trimEnd().split('\n')
test.each(lines.map((line) => line.split('\t') as [string, string, string]))(
  'the column that names people together with their numbers: %s',
  async (_, place, content) => {
    const [columns, ...cells] = content.split('|').map((line) => line.split(';')) as [string[], ...string[][]]
    const rows = cells.map((row) => row.map((cell) => (/^\d+$/.test(cell) ? Number(cell) : cell)))
    const table = { columns, rows, totalRows: rows.length }
    const [found] = await numberedAnew(
      rows.map(([id]) => String(id)),
      traitsOf(table),
      table,
    )
    expect(found ? columns[found.column] : '-').toBe(place)
  },
)
