import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause } from '../app'
import { isHeadingOf, isMoment, LONGEST_MOMENT, oneMoment, placesInTime } from './moments'
import {
  type Doubt,
  MANY,
  nameOfSession,
  ORDER,
  pairEachPerson,
  pairVisits,
  type Use,
} from './session-labels'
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
  /** How visits and sessions were paired, where more than their names decided. */
  doubt: Doubt | null
}

interface Candidate extends Visits {
  /** So many scans have a row of their own. */
  placed: number
  /** How the column was read, from 1 for the surest way on. */
  step: number
}

const SUREST = 'session_id'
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
  const placesOf = people.map((own) => own.flatMap((name) => (name === null ? [] : [sessions.indexOf(name)])))
  const scans = [...told.keys()].reduce((sum, person) => sum + people[person]!.length, 0)
  const rowsTold = [...told.values()].flat()
  const needed = Math.max(oftenBack ? 2 : 1, HALF * Math.min(scans, rowsTold.length))
  const found: Candidate[] = []
  const unknown: Candidate[] = []
  for (let column = 0; column < columns.length && sessions.length > 0; column++) {
    const isIdentifier = column === owners.column
    if (isIdentifier && !owners.visit) continue
    const key = keyOf(columns[column]!)
    const cells = isIdentifier ? owners.visit! : rows.map((row) => row[column] ?? null)
    const isTime = isHeadingOf('times', key)
    const isCalled = isIdentifier || isHeadingOf('visits', key)
    // Of numbers with decimals only ages and the like tell visits.
    if (!isTime && cells.some((cell) => typeof cell === 'number' && !Number.isInteger(cell))) continue
    const labels = labelsOf(cells)
    // What is told once of each person, such as their sex as 1 or 2, is no visit.
    const filled = rowsTold.filter((row) => labels[row] !== null).length
    if (!isIdentifier && filled <= HALF * rowsTold.length) continue
    // Where nobody comes back, the sessions' own names tell a visit, and numbers may be anything.
    const onlyNames = !oftenBack && !isIdentifier && key !== SUREST
    const readings = onlyNames
      ? [readNames(labels, sessions)]
      : readAsSessions(labels, sessions, {
          rowsOf,
          people: placesOf,
          isTime,
          isCalled,
          isTrait: isTrait(columns[column]!),
        })
    const placed = readings.map(({ session }) => placedBy(session, told, people, sessions))
    // Each label is one session, unless each person's own order places far more.
    const best = placed.length > 1 && NEARLY_ALL * placed[1]! > placed[0]! ? 1 : 0
    const isFound = placed[best]! >= needed
    if (isFound || (oftenBack && areVisits(labels, rowsOf))) {
      const read = { column, sessions, time: timesOf(labels), placed: placed[best]!, ...readings[best]! }
      if (isFound) found.push(read)
      else unknown.push(read)
    }
    await pause.ifDue()
  }
  if (found.length > 0) return choose(columns, found)
  // Where most visits are no sessions that anybody could tell, those scans have no row rather than any, but for somebody's only one.
  const [first] = unknown
  for (const [person, [row, ...others]] of first ? rowsOf : []) {
    const [only, ...more] = placesOf[person]!
    if (others.length === 0 && more.length === 0 && only !== undefined) first!.session[row!] = only
  }
  return first ?? null
}

/** Whether these labels are visits, whatever they mean: each person has each of them once, and there are no more than somebody has rows. */
function areVisits(labels: (string | null)[], rowsOf: Map<number, number[]>): boolean {
  if (labels.includes(null)) return false
  const distinct = [...new Set(labels)] as string[]
  const own = [...rowsOf.values()]
  const areFew = own.some((rows) => rows.length >= distinct.length)
  return (
    (areFew || isMoment(distinct)) &&
    own.every((rows) => new Set(rows.map((row) => labels[row])).size === rows.length)
  )
}

type Reading = Pick<Candidate, 'session' | 'step' | 'doubt'>

/** How the labels of a column may mean sessions: each label one, or for each person the first date the first session. */
function readAsSessions(
  labels: (string | null)[],
  sessions: string[],
  use: Use & { isTrait: boolean },
): Reading[] {
  const told = labels.filter((label) => label !== null)
  const visits = [...new Set(told)]
  const isCount = told.length === visits.length && use.rowsOf.size > 1
  // People get the treatments 1 and 2 in turn.
  const isCode = isCount || (use.isTrait && !isMoment(visits))
  const paired = pairVisits(visits, sessions, { ...use, isCode })
  const eachPerson = pairEachPerson(labels, sessions, use)
  return [
    { ...paired, session: inRows(labels, visits, paired.session) },
    ...(eachPerson ? [{ session: eachPerson, step: ORDER, doubt: 'each person' as const }] : []),
  ]
}

function readNames(labels: (string | null)[], sessions: string[]): Reading {
  const visits = [...new Set(labels)].filter((label) => label !== null)
  const names = sessions.map(nameOfSession)
  const session = visits.map(nameOfSession).map((name) => (name === null ? -1 : names.indexOf(name)))
  return { session: inRows(labels, visits, session), step: 1, doubt: null }
}

function inRows(labels: (string | null)[], visits: string[], session: number[]): Int32Array {
  const of = new Map(visits.map((visit, i) => [visit, session[i]!]))
  return Int32Array.from(labels, (label) => of.get(label ?? '') ?? -1)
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
    const labels = labelsOf(rows.map((row) => row[column] ?? null))
    const told = labels.filter((label) => label !== null)
    const isTime = isMoment(told) || isHeadingOf('visits', keyOf(columns[column]!))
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

/** The moments that cells name, each in one spelling; null for none, and for reports. */
function labelsOf(cells: CohortCell[]): (string | null)[] {
  const texts = cells.map((cell) => (cell === null ? null : String(cell).trim()))
  const distinct = [...new Set(texts)].filter(
    (text) => text !== null && text.length <= LONGEST_MOMENT,
  ) as string[]
  const moments = distinct.length > MANY ? distinct : oneMoment(distinct)
  const of = new Map(distinct.map((text, i) => [text, moments[i]!]))
  return texts.map((text) => of.get(text ?? '') ?? null)
}

function inOrder(sessions: string[]): string[] {
  const places = placesInTime(sessions)
  return places ? places.map((_, place) => sessions[places.indexOf(place)]!) : sessions
}

/**
 * The surest reading of the column that gives most scans a row. Others that do as well have to agree, unless only the former is called as
 * visits are.
 */
function choose(columns: string[], found: Candidate[]): Visits | Disagreement | null {
  const written = found.filter(({ step }) => step < ORDER)
  const told = written.length > 0 ? written : found
  const most = Math.max(...told.map(({ placed }) => placed))
  const fitting = told.filter(({ placed }) => placed >= NEARLY_ALL * most)
  const surest = fitting.find(({ column }) => keyOf(columns[column]!) === SUREST)
  const step = Math.min(...fitting.map(({ step }) => step))
  const alike = fitting.filter((one) => one.step === step)
  const called = alike.filter(({ column }) => isHeadingOf('visits', keyOf(columns[column]!)))
  const rivals = called.length > 0 ? called : alike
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
