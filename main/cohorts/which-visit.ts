import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { isMoment, placesInTime } from './moments'
import { readAsSessions } from './session-labels'
import { chanceOfApart, isTrait, keyOf } from './traits'
import { type Disagreement, disagreementOf, type Owners } from './whose-row'

/** Which session each row is of, as one column of the table tells it, or the identifiers themselves. */
export interface Visits {
  column: number
  /** The project's sessions, in their order. */
  sessions: string[]
  /** For each row the place of its session among these; -1 for a visit without one. */
  session: Int32Array
  /** For each row the place of its visit in time; null where that can't be told. */
  time: (number | null)[]
  /** Nothing but the order tells that "pré" is ses-01 and "pós" ses-02. */
  byOrder: boolean
}

interface Candidate extends Visits {
  /** So many scans have a row of their own. */
  placed: number
  /** How the column was read, from 0 for the surest way on. */
  reading: number
}

const SUREST = 'session_id'
/** From this reading on, mere numbers tell. */
const NUMBERS = 5
/** Numbers under such a heading grow with time. */
const TIMES = /(^|_)(dias?|days?|semanas?|weeks?|mes(es)?|months?|anos?|years?|idade|edad|age)(_|$)/
const CALLED = /^(sess|ses_|ses$|visit|moment|event|wave|onda|time_?point|redcap_event)/
const NEARLY_ALL = 0.9
const HALF = 0.5
const FEW = 0.1
const BY_CHANCE = 0.01

/**
 * All rows are of known people, whose sessions are known, too, and the column that tells the visits is the one whose values are these,
 * however they are written. Null when none does. `people` holds each person's sessions. Cards do it in the same way: see which-visit.R
 * and the cases of both.
 */
export async function findVisits(
  { columns, rows }: TableData,
  owners: Owners,
  people: (string | null)[][],
): Promise<Visits | Disagreement | null> {
  const sessions = inOrder([...new Set(people.flat())].filter((name) => name !== null))
  const rowsOf = rowsByPerson(owners.person)
  const back = [...rowsOf].filter(([, own]) => own.length > 1)
  const oftenBack = back.length > FEW * rowsOf.size
  // Whoever has one row can't show what tells visits apart.
  const told = new Map(oftenBack ? back : rowsOf)
  const scans = [...told.keys()].reduce((sum, person) => sum + people[person]!.length, 0)
  const rowsTold = [...told.values()].flat()
  const needed = Math.max(oftenBack ? 2 : 1, HALF * Math.min(scans, rowsTold.length))
  const found: Candidate[] = []
  for (let column = 0; column < columns.length && sessions.length > 0; column++) {
    const isIdentifier = column === owners.column
    const key = keyOf(columns[column]!)
    // Where nobody comes back, only its name tells a visit from a group.
    const mayTell = isIdentifier ? owners.visit : oftenBack || CALLED.test(key)
    if (!mayTell) continue
    const cells = isIdentifier ? owners.visit! : rows.map((row) => row[column] ?? null)
    const isTime = TIMES.test(key)
    // Of numbers with decimals only ages and the like tell visits.
    if (!isTime && cells.some((cell) => typeof cell === 'number' && !Number.isInteger(cell))) continue
    const labels = cells.map(textOf)
    // What is told once of each person, such as their sex as 1 or 2, is no visit.
    const filled = rowsTold.filter((row) => labels[row] !== null).length
    if (!isIdentifier && filled <= HALF * rowsTold.length) continue
    for (const read of readAsSessions(labels, sessions, rowsOf, isTime)) {
      const placed = placedBy(read.session, told, people, sessions)
      if (placed >= needed) found.push({ column, sessions, time: timesOf(labels), placed, ...read })
      await pause.ifDue()
    }
  }
  return choose(columns, found)
}

/**
 * The place of each row's visit in time, where no session is named: by the first column of moments that tells the rows of each person
 * apart. Null when none does.
 */
export async function findTimes(
  { columns, rows }: TableData,
  { person }: Owners,
): Promise<{ column: number; time: Visits['time'] } | null> {
  const keys = [...person]
  for (const column of columns.keys()) {
    const labels = rows.map((row) => textOf(row[column] ?? null))
    const told = labels.filter((label) => label !== null)
    const isTime = isMoment(told) || CALLED.test(keyOf(columns[column]!))
    const tells = isTime ? areApart(labels, keys) : chanceOfApart(labels, keys) < BY_CHANCE
    if (told.length > 0 && tells) {
      const time = timesOf(labels)
      if (time.some((place) => place !== null)) return { column, time }
    }
    await pause.ifDue()
  }
  return null
}

/** Whether no two rows of a person have the same label. */
function areApart(labels: (string | null)[], people: number[]): boolean {
  const told = labels.flatMap((label, row) => (label === null ? [] : [`${people[row]} ${label}`]))
  return new Set(told).size === told.length
}

function textOf(cell: CohortCell): string | null {
  return cell === null ? null : String(cell)
}

function inOrder(sessions: string[]): string[] {
  const places = placesInTime(sessions)
  return places ? places.map((_, place) => sessions[places.indexOf(place)]!) : sessions
}

/**
 * The surest reading of the column that gives most scans a row. Others that do as well have to agree. Treatments 1 and 2, which people
 * get in turn, give way to any visits.
 */
function choose(columns: string[], found: Candidate[]): Visits | Disagreement | null {
  const uncoded = found.filter(({ column, reading }) => reading < NUMBERS || !isTrait(columns[column]!))
  const some = uncoded.length > 0 ? uncoded : found
  const written = some.filter(({ byOrder }) => !byOrder)
  const told = written.length > 0 ? written : some
  const most = Math.max(...told.map(({ placed }) => placed))
  const fitting = told.filter(({ placed }) => placed >= NEARLY_ALL * most)
  const surest = fitting.find(({ column }) => keyOf(columns[column]!) === SUREST)
  const reading = Math.min(...fitting.map(({ reading }) => reading))
  const rivals = fitting.filter((one) => one.reading === reading)
  return surest ?? disagreementOf(rivals, ({ session }) => session) ?? rivals[0] ?? null
}

function timesOf(labels: (string | null)[]): (number | null)[] {
  const distinct = [...new Set(labels)].filter((label) => label !== null)
  const places = placesInTime(distinct)
  const of = new Map(distinct.map((label, i) => [label, places?.[i] ?? null]))
  return labels.map((label) => of.get(label ?? '') ?? null)
}

/** How many scans have exactly one row; 0 where many have several, as by a column that doesn't tell a person's visits apart. */
function placedBy(
  session: Int32Array,
  rowsOf: Map<number, number[]>,
  people: (string | null)[][],
  sessions: string[],
): number {
  const places = new Map(sessions.map((name, i) => [name, i]))
  let placed = 0
  let several = 0
  for (const [person, rows] of rowsOf) {
    for (const name of people[person]!) {
      const place = name === null ? undefined : places.get(name)
      const count = rows.filter((row) => session[row] === place).length
      if (count === 1) placed++
      else if (count > 1) several++
    }
  }
  return several > (1 - NEARLY_ALL) * placed ? 0 : placed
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
