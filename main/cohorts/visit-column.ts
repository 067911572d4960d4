import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { isHeadingOf, isMoment, labelsOf } from './moments'
import { keyOf } from './traits'
import type { Owners } from './whose-row'

export type Labels = (string | null)[]

/** A column that tells visits. */
export interface VisitColumn {
  column: number
  /** For each row what it says. */
  labels: Labels
  /** These without repetition. */
  visits: string[]
  /** It is session_id. */
  isSurest: boolean
  /** It is at least what the people's identifiers say themselves. */
  isSure: boolean
  /** It is at least called as visits or times are, or its cells say when something was. */
  isCalled: boolean
  /** These may have been planned for everybody: they are few. */
  isPlan: boolean
}

export const isKnown = <T>(one: T | null): one is T => one !== null

/**
 * Those that tell each person's rows apart and are called as visits or times are, or say when something was. Below the name of visits these
 * may have several rows each, and below a name that says nothing each of a few is a visit if everybody may have had it. Cards find them by
 * the same rule: see visit-column.R.
 */
export async function visitColumns({ columns, rows }: TableData, owners: Owners): Promise<VisitColumn[]> {
  const all = [...rowsByPerson(owners.person).values()]
  const several = all.filter((own) => own.length > 1)
  const most = Math.max(...all.map((own) => own.length))
  const found: VisitColumn[] = []
  for (const [column, name] of columns.entries()) {
    const key = keyOf(name)
    const isIdentifier = column === owners.column
    const isSurest = !isIdentifier && key === 'session_id'
    const isSure = isSurest || (isIdentifier && owners.visit !== null)
    if (!isSure && (isIdentifier || several.length === 0)) continue
    const cells = isIdentifier ? owners.visit! : rows.map((row) => row[column] ?? null)
    const kinds = [...new Set(cells)]
    const isFew = kinds.length > 1 && kinds.length <= most && !kinds.includes(null)
    const isHeading = isHeadingOf('visits', key) || isHeadingOf('times', key)
    const isCalled = isSure || isHeading || saysWhen(kinds.filter(isKnown), isFew)
    if (!isCalled && !isFew) continue
    const labels = labelsOf(cells)
    const visits = [...new Set(labels)].filter(isKnown)
    const visitsOf = (own: number[]) => new Set(own.flatMap((row) => labels[row] ?? [])).size
    const apart = several.filter((own) => visitsOf(own) > 1).length
    const alike = several.filter((own) => visitsOf(own) < own.length).length
    // Somebody may have been entered twice.
    const isTwice = alike <= Math.max(1, several.length / 10)
    const areApart = apart > several.length / 2 && (isHeadingOf('visits', key) || isTwice)
    const isPlan = visits.length <= 2 * most
    if (visits.length > 0 && (isSure || areApart))
      found.push({ column, labels, visits, isSurest, isSure, isCalled, isPlan })
    await pause.ifDue()
  }
  return found
}

/** Whether these cells tell of moments; of a few, one does. */
function saysWhen(cells: CohortCell[], areFew: boolean): boolean {
  if (!cells.every((cell) => typeof cell === 'string')) return false
  return areFew ? cells.some((cell) => isMoment([cell])) : isMoment(cells)
}

/** The rows of each person, by their place. */
export function rowsByPerson(person: Int32Array): Map<number, number[]> {
  const rows = new Map<number, number[]>()
  person.forEach((one, row) => {
    const known = rows.get(one)
    if (known) known.push(row)
    else rows.set(one, [row])
  })
  return rows
}
