import { spellingOf } from '../../shared/identifiers'
import { dates, ENTRY, type Moment, placesInTime, readMoments } from './moments'

export interface PairedVisits {
  /** For each visit the place of the session that it is; -1 for none. */
  session: number[]
  /** The first step that found any. */
  step: number
  /** Where more than their names decided. */
  doubt: Doubt | null
}

/** How visits and sessions were paired, and which were left; or each person's first visit in time is the first session. */
export type Doubt =
  { pairs: { visit: string; session: string }[]; visits: string[]; sessions: string[] } | 'each person'

/** From this step on, mere numbers tell, and from the next one on the order. */
const NUMBERS = 5
export const ORDER = 6

type Keys = (string | number | null)[]
/** A column of visits, the places of each person's rows and sessions, and whether its heading speaks of times or of visits. */
export interface Use {
  rowsOf: Map<number, number[]>
  people: number[][]
  isTime: boolean
  isCalled: boolean
}
type How = Pick<Use, 'isTime' | 'isCalled'> & { isCode: boolean }
interface Told extends Moment {
  /** It was so long after something. Under a heading such as "meses" mere numbers are that, too. */
  isTime: boolean
}

/** Nobody plans so many visits: more labels than these are dates, or each person's own. */
export const MANY = 200
/** Of a month, a week, a day and a year. */
const DAYS = [30.4375, 7, 1, 365.25]

/** Which session each visit is. "V3 - 12 meses" has two names, and the one that tells more sessions counts, or tells them more surely. */
export function pairVisits(visits: string[], sessions: string[], how: How): PairedVisits {
  const named = (visits.length > MANY ? null : twoNamesOf(visits)) ?? [visits]
  const found = named.map((names) => pairNames(names, sessions, how))
  const [best] = found.sort((a, b) => countMet(b) - countMet(a) || a.step - b.step)
  const { session, step, isDoubtful } = best!
  return { session, step, doubt: isDoubtful ? pairsOf(visits, sessions, session) : null }
}

/** "V3" and "12 meses" of "V3 - 12 meses", "T1" and "pré" of "T1 (pré)", where each tells all visits apart. */
function twoNamesOf(visits: string[]): string[][] | null {
  const parts = visits.map((visit) => /^(\p{L}*\d+)(?: +[-–] | *\(|: )(.*?)\)?$/u.exec(visit))
  const names = [1, 2].map((at) => parts.flatMap((part) => part?.[at] ?? []))
  return names.every((some) => new Set(some).size === visits.length) ? names : null
}

function countMet({ session }: { session: number[] }): number {
  return session.filter((place) => place >= 0).length
}

/**
 * What is written alike meets first, then what means the same, then equal numbers, and what is left meets in the order of time. Cards do
 * it in the same steps: see which-visit.R and the cases of both.
 */
function pairNames(visits: string[], sessions: string[], { isTime, isCalled, isCode }: How) {
  const names = sessions.map((session) => session.replace(/^ses-/, ''))
  const areMany = visits.length > MANY
  const told = areMany ? [] : readVisits(visits, isTime)
  const scans = readVisits(names, false)
  const steps: ([Keys, Keys] | null)[] = [
    [visits.map(nameOfSession), sessions.map(nameOfSession)],
    [visits.map(lastWord), names.map(lastWord)],
    [dates(visits), dates(names)],
    areMany ? null : [told.map(meaningOf), scans.map(meaningOf)],
    areMany || isCode ? null : equalNumbers(told, scans),
  ]
  let session = visits.map(() => -1)
  const found: number[] = []
  for (const [i, keys] of steps.entries()) {
    if (!keys) continue
    const [own, theirs] = keys
    const free = theirs.map((key, place) =>
      session.includes(place) || theirs.indexOf(key) !== theirs.lastIndexOf(key) ? null : key,
    )
    const met = own.map((key) => (key === null ? -1 : free.indexOf(key)))
    if (session.some((place, visit) => place < 0 && met[visit]! >= 0)) found.push(i + 1)
    session = session.map((place, visit) => (place < 0 ? met[visit]! : place))
  }
  const step = found[0] ?? ORDER
  if (areMany) return { session, step, isDoubtful: false }
  const known = session
  if (!isCode) session = withRestInOrder(known, { visits, names, told, scans })
  const isGuessed = session.some(
    (place, visit) => known[visit]! < 0 && place >= 0 && (told[visit]!.number ?? -1) !== scans[place]!.number,
  )
  // Of four visits two scans needn't be the first two, and T3 needn't be after 3 months.
  const isFirst = scans.every(({ number }) => number === 1)
  const mayCount =
    isCounted(scans) ||
    (told.some((one) => one.isTime) &&
      scans.every((scan) => !scan.isTime && (scan.number ?? 0) < visits.length))
  const isPicked = found.includes(NUMBERS) && mayCount && visits.length > sessions.length && !isFirst
  const isLeft = sessions.some((_, place) => !session.includes(place))
  // Doses and drugs may have been given in any order.
  const isAnything = step === NUMBERS && !isCalled && !isTime
  return { session, step, isDoubtful: isGuessed || isPicked || isLeft || isAnything }
}

function pairsOf(visits: string[], sessions: string[], session: number[]): Doubt {
  const pairs = visits.flatMap((visit, i) => (session[i]! < 0 ? [] : [{ visit, place: session[i]! }]))
  return {
    pairs: pairs
      .sort((a, b) => a.place - b.place)
      .map(({ visit, place }) => ({ visit, session: sessions[place]! })),
    visits: visits.filter((_, i) => session[i]! < 0),
    sessions: sessions.filter((_, place) => !session.includes(place)),
  }
}

function readVisits(labels: string[], isTime: boolean): Told[] {
  const days = dates(labels)
  return readMoments(labels).map((moment, i) => ({
    ...moment,
    // The 12 of "12/03/2024" counts nothing.
    number: days[i] === null ? moment.number : null,
    isTime: (isTime && /^\d+$/.test(labels[i]!)) || Boolean(moment.span),
  }))
}

/** Words, but no mere numbers: "ses-01" and "baseline". */
export function nameOfSession(label: string): string | null {
  const words = spellingOf(label).replace(/(?<!\d)0+(?=\d)/g, '')
  return /^\d*$/.test(words) ? null : `ses${words.replace(/^ses(?=.)/, '')}`
}

/** "d0129" in "S30001_MR_d0129" */
function lastWord(label: string): string | null {
  return nameOfSession(label.replace(/^.*[-_ ./]/, ''))
}

/** Times since the baseline, or what was before, during and after. */
function meaningOf({ span, phase, number }: Moment): string | null {
  const days = span ?? (number === 0 ? 0 : null)
  if (days !== null) return `span ${days.toPrecision(6)}`
  return phase === null ? null : `phase ${phase} ${number ?? 0}`
}

/**
 * The numbers of visits and of sessions, where they may meet. Sessions that are only counted do so where the visits are counted from the
 * same number on. Others, such as 0, 6 and 12, are months or the like, which "1 ano" tells, too.
 */
function equalNumbers(told: Told[], scans: Told[]): [Keys, Keys] | null {
  const ofScans = scans.map(({ number }) => number!)
  if (isCounted(scans) && (Math.min(...ofScans) <= 1 || Math.max(...ofScans) <= told.length)) {
    const from = Math.min(1, ...ofScans)
    const numbers = told.map(({ isTime, number }) => (isTime ? null : number))
    const areAll = isCountFrom(from, numbers)
    const areSome = told.length < scans.length && numbers.every((number) => number !== null && number >= from)
    // The first follow-up is no first session.
    const isFirst = from === 0 || told.every(({ phase }) => phase === null)
    return isFirst && (areAll || areSome) ? [numbers, ofScans] : null
  }
  const hasEntry = told.some(({ number }) => number === 0)
  const isApart = hasEntry !== ofScans.includes(0)
  // The first, second and third visits may have been after any months.
  if (isCounted(told) && (isApart || scans.some(({ isTime }) => isTime))) return null
  // Beside an entry, ses-01 is no first follow-up.
  if (hasEntry && isApart && scans.some(({ number, isTime }) => number === 1 && !isTime)) return null
  const ways = DAYS.map((days) => {
    const inUnit = ({ span, number }: Told) => (span ? Math.round((100 * span) / days) / 100 : number)
    const keys: [Keys, Keys] = [told.map(inUnit), scans.map(inUnit)]
    return { keys, meeting: keys[1].filter((number) => number !== null && keys[0].includes(number)).length }
  })
  const [best] = ways.sort((a, b) => b.meeting - a.meeting)
  // One may be equal by chance, such as a third follow-up beside the months 0, 3, 6 and 12.
  return 2 * best!.meeting > Math.min(told.length, scans.length) ? best!.keys : null
}

/** 1, 2 and 3, but neither 0, 6 and 12 nor months. */
function isCounted(moments: Told[]): boolean {
  const numbers = moments.map(({ number }) => number)
  const from = Math.min(...numbers.map((number) => number ?? 0))
  return !moments.some(({ isTime }) => isTime) && isCountFrom(from, numbers)
}

function isCountFrom(from: number, numbers: (number | null)[]): boolean {
  const told = new Set(numbers)
  return numbers.every((_, i) => told.has(from + i))
}

/** As many visits as sessions are left: one belongs to the other, and several meet in the order of time, unless their numbers tell otherwise. */
function withRestInOrder(
  session: number[],
  { visits, names, told, scans }: { visits: string[]; names: string[]; told: Told[]; scans: Told[] },
): number[] {
  const left = told.filter((_, visit) => session[visit]! < 0)
  const free = scans.filter((_, place) => !session.includes(place))
  // Who was scanned once was so at the first visit, unless the session is a later one by its name.
  const [{ number, phase, isTime }] = scans as [Told]
  const isFirst = (number ?? 0) <= 1 && (phase ?? ENTRY) <= ENTRY && !isTime
  if (left.length === visits.length && scans.length === 1 && isFirst) {
    return placesInTime(visits)?.map((place) => (place === 0 ? 0 : -1)) ?? session
  }
  if (left.length === 0 || left.length !== free.length) return session
  const doMeet = told.some(({ number }, visit) => number && scans[session[visit]!]?.number === number)
  const doNumbersTell = doMeet || (left.some(({ isTime }) => isTime) && !isCounted(scans))
  if (doNumbersTell && left.some(({ number }) => number) && free.some(({ number }) => number)) return session
  const places = placesInTime(names)
  const found = places && placesInTime(visits)?.map((place) => places.indexOf(place))
  if (found)
    return found.every((place, visit) => session[visit]! < 0 || session[visit] === place) ? found : session
  const isOne = left.length === 1 && visits.length > 1
  return isOne ? session.map((place) => (place < 0 ? scans.indexOf(free[0]!) : place)) : session
}

/**
 * For each person as many dates, ages or days as there are sessions, or as the person has: the first is the first. `people` holds the
 * places of each person's sessions. Where these are called by their days, any visits in time do. Null where the labels are no such times.
 */
export function pairEachPerson(
  labels: (string | null)[],
  sessions: string[],
  { rowsOf, people, isTime, isCalled }: Use,
): Int32Array | null {
  const visits = [...new Set(labels)].filter((label) => label !== null)
  const names = sessions.map((session) => session.replace(/^ses-/, ''))
  const places = placesInTime(names)
  const numbers = isTime ? visits.map(numberOrNull) : [null]
  let times = numbers.includes(null) ? dates(visits) : numbers
  const areOnlyOrdered = isCalled && times.includes(null) && !dates(names).includes(null)
  if (areOnlyOrdered) times = placesInTime(visits) ?? times
  if (sessions.length < 2 || !places || visits.length === 0 || times.includes(null)) return null
  const time = new Map(visits.map((label, i) => [label, times[i]!]))
  const timeOf = (row: number) => time.get(labels[row]!)!
  const all = [...sessions.keys()]
  const session = new Int32Array(labels.length).fill(-1)
  for (const [person, rows] of rowsOf) {
    const told = rows.filter((row) => labels[row] !== null).sort((a, b) => timeOf(a) - timeOf(b))
    const of = told.length === sessions.length ? all : people[person]!
    // A day of birth tells no visits apart.
    if (told.length !== of.length || new Set(told.map(timeOf)).size < told.length) continue
    // Who missed the second visit needn't have missed the second scan.
    if (areOnlyOrdered && told.length > 1 && told.length < visits.length) continue
    const inTime = of.toSorted((a, b) => places[a]! - places[b]!)
    for (const [i, row] of told.entries()) session[row] = inTime[i]!
  }
  return session
}

function numberOrNull(label: string): number | null {
  const number = Number(label)
  return Number.isFinite(number) ? number : null
}
