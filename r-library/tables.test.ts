import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { readTable } from '../main/workspace'

const folder = resolve('r-library/tests/tables')
const cases = JSON.parse(readFileSync(`${folder}/cases.json`, 'utf8'))

/** tests/tables.R reads the same files: a column that a person chooses in a list must be there for the card. */
test.each<{ file: string; columns: string[]; rows: unknown[][] }>(cases)(
  'the table view reads $file as the cards do',
  async ({ file, columns, rows }) => {
    expect(await readTable(`${folder}/${file}`)).toMatchObject({ ok: true, data: { columns, rows } })
  },
)
