import type { TableData } from '../../shared/workspace'
import { dates, placesInTime } from './moments'
import { type Pairs, pairNames, pairPlanned } from './session-labels'
import { isKnown, type Labels, rowsByPerson, type VisitColumn, visitColumns } from './visit-column'
import { type Disagreement, disagreementOf, type Owners } from './whose-row'

/** Which session each row is of, as one column of the table tells it, or the identifiers themselves. */
export interface Visits {
  column: number
  /** The project's sessions, in their order. */
  sessions: string[]
  /** For each row the place of its session among these; -1 for a visit without one, EVERY for all of a person's. */
  session: Int32Array
  /** Each row's visit, and its place in time; null where that can't be told. */
  labels: Labels
  time: (number | null)[]
  /** How visits and sessions were paired, where more than their names decided. */
  doubt: Doubt | null
}

/**
 * How visits and sessions were paired, and which were left; or in each person the first visit in time is the first session, or the
 * nearest one.
 */
export type Doubt =
  | { pairs: { visit: string; session: string }[]; visits: string[]; sessions: string[] }
  | 'each person'
  | 'nearest day'

type Reading = Pick<Visits, 'session' | 'doubt'> & { by: Pairs['by'] | 'day' | 'turn' }

export const EVERY = -2
/** How visits are told, the surest way first. */
const WAYS: Reading['by'][] = ['name', 'number', 'order', 'day', 'turn', 'nothing']
const NEARLY_ALL = 0.9
const MOST = 0.75

/**
 * Of the columns that tell visits the one counts that does so most surely. A visit is the session that is called alike, or has the same
 * number or place in time; dates, ages and the like are each person's own. What doesn't pair is no session. Where hardly anybody has two
 * rows, somebody's only row is of all their sessions, unless "session_id" tells one: "last_visit" may be any.
 * `people` holds each person's sessions. Null when no column tells visits. Cards do it in the same way: see which-visit.R.
 */
export async function findVisits(
  table: TableData,
  owners: Owners,
  people: Labels[],
): Promise<Visits | Disagreement | null> {
  const sessions = inOrder([...new Set(people.flat())].filter(isKnown))
  if (sessions.length === 0) return null
  const rowsOf = rowsByPerson(owners.person)
  const places = new Map<string | null, number>(sessions.map((name, place) => [name, place]))
  const scans = people.map((own) => own.flatMap((name) => places.get(name) ?? []).sort((a, b) => a - b))
  const found = (await visitColumns(table, owners)).map((telling) => ({
    ...telling,
    ...readSessions(telling, sessions, rowsOf, scans),
  }))
  const way = WAYS.find((way) => found.some(({ by }) => by === way))
  const best = found.filter(({ by }) => by === way)
  const surest = best.filter(({ isSurest }) => isSurest)
  const called = best.filter(({ isCalled }) => isCalled)
  const rivals = [surest, called, best].find((some) => some.length > 0)
  if (!rivals) return null
  const [{ column, labels, session, doubt, isSure }] = rivals as [(typeof rivals)[number]]
  const apart = way === 'name' || way === 'number' ? disagreementOf(rivals, ({ session }) => session) : null
  if (apart) return apart
  const only = [...rowsOf.values()].filter((rows) => rows.length === 1)
  if (!isSure && only.length >= NEARLY_ALL * rowsOf.size) {
    for (const [row] of only) session[row!] = EVERY
    if (session.every((place) => place < 0)) return null
  }
  return { column, sessions, session, labels, time: timesOf(labels), doubt }
}

/** Each row's visit and its place in time, where no session is named. */
export async function findTimes(
  table: TableData,
  owners: Owners,
): Promise<Pick<Visits, 'column' | 'labels' | 'time'> | null> {
  const called = (await visitColumns(table, owners)).filter(({ isCalled }) => isCalled)
  const found = called.map(({ column, labels }) => ({ column, labels, time: timesOf(labels) }))
  return found.find(({ time }) => time.some(isKnown)) ?? null
}

function readSessions(
  { labels, visits, isCalled, isPlan }: VisitColumn,
  sessions: string[],
  rowsOf: Map<number, number[]>,
  scans: number[][],
): Reading {
  // Beside "ses-d0322" mere numbers are days, too, if most sessions are near one of them: months and ages are not.
  if (!daysSinceEntry(sessions).includes(null) && visits.every((visit) => /^\d+$/.test(visit))) {
    const days = labels.map((label) => label && `d${label}`)
    const near = meetOwn(days, visits, sessions, rowsOf, scans, daysSinceEntry)
    if (near && meetsMost(near.session, rowsOf, scans)) return near
  }
  const readDays = [dates, daysSinceEntry].find(
    (read) => !read(visits).includes(null) && !read(sessions).includes(null),
  )
  const { session, by, isClear } = (isCalled && isPlan ? pairPlanned : pairNames)(visits, sessions)
  const areOwn = readDays || (by === 'nothing' && isCalled)
  const own = areOwn ? meetOwn(labels, visits, sessions, rowsOf, scans, readDays) : null
  if (own) return own
  const of = new Map(visits.map((visit, i) => [visit, session[i]!]))
  return {
    session: Int32Array.from(labels, (label) => of.get(label ?? '') ?? -1),
    doubt: isClear || (by === 'name' && !isPlan) ? null : pairsOf(of, sessions),
    by,
  }
}

function pairsOf(session: Map<string, number>, sessions: string[]): Doubt {
  const met = [...session].filter(([, place]) => place >= 0).sort(([, a], [, b]) => a - b)
  const places = new Set(session.values())
  return {
    pairs: met.map(([visit, place]) => ({ visit, session: sessions[place]! })),
    visits: [...session.keys()].filter((visit) => session.get(visit)! < 0),
    sessions: sessions.filter((_, place) => !places.has(place)),
  }
}

/** The 339 of "S30001_MR_d0339"; null for what isn't called so. */
function daysSinceEntry(labels: string[]): (number | null)[] {
  const found = labels.map((label) => /(?<![\p{L}\p{N}])d(\d+)$/u.exec(label))
  return found.map((parts) => parts && Number(parts[1]))
}

/**
 * Dates, ages and the like are each person's own: in the order of time, a person's visits are that person's sessions. Where `readDays`
 * finds days in both, these are the nearest ones; else each visit has its turn, if the person has as many as there are sessions, or as many
 * as scans. Null where the labels are no times.
 */
function meetOwn(
  labels: Labels,
  visits: string[],
  sessions: string[],
  rowsOf: Map<number, number[]>,
  scans: number[][],
  readDays: typeof dates | undefined,
): Reading | null {
  const days = (readDays ?? dates)(sessions)
  const areNumbers = visits.every((visit) => Number.isFinite(Number(visit)))
  const areTimes = areNumbers || [days, dates(visits)].some((all) => !all.includes(null))
  // Of placebo and drug nobody knows which came first.
  const time = areTimes && placesInTime(sessions) ? timesOf(labels, readDays ?? placesInTime) : []
  if (!time.some(isKnown)) return null
  const people = [...rowsOf].map(([person, rows]) => {
    const own = [...new Set(rows.map((row) => time[row]!))].filter(isKnown).sort((a, b) => a - b)
    return { rows, own, scanned: scans[person]! }
  })
  const between = people.flatMap(({ own }) => own.slice(1).map((one, i) => one - own[i]!))
  const usual = between.sort((a, b) => a - b)[Math.floor(between.length / 2)] ?? 1
  const session = new Int32Array(labels.length).fill(-1)
  for (const { rows, own, scanned } of people) {
    const inTurn = own.length === sessions.length ? [...sessions.keys()] : scanned
    const scanDays = scanned.map((scan) => days[scan] ?? 0)
    const of = readDays ? nearestOf(own, scanDays, usual).map((scan) => scanned[scan] ?? -1) : inTurn
    if (of.length === own.length) for (const row of rows) session[row] = of[own.indexOf(time[row]!)] ?? -1
  }
  if (!readDays) return { session, by: 'turn', doubt: 'each person' }
  const isSame = session.every((scan, row) => scan < 0 || days[scan] === time[row])
  return { session, by: isSame ? 'name' : 'day', doubt: isSame ? null : 'nearest day' }
}

function meetsMost(session: Int32Array, rowsOf: Map<number, number[]>, scans: number[][]): boolean {
  const met = [...rowsOf].flatMap(([person, rows]) =>
    scans[person]!.map((scan) => rows.some((row) => session[row] === scan)),
  )
  return met.includes(true) && met.filter(Boolean).length >= MOST * met.length
}

/** For each visit the scan, where these are nearest to each other and the next visit would usually lie farther away; else -1. */
function nearestOf(visits: number[], scans: number[], usual: number): number[] {
  const nearest = (day: number, days: number[]) => {
    const apart = days.map((other) => Math.abs(other - day))
    return apart.indexOf(Math.min(...apart))
  }
  return visits.map((visit, i) => {
    const scan = nearest(visit, scans)
    const day = scans[scan] ?? Infinity
    return Math.abs(visit - day) < usual / 2 && nearest(day, visits) === i ? scan : -1
  })
}

function inOrder(sessions: string[]): string[] {
  const places = placesInTime(sessions)
  return places ? places.map((_, place) => sessions[places.indexOf(place)]!) : sessions
}

/** For each row its visit's place in time, or what else tells the time of visits. */
function timesOf(labels: Labels, read: (visits: string[]) => (number | null)[] | null = placesInTime) {
  const distinct = [...new Set(labels)].filter(isKnown)
  const times = read(distinct)
  const of = new Map(distinct.map((label, i) => [label, times?.[i] ?? null]))
  return labels.map((label) => of.get(label ?? '') ?? null)
}
