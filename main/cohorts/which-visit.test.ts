import { expect, test } from 'vitest'
import cases from '../../r-library/tests/which-visit.tsv?raw'
import { tabelaPorParticipante } from './participant-tables'
import { toldOf } from './told'

/** Cards find the visits of files by the same cases. */
const [, ...lines] = cases.trimEnd().split('\n')
test.each(lines.map((line) => line.split('\t') as [string, string, string, string, string, string?]))(
  'sessions get the rows of their visits: %s',
  async (_, column, visits, sessions, expected, doubt = '') => {
    const people = ['P11', 'P12', 'P13', 'P14', 'P15', 'P16']
    const participantes = people.map((person) => ({
      id: `sub-${person}`,
      atributos: {},
      sessoes: sessions.split(' ').map((session) => ({ id: `ses-${session}`, arquivos: {} })),
    }))
    const cells = visits.split('|').map((visit) => (/^(0|[1-9]\d*)$/.test(visit) ? Number(visit) : visit))
    const rows = people.flatMap((person) => cells.map((visit) => [person, visit]))
    const content = { columns: ['participante', column], rows, totalRows: rows.length }
    const use = { arquivo: 'tabela.csv', participantes, isOwnColumn: () => false }
    const table = await tabelaPorParticipante(content, use)
    for (const [place, participante] of participantes.entries()) {
      const told = toldOf(table, place, participante).sessoes
      expect(told.map((session) => session[column] ?? '-').join('|')).toBe(expected)
    }
    expect(table?.visits?.doubt ? 'yes' : '').toBe(doubt)
  },
)
