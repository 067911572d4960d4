import { expect, test } from 'vitest'
import cases from '../../r-library/tests/which-visit.tsv?raw'
import type { CohortCell } from '../../shared/cohorts'
import { tabelaPorParticipante } from './participant-tables'
import { toldOf } from './told'

/** What a column says of each person's sessions, "-" for nothing, and whether a line tells how visits were paired. */
async function told(
  column: string,
  columns: string[],
  rows: CohortCell[][],
  sessions: Record<string, string>,
) {
  const participantes = Object.entries(sessions).map(([person, own]) => ({
    id: `sub-${person}`,
    atributos: {},
    sessoes: own.split(' ').map((session) => ({ id: `ses-${session}`, arquivos: {} })),
  }))
  const use = { arquivo: 'tabela.csv', participantes, isOwnColumn: () => false }
  const table = await tabelaPorParticipante({ columns, rows, totalRows: rows.length }, use)
  const cells = participantes.map((participante, place) =>
    toldOf(table, place, participante)
      .sessoes.map((session) => session[column] ?? '-')
      .join('|'),
  )
  return { cells, doubt: table?.visits?.doubt ? 'yes' : '' }
}

/** Cards find the visits of files by the same cases. */
const [, ...lines] = cases.trimEnd().split('\n')
test.each(lines.map((line) => line.split('\t') as [string, string, string, string, string, string?]))(
  'sessions get the rows of their visits: %s',
  async (_, column, visits, sessions, expected, doubt = '') => {
    const people = ['P11', 'P12', 'P13', 'P14', 'P15', 'P16']
    const cells = visits.split('|').map((visit) => (/^(0|[1-9]\d*)$/.test(visit) ? Number(visit) : visit))
    const rows = people.flatMap((person) => cells.map((visit) => [person, visit]))
    const scanned = Object.fromEntries(people.map((person) => [person, sessions]))
    const found = await told(column, ['participante', column], rows, scanned)
    expect(found).toEqual({ cells: people.map(() => expected), doubt })
  },
)

test('dates are the nearest sessions of the same person, also where a visit or a scan is missing or a row stands twice', async () => {
  const rows = [
    ['P11', '10/01/2022', 3],
    ['P12', '10/01/2022', 5],
    ['P12', '05/01/2021', 4],
    ['P11', '10/01/2022', 3],
    ['P11', '02/07/2021', 2],
    ['P11', '05/01/2021', 1],
    ['P13', '05/01/2021', 6],
  ]
  const sessions = { P11: '20210105 20210709 20220111', P12: '20210709 20220111', P13: '20210709' }
  const found = await told('escore', ['id', 'data', 'escore'], rows, sessions)
  expect(found).toEqual({ cells: ['1|2|3', '-|5', '-'], doubt: 'yes' })
})

test('where hardly anybody came back, the only row of the others is of all their sessions', async () => {
  const people = Array.from({ length: 10 }, (_, i) => `P${i + 11}`)
  const rows = [['P11', 'V2', 0], ...people.map((person, i) => [person, 'V1', i + 1])]
  const sessions = Object.fromEntries(people.map((person) => [person, '01 02']))
  const { cells } = await told('escore', ['id', 'visita', 'escore'], rows, sessions)
  expect(cells.slice(0, 3)).toEqual(['1|0', '2|2', '3|3'])
})

test("a visit's several rows, as forms that are filled in several times leave them, hold its values together", async () => {
  const forms = [
    ['baseline_arm_1', 'F', null, 7],
    ['baseline_arm_1', null, 5, null],
    ['month_6_arm_1', null, 10, null],
    ['month_6_arm_1', null, 20, 8],
  ]
  const rows = ['P11', 'P12'].flatMap((person) => forms.map((form) => [person, ...form]))
  const columns = ['record_id', 'redcap_event_name', 'sexo', 'dose', 'escore']
  for (const [column, expected] of [
    ['sexo', 'F|F'],
    ['dose', '5|10'],
    ['escore', '7|8'],
  ] as const) {
    const { cells } = await told(column, columns, rows, { P11: '01 02', P12: '01 02' })
    expect(cells).toEqual([expected, expected])
  }
})

test('a date that stands in one row of each person, such as that of birth, tells no visits', async () => {
  const rows = [
    ['P11', null, null],
    ['P11', 5, '03/04/1990'],
    ['P12', 6, '01/02/1985'],
    ['P12', 6, '01/02/1985'],
  ]
  const { cells } = await told('volume', ['id', 'volume', 'nascimento'], rows, { P11: '01', P12: '01' })
  expect(cells).toEqual(['5', '6'])
})
