import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { spellingOf } from './identifiers'
import { dates, numbers, placesInTime, READINGS } from './moments'
import { keyOf } from './traits'
import type { Disagreement, Owners } from './whose-row'

/** Which session each row is of, as one column of the table tells it, or the identifiers themselves. */
export interface Visits {
  column: number
  /** The project's sessions, in their order. */
  sessions: string[]
  /** For each row the place of its session among these; -1 for a visit without one, and for rows of nobody known. */
  session: Int32Array
  /** For each row the place of its visit in time; null where that can't be told. */
  time: (number | null)[]
  /** Nothing but the order tells that "pré" is ses-01 and "pós" ses-02. */
  byOrder: boolean
}

interface Candidate extends Visits {
  /** So many scans have a row of their own. */
  placed: number
}

const SUREST = 'session_id'
const CALLED = /^(sess|ses_|ses$|visit|moment|event|wave|onda|time_?point|redcap_event)/
const NEARLY_ALL = 0.9
const HALF = 0.5

/**
 * The sessions are known, and the column that tells the visits is the one whose values are these, however they are written. Null
 * when none does. `people` holds each person's sessions. Cards do it in the same way: see which-visit.R and the cases of both.
 */
export async function findVisits(
  { columns, rows }: TableData,
  owners: Owners,
  people: (string | null)[][],
): Promise<Visits | Disagreement | null> {
  const sessions = inOrder([...new Set(people.flat())].filter((name) => name !== null))
  const known = rows.flatMap((_, row) => (owners.person[row]! >= 0 ? [row] : []))
  const seen = new Set(known.map((row) => owners.person[row]!))
  const scans = [...seen].reduce((sum, person) => sum + people[person]!.length, 0)
  const found: Candidate[] = []
  for (let column = 0; column < columns.length && sessions.length > 0; column++) {
    const isIdentifier = column === owners.column
    // Where nobody comes back, only its name tells a visit from a group.
    const mayTell = isIdentifier
      ? owners.visit
      : seen.size < known.length || CALLED.test(keyOf(columns[column]!))
    if (!mayTell) continue
    const labels = rows.map((row, i) => {
      const label = owners.person[i]! < 0 ? null : isIdentifier ? owners.visit![i] : row[column]
      return label === null || label === undefined ? null : String(label)
    })
    if (isCount(labels, seen.size)) continue
    const time = timesOf(labels)
    for (const { session, byOrder } of readAsSessions(labels, sessions, owners.person)) {
      const placed = placedBy(session, owners.person, people, sessions)
      if (placed >= HALF * Math.min(scans, known.length))
        found.push({ column, sessions, session, time, byOrder, placed })
      await pause.ifDue()
    }
  }
  return choose(columns, found)
}

/** Visits repeat from one person to the next, unless they are dates. */
function isCount(labels: (string | null)[], people: number): boolean {
  const told = labels.filter((label) => label !== null)
  return people > 1 && new Set(told).size === told.length && dates(told).includes(null)
}

/** The row of a person's first visit; null when no row speaks of it. */
export function firstVisit(
  { sessions, session, time }: Visits,
  rows: number[],
  ids: (string | null)[],
): number | null {
  const first = rows.reduce((best, row) => ((time[row] ?? 0) < (time[best] ?? 0) ? row : best))
  const earliest = Math.min(...ids.map((id) => sessions.indexOf(id!)))
  return session[first]! > earliest ? null : first
}

function inOrder(sessions: string[]): string[] {
  const places = placesInTime(sessions)
  return places ? places.map((_, place) => sessions[places.indexOf(place)]!) : sessions
}

/** The surest way of reading the column that gives most scans a row. Others that do as well have to agree. */
function choose(columns: string[], found: Candidate[]): Visits | Disagreement | null {
  const written = found.filter(({ byOrder }) => !byOrder)
  const told = written.length > 0 ? written : found
  const most = Math.max(...told.map(({ placed }) => placed))
  const rivals = told.filter(({ placed }) => placed >= NEARLY_ALL * most)
  const surest = rivals.find(({ column }) => keyOf(columns[column]!) === SUREST)
  const [first, ...others] = rivals
  if (surest || !first) return surest ?? null
  for (const other of others) {
    if (other.column === first.column) continue
    const apart = [...first.session.keys()].filter((row) => {
      const [a, b] = [first.session[row]!, other.session[row]!]
      return a >= 0 && b >= 0 && a !== b
    })
    if (apart.length > 0) return { columns: [first.column, other.column], rows: apart }
  }
  return first
}

/** How the labels of a column may mean sessions: as they are written, by what they tell of time, or else by their order alone. */
function readAsSessions(labels: (string | null)[], sessions: string[], person: Int32Array) {
  const distinct = [...new Set(labels)].filter((label) => label !== null)
  const found = [words, ...READINGS].flatMap((reading) => {
    const of: unknown[] = reading(sessions)
    const means: unknown[] = reading(distinct)
    if (of.includes(null) || new Set(of).size < of.length) return []
    // Visits that are counted from 0 aren't sessions that are counted from 1.
    if (reading === numbers && means.includes(0) && !of.includes(0)) return []
    return [new Map(distinct.map((label, i) => [label, of.indexOf(means[i])]))]
  })
  const bySession = (of: Map<string, number>) => Int32Array.from(labels, (label) => of.get(label ?? '') ?? -1)
  const ordered = byOrder(labels, distinct, sessions, person)
  return [
    ...found.map((of) => ({ session: bySession(of), byOrder: false })),
    ...(ordered ? [{ session: ordered, byOrder: true }] : []),
  ]
}

/** As they are written, but for mere numbers: those are read as such. */
function words(labels: string[]): (string | null)[] {
  return labels.map((label) => {
    const spelling = spellingOf(label).replace(/^ses(?=.)/, '')
    return /^\d*$/.test(spelling) ? null : spelling
  })
}

/** As many moments as sessions, or for each person as many dates: the first is the first. */
function byOrder(
  labels: (string | null)[],
  distinct: string[],
  sessions: string[],
  person: Int32Array,
): Int32Array | null {
  if (sessions.length < 2 || !placesInTime(sessions)) return null
  const moments = distinct.length === sessions.length ? placesInTime(distinct) : null
  if (moments) {
    const of = new Map(distinct.map((label, i) => [label, moments[i]!]))
    return Int32Array.from(labels, (label) => of.get(label ?? '') ?? -1)
  }
  const days = dates(distinct)
  if (distinct.length === 0 || days.includes(null)) return null
  const day = new Map(distinct.map((label, i) => [label, days[i]!]))
  const session = new Int32Array(labels.length).fill(-1)
  for (const rows of rowsByPerson(person).values()) {
    const dated = rows
      .filter((row) => labels[row] !== null)
      .sort((a, b) => day.get(labels[a]!)! - day.get(labels[b]!)!)
    if (dated.length !== sessions.length) continue
    for (const [place, row] of dated.entries()) session[row] = place
  }
  return session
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
  person: Int32Array,
  people: (string | null)[][],
  sessions: string[],
): number {
  const rows = new Map<number, number>()
  session.forEach((of, row) => {
    if (of < 0 || person[row]! < 0) return
    const scan = person[row]! * sessions.length + of
    rows.set(scan, (rows.get(scan) ?? 0) + 1)
  })
  const places = new Map(sessions.map((name, i) => [name, i]))
  let placed = 0
  let several = 0
  people.forEach((names, i) => {
    for (const name of names) {
      const count = name === null ? 0 : (rows.get(i * sessions.length + places.get(name)!) ?? 0)
      if (count === 1) placed++
      else if (count > 1) several++
    }
  })
  return several > (1 - NEARLY_ALL) * placed ? 0 : placed
}

/** The rows of each person, by their place. */
export function rowsByPerson(person: Int32Array): Map<number, number[]> {
  const rows = new Map<number, number[]>()
  person.forEach((one, row) => {
    if (one < 0) return
    const known = rows.get(one)
    if (known) known.push(row)
    else rows.set(one, [row])
  })
  return rows
}
