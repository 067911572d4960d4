import { spellingOf } from '../../shared/identifiers'
import { ENTRY, FOLLOW_UP, type Moment, placesInTime, readMoment } from './moments'

/** Which sessions the visits of a column are, and how that was found: the surest way first. */
export interface Pairs {
  /** For each visit the place of its session; -1 for none. */
  session: number[]
  by: 'name' | 'number' | 'order' | 'nothing'
  /** Nobody needs to be told. */
  isClear: boolean
}

type Keys = (string | number | null)[]

/** Of a month, a week, a day and a year. */
const DAYS = [30.4375, 7, 1, 365.25]

/** A visit is the session that is called alike, or as the visit's last word. */
export function pairNames(visits: string[], sessions: string[]): Pairs {
  const names = sessions.map(nameOf)
  const none = visits.map(() => -1)
  return named(meet(meet(none, visits.map(nameOf), names), visits.map(lastWord), names), sessions)
}

function named(session: number[], sessions: string[]): Pairs {
  const by = session.some((place) => place >= 0) ? 'name' : 'nothing'
  return { session, by, isClear: areAllMet(session, sessions) }
}

function areAllMet(session: number[], sessions: unknown[]): boolean {
  const met = new Set(session)
  return sessions.every((_, place) => met.has(place))
}

/**
 * The same of visits that were planned for everybody, which may also be a session in other words: "pré" is "baseline", and "1 ano" M12.
 * Where that finds nothing but the first visit, equal numbers meet, or else as many visits as sessions in the order of time.
 */
export function pairPlanned(visits: string[], sessions: string[]): Pairs {
  const names = withoutPrefix(sessions)
  const [told, scans] = [visits.map(readMoment), names.map(readMoment)]
  const alike = meet(pairNames(visits, sessions).session, meaningsOf(told), meaningsOf(scans))
  const [words, wordsOfScans] = [told, scans].map((moments) => moments.map(({ phase }) => phase))
  // "Follow-up 3 meses" may be the only follow-up.
  const session = meet(alike, onlyOnce(words!), wordsOfScans!)
  const isFound = session.some((place, visit) => place >= 0 && countOf(told[visit]!) !== 0)
  if (isFound) return named(session, sessions)
  const numbered = meetByNumber(told, scans)
  if (numbered) return numbered
  const ordered = meetInOrder(visits, names, scans[0]!)
  return ordered ? { session: ordered, by: 'order', isClear: false } : named(session, sessions)
}

function withoutPrefix(sessions: string[]): string[] {
  return sessions.map((session) => session.replace(/^ses-/, ''))
}

/** Gives visits without a session the free one that has their key alone. */
function meet(session: number[], visits: Keys, sessions: Keys): number[] {
  const taken = new Set(session)
  const places = new Map(onlyOnce(sessions).map((key, place) => [key, place]))
  return session.map((own, visit) => {
    const found = visits[visit] === null ? undefined : places.get(visits[visit]!)
    return own >= 0 || found === undefined || taken.has(found) ? own : found
  })
}

function onlyOnce(keys: Keys): Keys {
  const counts = new Map<Keys[number], number>()
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1)
  return keys.map((key) => (counts.get(key) === 1 ? key : null))
}

/** "ses-V01" and "v1" are called alike, but mere numbers may count anything. */
function nameOf(label: string): string | null {
  const name = spellingOf(label).replace(/(?<!\d)0+(?=\d)/g, '')
  return /^\d*$/.test(name) ? null : `ses${name.replace(/^ses(?=.)/, '')}`
}

/** "d0129" in "S30001_MR_d0129" */
function lastWord(label: string): string | null {
  return nameOf(label.replace(/^.*[-_ ./]/, ''))
}

/** The first visit is counted 0 where it has no number. */
function countOf({ span, phase, number }: Moment): number | null {
  return number ?? (span === 0 || (span === null && phase === ENTRY) ? 0 : null)
}

/** When each was, or the word that it alone has. */
function meaningsOf(moments: Moment[]): Keys {
  const words = onlyOnce(moments.map(({ span, phase }) => (span === null ? phase : null)))
  return moments.map((moment, i) => {
    if (moment.span !== null) return `time ${Number(moment.span.toPrecision(6))}`
    if (words[i] === ENTRY || countOf(moment) === 0) return 'time 0'
    return words[i] === null ? null : `word ${words[i]}`
  })
}

/**
 * Equal numbers, where all visits or all sessions have one: the months 0, 6 and 12 may also be "basal", "6 meses" and "1 ano". What is
 * counted from 0 on is nothing that is counted from 1 on.
 */
function meetByNumber(told: Moment[], scans: Moment[]): Pairs | null {
  if ((isCounted(told) || isCounted(scans)) && startOf(told) !== startOf(scans)) return null
  const inUnit = (days: number) => (moment: Moment) =>
    moment.span === null ? countOf(moment) : Math.round((100 * moment.span) / days) / 100
  const none = told.map(() => -1)
  const found = [countOf, ...DAYS.map(inUnit)].map((way) =>
    meet(none, onlyOnce(told.map(way)), scans.map(way)),
  )
  const isWhole = (session: number[]) => !session.includes(-1) || areAllMet(session, scans)
  const session = found.find(isWhole)
  if (!session) return null
  // Two scans of four visits needn't be of the first two, and T3 may be the fourth of these or after three months.
  const mayCount =
    (isCounted(scans) || session !== found[0]) && scans.every((scan) => countOf(scan)! <= told.length)
  const isPicked = told.length > scans.length && scans.length > 1 && mayCount
  return { session, by: 'number', isClear: areAllMet(session, scans) && !isPicked }
}

/** Whether they are 1, 2 and 3 or the like, but neither 0, 6 and 12 nor months. */
function isCounted(moments: Moment[]): boolean {
  const counts = moments.map(countOf)
  return moments.every((_, i) => counts.includes(startOf(moments) + i))
}

/** Follow-ups are counted from an entry on, also where it is missing. */
function startOf(moments: Moment[]): 0 | 1 {
  return moments.some((moment) => countOf(moment) === 0 || moment.phase === FOLLOW_UP) ? 0 : 1
}

/** As many visits as sessions. Who was scanned once was so at the first visit, unless the session is called as a later one. */
function meetInOrder(visits: string[], sessions: string[], first: Moment): number[] | null {
  const order = placesInTime(visits)
  const isFirst = !first.span && (first.phase ?? ENTRY) <= ENTRY && (first.number ?? 0) <= 1
  if (sessions.length === 1 && isFirst) return order?.map((place) => (place === 0 ? 0 : -1)) ?? null
  const places = placesInTime(sessions)
  if (!order || !places || visits.length !== sessions.length) return null
  return order.map((place) => places.indexOf(place))
}
