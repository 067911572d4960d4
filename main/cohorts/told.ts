import type { CohortCell, CohortParticipant, CohortSession } from '../../shared/cohorts'
import { placesInTime } from './moments'
import type { ParticipantTable } from './participant-tables'
import { isTrait } from './traits'
import { EVERY, type Visits } from './which-visit'

type Cells = Record<string, CohortCell>

/** What a table says of a participant, and of each of their sessions. */
export interface Told {
  atributos: Cells
  sessoes: Cells[]
}

/**
 * Of the participant at this place. Each session has its own rows' values, and without a row only those that are the same in all of the
 * person's rows. The whole person has the first visit's, and so has the first session where the table names none.
 */
export function toldOf(table: ParticipantTable | null, place: number, { sessoes }: CohortParticipant): Told {
  const rows = table?.linhas.get(place)
  if (!table || !rows) return { atributos: {}, sessoes: sessoes.map(() => ({})) }
  const { visits } = table
  const first = visits && isLate(visits, rows[0]!, sessoes) ? [] : rowsOfVisit(table, rows, rows[0]!)
  const earliest = rows.length > 1 ? firstSession(sessoes) : null
  return {
    atributos: cellsIn(table, rows, first),
    sessoes: sessoes.map((session) => {
      if (visits) return cellsIn(table, rows, rowsOfSession(visits, rows, session.id))
      return cellsIn(table, rows, !earliest || session === earliest ? first : [])
    }),
  }
}

/** A visit has several rows where forms were filled in several times. Without a column of visits all are of one. */
export function rowsOfVisit({ visitas }: ParticipantTable, rows: number[], row: number): number[] {
  return visitas ? rows.filter((other) => visitas[other] === visitas[row]) : rows
}

/** In time, where their names tell it: "ses-post" stands before "ses-pre". */
function firstSession(sessoes: CohortSession[]): CohortSession | undefined {
  const places = placesInTime(sessoes.map(({ id }) => id ?? ''))
  return sessoes[places ? places.indexOf(0) : 0]
}

function rowsOfSession({ sessions, session }: Visits, rows: number[], id: string | null): number[] {
  return rows.filter((row) => session[row] === EVERY || sessions[session[row]!] === id)
}

/** Whether the person was scanned before the visit that this row, the first, speaks of. */
function isLate({ sessions, session }: Visits, row: number, sessoes: CohortParticipant['sessoes']): boolean {
  return sessoes.some(({ id }) => sessions.indexOf(id!) < session[row]!)
}

/**
 * The first value in each column that a visit's rows hold. Where they don't say what hardly changes in people, such as their sex, the
 * person's other rows do.
 */
function cellsIn({ table, colunas }: ParticipantTable, rows: number[], visit: number[]): Cells {
  const cells = [...colunas].map(([coluna, i]): [string, CohortCell] => {
    const own = visit.map((row) => table.rows[row]![i]!).find((cell) => cell !== null) ?? null
    if (own !== null || (visit.length > 0 && !isTrait(coluna))) return [coluna, own]
    const all = new Set<CohortCell>(rows.map((row) => table.rows[row]![i]!))
    if (isTrait(coluna)) all.delete(null)
    const isSame = all.size === 1 && (rows.length > 1 || isTrait(coluna))
    return [coluna, isSame ? [...all][0]! : null]
  })
  return Object.fromEntries(cells)
}
