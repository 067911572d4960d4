import { expect, test } from 'vitest'
import cases from '../../r-library/tests/whose-row.tsv?raw'
import type { TableData } from '../../shared/workspace'
import { tabelaPorParticipante } from './participant-tables'
import { toldOf } from './told'
import { findOwners } from './whose-row'

/** Cards find the rows of files by the same cases. */
const [, ...lines] = cases.trimEnd().split('\n')
test.each(lines.map((line) => line.split('\t') as [string, string, string, string]))(
  'scans get their own rows: %s',
  async (_, scans, content, expected) => {
    const people = scans.split(' ').map((scan) => scan.split('/') as [string, string?])
    const participantes = [...new Set(people.map(([person]) => person))].map((person) => ({
      id: `sub-${person}`,
      atributos: {},
      sessoes: people.flatMap(([of, session]) =>
        of === person ? [{ id: session ? `ses-${session}` : null, arquivos: {} }] : [],
      ),
    }))
    const use = { arquivo: 'tabela.csv', participantes, isOwnColumn: () => false }
    if (!/^[-\d]/.test(expected) && expected !== 'none') {
      const said = await tabelaPorParticipante(tableOf(content), use).catch((error) => error.message)
      for (const name of expected.split(' ')) expect(said).toContain(`"${name}"`)
      return
    }
    const table = await tabelaPorParticipante(tableOf(content), use)
    const found = participantes.flatMap((participante, place) =>
      toldOf(table, place, participante).sessoes.map(({ linha }) =>
        typeof linha === 'number' ? Math.floor(linha) : '-',
      ),
    )
    expect(table ? found.join(' ') : 'none').toBe(expected)
  },
)

test.each([
  ['but not one that tells who is a case', 'id;caso|1;sim|2;não|3;sim|4;não|5;não|6;sim', null],
  ['beside the numbers of a list', 'ordem;prontuario|1;5100|2;3488|4;6755|6;4403', 1],
  [
    'but not beside their own codes',
    'pasta;prontuario|06;5100|02;3488|04;6755|01;4403|03;4421|05;7781',
    null,
  ],
])('codes of nobody here are doubted, %s', async (_, content, doubted) => {
  const ids = ['01', '02', '03', '04', '05', '06']
  expect(await findOwners(tableOf(content), ids)).toMatchObject({ column: 0, doubted })
})

test('numbers that begin anew in each group stop the cohort where its people are not called so', async () => {
  const table = tableOf('id;diagnosis|1;Control|2;Control|3;Control|1;Depression|2;Depression|3;Depression')
  const ids = ['HC', 'MDD'].flatMap((group) => [1, 2, 3].map((number) => `sub-${group}0${number}`))
  const participantes = ids.map((id) => ({ id, atributos: {}, sessoes: [{ id: null, arquivos: {} }] }))
  const use = { arquivo: 'tabela.csv', participantes, isOwnColumn: () => false }
  await expect(tabelaPorParticipante(table, use)).rejects.toThrow(
    /"id" dá o mesmo número .*"diagnosis" \(linha 1: "1" e "Control"; linha 4: "1" e "Depression"/,
  )
})

/** As it is read from a file, with the number of each row and a half, which is nobody. */
function tableOf(content: string): TableData {
  const [columns, ...rows] = content.split('|').map((line) => line.split(';')) as [string[], ...string[][]]
  const typed = rows.map((cells, i) => [
    ...cells.map((cell) => (/^(0|[1-9]\d*)(\.\d+)?$/.test(cell) ? Number(cell) : cell || null)),
    i + 1.5,
  ])
  return { columns: [...columns, 'linha'], rows: typed, totalRows: rows.length }
}
