import words from '../../r-library/lib/data/moment-words.tsv?raw'

/** What labels tell of the moments that they stand for: a number that grows with time, null where one tells none. */
type Reading = (labels: string[]) => (number | null)[]

const WORDS = words
  .trimEnd()
  .split('\n')
  .map((line) => line.split('\t') as [kind: string, value: string, pattern: string])
const patterns = (kind: string, make: (pattern: string) => RegExp) =>
  WORDS.flatMap(([of, value, pattern]) =>
    of === kind ? [{ value: Number(value), pattern: make(pattern) }] : [],
  )

const PHASES = patterns('phase', (words) => new RegExp(`(?<!\\p{L})(${words})`, 'u'))
const MONTHS = patterns('month', (words) => new RegExp(`(?<!\\p{L})(${words})\\p{L}*`, 'u'))
const UNITS = patterns(
  'seconds',
  (words) => new RegExp(`(\\d+)[ºª°oa]?\\s*(?:${words})(?!\\p{L})|(?<!\\p{L})(?:${words})[ _-]*(\\d+)`, 'u'),
)
const BASELINE = 2
const ROMAN = ['i', 'ii', 'iii', 'iv', 'v', 'vi']

/** By units, phases or, where all else fails, any number. */
const seconds: Reading = (labels) => labels.map(secondsIn)
const phases: Reading = (labels) =>
  labels.map((label) => (phaseOf(label) ? phaseOf(label) * 1000 + (numberIn(label) ?? 0) : null))
export const numbers: Reading = (labels) =>
  labels.map((label) => numberIn(label) ?? (phaseOf(label) === BASELINE ? 0 : null))

/** From the one that can hardly be mistaken to the one that sees a number in anything. */
export const READINGS: readonly Reading[] = [dates, seconds, phases, numbers]

/** Whether all of them tell of a moment in words or by a date. */
export function isMoment(labels: string[]): boolean {
  return [dates, seconds, phases].some((reading) => !reading(labels).includes(null))
}

/** The labels' places in time, from 0 on; null where no reading tells all of them apart. */
export function placesInTime(labels: string[]): number[] | null {
  for (const reading of READINGS) {
    const values = reading(labels)
    if (values.includes(null) || new Set(values).size < labels.length) continue
    const sorted = (values as number[]).toSorted((a, b) => a - b)
    const places = new Map(sorted.map((value, place) => [value, place]))
    return values.map((value) => places.get(value!)!)
  }
  return null
}

/** The last phase that a text names: "pré" and "pós" stand before other words. */
function phaseOf(label: string): number {
  return PHASES.findLast(({ pattern }) => pattern.test(label.toLowerCase()))?.value ?? 0
}

/** "6 meses", "6_months_arm_1" and "M06"; a baseline is where they are counted from. */
function secondsIn(label: string): number | null {
  const text = label.toLowerCase().replaceAll('_', ' ')
  const found = UNITS.flatMap(({ value, pattern }) => {
    const [, before, after] = pattern.exec(text) ?? []
    return before || after ? [value * Number(before ?? after)] : []
  })
  if (found.length > 0) return found.reduce((sum, part) => sum + part)
  return phaseOf(label) === BASELINE ? 0 : null
}

/** The first whole number, or the place of "b" among letters and of "III" among numerals. */
function numberIn(label: string): number | null {
  if (/\d[.,]\d/.test(label)) return null
  const digits = /\d+/.exec(label)
  if (digits) return Number(digits[0])
  const last = /(?<!\p{L})\p{L}+$/u.exec(label.trim().toLowerCase())?.[0] ?? ''
  if (ROMAN.includes(last)) return ROMAN.indexOf(last) + 1
  return /^[a-z]$/.test(last) ? last.charCodeAt(0) - 96 : null
}

/** As 20240428. The day comes first in "04/05/2024", unless somewhere only the month can. */
export function dates(labels: string[]): (number | null)[] {
  const parts = labels.map(partsOfDate)
  const monthFirst = parts.some((part) => part && part[1] > 12)
  const found = parts.map((part) => {
    if (!part) return null
    const [year, month, day] = monthFirst ? [part[0], part[2], part[1]] : part
    return month >= 1 && month <= 12 && day >= 1 && day <= 31 ? year * 10_000 + month * 100 + day : null
  })
  return found.includes(null) ? labels.map(() => null) : found
}

/** Year, month and day, or what stands in their places. */
function partsOfDate(label: string): [number, number, number] | null {
  let text = label.toLowerCase().replace(/[t ]+\d+:\d\d.*$/, '')
  for (const { value, pattern } of MONTHS) text = text.replace(pattern, String(value))
  const [, y, m, d] = /(?:^|\D)(\d{4})\D?(\d\d)\D?(\d\d)$/.exec(text) ?? []
  if (y) return [Number(y), Number(m), Number(d)]
  const [, monthAlone, itsYear] = /^(\d{1,2})(?:\D|\Dde\D)(\d{4})$/.exec(text) ?? []
  if (monthAlone) return [Number(itsYear), Number(monthAlone), 1]
  const [, day, month, year] = /^(\d{1,2})\D+(\d{1,2})\D+(\d{4}|\d\d)$/.exec(text) ?? []
  if (!day) return null
  return [Number(year) + (year!.length > 2 ? 0 : 2000), Number(month), Number(day)]
}
