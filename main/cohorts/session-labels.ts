import { spellingOf } from '../../shared/identifiers'
import { ENTRY, FOLLOW_UP, type Moment, placesInTime, readMoment } from './moments'

// Which session each of some visits is, by what both are called. Cards go through the same steps under the same names: session-labels.R.

export interface Pairs {
  /** For each visit the place of its session; -1 for none. */
  session: number[]
  /** What these were found by, the surest first. */
  by: 'name' | 'number' | 'order' | 'nothing'
  /** Nobody needs to be told. */
  isClear: boolean
}

type Key = string | number | null

/** A visit is the session that is called alike, or as the visit's last word: "d0129" in "S30001_MR_d0129". */
export function pairNames(visits: string[], sessions: string[]): Pairs {
  const names = sessions.map(nameOf)
  const lastWord = (visit: string) => nameOf(visit.replace(/^.*[-_ ./]/, ''))
  const none = visits.map(() => -1)
  return byName(meet(meet(none, visits.map(nameOf), names), visits.map(lastWord), names), sessions)
}

/**
 * Visits that were planned for everybody may also be a session in other words: "1 ano" is M12, "pré" is baseline. Where that finds nothing
 * but the first visit, equal numbers meet, or else as many visits as sessions in the order of time.
 */
export function pairPlanned(visits: string[], sessions: string[]): Pairs {
  const names = sessions.map((session) => session.replace(/^ses-/, ''))
  const [told, scans] = [visits.map(readMoment), names.map(readMoment)]
  let { session } = pairNames(visits, sessions)
  // "Pós" may be the only one without a time, and "follow-up 3 meses" the only follow-up.
  for (const keyOf of [timeOf, untimedWordOf, wordOf])
    session = meet(session, onlyOnce(told.map(keyOf)), scans.map(keyOf))
  const named = byName(session, sessions)
  const isLater = (place: number, visit: number) => place >= 0 && timeOf(told[visit]!) !== 0
  if (named.isClear) return named
  if (session.some(isLater)) return { ...named, session: withLast(session, scans) }
  return meetByNumber(session, told, scans) ?? meetInOrder(visits, names, scans) ?? named
}

/** The only visit that is left is the last session, where the name of that one says nothing. */
function withLast(session: number[], scans: Moment[]): number[] {
  const left = [...scans.keys()].filter((place) => !session.includes(place))
  const { span, phase, number } = scans[left[0]!]!
  const isMute = left.length === 1 && (span ?? phase ?? number) === null
  const isLast = session.indexOf(-1) === session.lastIndexOf(-1)
  return isMute && isLast ? session.map((place) => (place < 0 ? left[0]! : place)) : session
}

/** Gives visits without a session the free one that has their key alone. */
function meet(session: number[], visits: Key[], sessions: Key[]): number[] {
  const taken = new Set(session)
  const places = new Map(onlyOnce(sessions).map((key, place) => [key, place]))
  return session.map((own, visit) => {
    const found = visits[visit] === null ? undefined : places.get(visits[visit]!)
    return own >= 0 || found === undefined || taken.has(found) ? own : found
  })
}

function onlyOnce(keys: Key[]): Key[] {
  const counts = new Map<Key, number>()
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1)
  return keys.map((key) => (counts.get(key) === 1 ? key : null))
}

function byName(session: number[], sessions: string[]): Pairs {
  const by = session.some((place) => place >= 0) ? 'name' : 'nothing'
  return { session, by, isClear: areAllMet(sessions, session) }
}

function areAllMet(sessions: unknown[], session: number[]): boolean {
  const met = new Set(session)
  return sessions.every((_, place) => met.has(place))
}

/** "ses-V01" and "v1" are called alike, but mere numbers may count anything. */
function nameOf(label: string): string | null {
  const name = spellingOf(label).replace(/(?<!\d)0+(?=\d)/g, '')
  return /^\d*$/.test(name) ? null : `ses${name.replace(/^ses(?=.)/, '')}`
}

/** Days since the first visit, which may be called "pré" or 0. */
function timeOf({ span, phase, number }: Moment): number | null {
  if (span !== null) return Number(span.toPrecision(6))
  return phase === ENTRY || (phase === null && number === 0) ? 0 : null
}

const wordOf = ({ phase }: Moment) => phase
const untimedWordOf = ({ span, phase }: Moment) => (span === null ? phase : null)

/** Equal numbers, where all visits or all sessions have one: "V2" is 02, and "1 ano" is 12 where sessions are called by their months. */
function meetByNumber(named: number[], visits: Moment[], scans: Moment[]): Pairs | null {
  // T1 follows T0, and 01 may be the first of all.
  if (hasZero(visits) !== hasZero(scans) && (mayCount(visits) || mayCount(scans))) return null
  for (const unit of [null, ...DAYS]) {
    const [numbers, others] = [visits, scans].map((moments) => moments.map((one) => numberOf(one, unit)))
    const none = visits.map(() => -1)
    const session = meet(none, onlyOnce(numbers!), others!)
    const isClear = areAllMet(scans, session)
    // Beside "V0 (triagem)" and "V1 (basal)", baseline isn't the one with the 0.
    const isOther = named.some((place, visit) => place >= 0 && place !== session[visit])
    if (isOther || (session.includes(-1) && !isClear)) continue
    // Two scans of four visits needn't be of the first two, and T3 may be the fourth of these or after three months.
    const isChoice =
      visits.length > scans.length &&
      scans.length > 1 &&
      (unit === null ? mayCount(scans) : others!.every((number) => number! <= visits.length))
    return { session, by: 'number', isClear: isClear && !isChoice }
  }
  return null
}

/** Of a month, a week, a day and a year. */
const DAYS = [30.4375, 7, 1, 365.25]

/** What it counts, 0 for a first visit without a number; or in a unit of so many days the time that it says. */
function numberOf(moment: Moment, unit: number | null = null): number | null {
  if (unit !== null && moment.span !== null) return Math.round((100 * moment.span) / unit) / 100
  return moment.number ?? (timeOf(moment) === 0 ? 0 : null)
}

/** Follow-ups are counted from a visit 0 on, also where it is missing. */
function hasZero(moments: Moment[]): boolean {
  return moments.some((moment) => numberOf(moment) === 0 || moment.phase === FOLLOW_UP)
}

/** Whether these may merely count moments, as 1, 2 and 3 do and 0, 6 and 12 don't. */
function mayCount(moments: Moment[]): boolean {
  const last = moments.length - Number(hasZero(moments))
  return moments.every((moment) => (numberOf(moment) ?? Infinity) <= last)
}

/** As many visits as sessions. Who was scanned once was so at the first visit, unless the session is called as a later one. */
function meetInOrder(visits: string[], sessions: string[], scans: Moment[]): Pairs | null {
  const isLate = scans.some(({ span, phase, number }) => span! > 0 || phase! > ENTRY || number! > 1)
  const isFirst = sessions.length === 1 && !isLate
  const places = placesInTime(visits)
  const placesOfSessions = placesInTime(sessions)
  if (!places || !placesOfSessions || (!isFirst && visits.length !== sessions.length)) return null
  return { session: places.map((place) => placesOfSessions.indexOf(place)), by: 'order', isClear: false }
}
