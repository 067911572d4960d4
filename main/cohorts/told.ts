import type { CohortCell, CohortParticipant, CohortSession } from '../../shared/cohorts'
import { placesInTime } from './moments'
import type { ParticipantTable } from './participant-tables'
import { isTrait } from './traits'
import { EVERY } from './which-visit'

type Cells = Record<string, CohortCell>

/** What a table says of a participant, and of each of their sessions. */
export interface Told {
  atributos: Cells
  sessoes: Cells[]
}

/**
 * Of the participant at this place. Each session has its own row's values, and without a row only those that are the same in all of the
 * person's rows. The whole person has the first visit's, and so has the first session where the table names none.
 */
export function toldOf(table: ParticipantTable | null, place: number, { sessoes }: CohortParticipant): Told {
  const rows = table?.linhas.get(place)
  if (!table || !rows) return { atributos: {}, sessoes: sessoes.map(() => ({})) }
  const rowOf = table.visits ? rowsBySession(table.visits, rows) : null
  const first = rowOf && isLate(table.visits!, rows[0]!, sessoes) ? null : rows[0]!
  const earliest = rows.length > 1 ? firstSession(sessoes) : null
  return {
    atributos: cellsIn(table, rows, first),
    sessoes: sessoes.map((session) => {
      if (rowOf) return cellsIn(table, rows, rowOf(session.id))
      return cellsIn(table, rows, !earliest || session === earliest ? rows[0]! : null)
    }),
  }
}

/** In time, where their names tell it: "ses-post" stands before "ses-pre". */
function firstSession(sessoes: CohortSession[]): CohortSession | undefined {
  const places = placesInTime(sessoes.map(({ id }) => id ?? ''))
  return sessoes[places ? places.indexOf(0) : 0]
}

function rowsBySession({ sessions, session }: NonNullable<ParticipantTable['visits']>, rows: number[]) {
  return (id: string | null) =>
    rows.find((row) => session[row] === EVERY || sessions[session[row]!] === id) ?? null
}

/** Whether the person was scanned before the visit that this row, the first, speaks of. */
function isLate(
  { sessions, session }: NonNullable<ParticipantTable['visits']>,
  row: number,
  sessoes: CohortParticipant['sessoes'],
): boolean {
  return sessoes.some(({ id }) => sessions.indexOf(id!) < session[row]!)
}

/** The cells of one of a person's rows. Where it doesn't say what hardly changes in people, such as their sex, their other rows do. */
function cellsIn({ table, colunas }: ParticipantTable, rows: number[], row: number | null): Cells {
  const cells = [...colunas].map(([coluna, i]): [string, CohortCell] => {
    const own = row === null ? null : table.rows[row]![i]!
    if (own !== null || (row !== null && !isTrait(coluna))) return [coluna, own]
    const all = new Set<CohortCell>(rows.map((row) => table.rows[row]![i]!))
    if (isTrait(coluna)) all.delete(null)
    const isSame = all.size === 1 && (rows.length > 1 || isTrait(coluna))
    return [coluna, isSame ? [...all][0]! : null]
  })
  return Object.fromEntries(cells)
}
