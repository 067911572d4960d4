import { spellingOf } from '../../shared/identifiers'
import { dates, numbers, placesInTime, READINGS } from './moments'

export interface SessionReading {
  /** For each label the place of the session that it means; -1 for none. */
  session: Int32Array
  /** From 0 for the surest on. */
  reading: number
  byOrder: boolean
}

/**
 * How the labels of a column may mean sessions, from the surest reading on: as they are written, by what they tell of time, or else by
 * their order alone. `rowsOf` holds each person's rows, and with `isTime` numbers grow with time.
 */
export function readAsSessions(
  labels: (string | null)[],
  sessions: string[],
  rowsOf: Map<number, number[]>,
  isTime: boolean,
): SessionReading[] {
  const distinct = [...new Set(labels)].filter((label) => label !== null)
  const told = labels.filter((label) => label !== null)
  const isCount = told.length === distinct.length && rowsOf.size > 1
  const found = [words, lastWords, ...READINGS].flatMap((reading, i) => {
    const of: unknown[] = reading(sessions)
    const means: unknown[] = reading(distinct)
    if (of.includes(null) || new Set(of).size < of.length) return []
    // Visits that are counted from 0 aren't sessions that are counted from 1, and a count of the rows isn't one of visits.
    if (reading === numbers && (isCount || (means.includes(0) && Math.min(...(of as number[])) === 1)))
      return []
    const places = new Map(of.map((value, place) => [value, place]))
    if (!means.some((value) => places.has(value))) return []
    const sessionOf = new Map(distinct.map((label, i) => [label, places.get(means[i]) ?? -1]))
    const session = Int32Array.from(labels, (label) => sessionOf.get(label ?? '') ?? -1)
    return [{ session, reading: i, byOrder: false }]
  })
  const session = inOrderOfTime(labels, distinct, sessions, rowsOf, isTime)
  return session ? [...found, { session, reading: READINGS.length + 2, byOrder: true }] : found
}

/** As they are written, but for mere numbers: those are read as such. */
function words(labels: string[]): (string | null)[] {
  return labels.map((label) => {
    const spelling = spellingOf(label).replace(/^ses(?=.)/, '')
    return /^\d*$/.test(spelling) ? null : spelling
  })
}

/** "d0129" in "S30001_MR_d0129" */
function lastWords(labels: string[]): (string | null)[] {
  return words(labels.map((label) => label.split(/[-_ ./]+/).at(-1)!))
}

/** As many moments as sessions, or for each person as many dates, ages or days: the first is the first. */
function inOrderOfTime(
  labels: (string | null)[],
  distinct: string[],
  sessions: string[],
  rowsOf: Map<number, number[]>,
  isTime: boolean,
): Int32Array | null {
  if (sessions.length < 2 || !placesInTime(sessions)) return null
  const moments = distinct.length === sessions.length ? placesInTime(distinct) : null
  if (moments) {
    const of = new Map(distinct.map((label, i) => [label, moments[i]!]))
    return Int32Array.from(labels, (label) => of.get(label ?? '') ?? -1)
  }
  const times = isTime ? distinct.map(numberOrNull) : dates(distinct)
  if (distinct.length === 0 || times.includes(null)) return null
  const time = new Map(distinct.map((label, i) => [label, times[i]!]))
  const timeOf = (row: number) => time.get(labels[row]!)!
  const session = new Int32Array(labels.length).fill(-1)
  for (const rows of rowsOf.values()) {
    const told = rows.filter((row) => labels[row] !== null).sort((a, b) => timeOf(a) - timeOf(b))
    // A day of birth tells no visits apart.
    if (told.length !== sessions.length || new Set(told.map(timeOf)).size < told.length) continue
    for (const [place, row] of told.entries()) session[row] = place
  }
  return session
}

function numberOrNull(label: string): number | null {
  const number = Number(label)
  return Number.isFinite(number) ? number : null
}
