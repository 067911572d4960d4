import words from '../../r-library/lib/data/moment-words.tsv?raw'
import type { CohortCell } from '../../shared/cohorts'

/** What a label tells of when somebody was seen. Cards read it alike: see moments.R and the cases of both. */
export interface Moment {
  /** In days since whatever was done to people, and below 0 before it: "6 meses", "M06". */
  span: number | null
  /** Its place among the words for before, during and after: "pré". */
  phase: number | null
  /** What else it counts: 2 in "V2", "segunda" and "V2 - 12 meses". */
  number: number | null
}

type Numbers = (number | null)[]

const WORDS = words
  .trimEnd()
  .split('\n')
  .map((line) => line.split('\t') as [kind: string, value: string, pattern: string])
const patterns = <T>(kind: string, make: (pattern: string, value: number) => T) =>
  WORDS.flatMap(([of, value, pattern]) => (of === kind ? [make(pattern, Number(value))] : []))

export const ENTRY = 2
export const FOLLOW_UP = 7
/** "Durante", "final" and "retorno" may be before or after "3 meses". */
const ANYWHERE = [3, 5, FOLLOW_UP]
const PHASES = patterns('phase', (words, value) => ({
  value,
  word: new RegExp(`(?<!\\p{L})(${words})`, 'u'),
}))
const ORDINALS = patterns('ordinal', (words, value) => ({
  value,
  word: new RegExp(`(?<!\\p{L})(${words})(?!\\p{L})`, 'u'),
}))
const ROMAN = ['i', 'ii', 'iii', 'iv', 'v', 'vi']

const SECONDS_OF_A_DAY = 86_400
const UNITS = patterns('seconds', (words, seconds) => ({
  days: seconds / SECONDS_OF_A_DAY,
  word: new RegExp(`^(${words})$`, 'u'),
}))
const UNIT = `(?<unit>${patterns('seconds', (words) => words).join('|')})`
const NUMBER = '(?<number>(?:(?<![^ (])[-\u2212])?\\d+(?:[.,]\\d+)?)'
/** "2a semana" and "3-month", but "V2-M12" and "visita 2 - dia 14" have the unit before its number. */
const TO_UNIT = '(?:(?:st|nd|rd|th|er|[oaªº°]) +)?\\s*(?:-\\s*(?!\\p{L}+\\s*\\d))?'
const BEHIND = new RegExp(`${NUMBER}${TO_UNIT}${UNIT}(?!\\p{L})`, 'gu')
const IN_FRONT = new RegExp(`(?<!\\p{L})${UNIT}\\s*${NUMBER}(?![\\d.,])`, 'gu')

const HEADINGS = {
  visits: patterns('visits', (words) => new RegExp(`^(${words})$`)),
  times: patterns('times', (words) => new RegExp(`^(${words})$`)),
}
const MONTHS = patterns('month', (words) => new RegExp(`(?<!\\p{L})(${words})\\p{L}*`, 'u'))
/** Once blanks and marks are hyphens and months by name are m1 to m12. */
const DATES = [
  /^(?<year>\d{4})-m?(?<month>\d\d?)(-(?<day>\d\d?))?$/,
  /^(?<day>\d\d?)-m?(?<month>\d\d?)-(?<year>\d{4}|\d\d)$/,
  /^m(?<month>\d\d?)-(?<day>\d\d?)-(?<year>\d{4})$/,
  /^m?(?<month>\d\d?)-(?<year>\d{4})$/,
  /^m(?<month>\d\d?)-(?<year>\d\d)$/,
]
/** Longer texts are reports. */
const LONGEST_MOMENT = 80
const SOME = 5

/** Whether a column's key is that of visits, or of times since something, whose mere numbers grow. */
export function isHeadingOf(what: 'visits' | 'times', key: string): boolean {
  return HEADINGS[what].some((words) => words.test(key))
}

export function readMoment(label: string): Moment {
  const text = plain(label)
  const { span, rest } = spanIn(text)
  const phase = PHASES.findLast(({ word }) => word.test(text))?.value ?? null
  return { span, phase, number: numberIn(rest) }
}

/** Whether each of these labels says when something was: "pré", "6 meses", "12/03/2024". */
export function isMoment(labels: string[]): boolean {
  const areAll = (labels: string[]) =>
    !dates(labels).includes(null) ||
    labels
      .map((label) => (label.length > LONGEST_MOMENT ? null : readMoment(label)))
      .every((moment) => moment && (moment.span ?? moment.phase) !== null)
  // Thousands of people's codes show with the first few that they don't.
  return areAll(labels.slice(0, SOME)) && areAll(labels)
}

/** Moments as each is first written: "Basal" and "basal" are one, and so are "12 meses", "12 m" and "1 ano". */
export function oneMoment(labels: string[]): string[] {
  const first = new Map<string, string>()
  return labels.map((label) => {
    const { span, rest } = spanIn(plain(label))
    const words = rest.normalize('NFD').replace(/\p{M}/gu, '')
    const key = span === null ? words : `${words.replace(/[^\p{L}\p{N}#]+/gu, ' ')} ${span.toPrecision(6)}`
    if (!first.has(key)) first.set(key, label)
    return first.get(key)!
  })
}

/** The moments that cells name, each as first written; null for none, and for reports. */
export function labelsOf(cells: CohortCell[]): (string | null)[] {
  const texts = cells.map((cell) => (cell === null ? null : String(cell).trim()))
  const distinct = [...new Set(texts)].filter(
    (text) => text !== null && text.length <= LONGEST_MOMENT,
  ) as string[]
  const moments = oneMoment(distinct)
  const of = new Map(distinct.map((text, i) => [text, moments[i]!]))
  return texts.map((text) => of.get(text ?? '') ?? null)
}

/**
 * The labels' places in time, from 0 on: by their dates, else by their times, then their words, then their numbers. Null where that
 * doesn't tell all apart.
 */
export function placesInTime(labels: string[]): number[] | null {
  const days = dates(labels)
  const areDays = !days.includes(null)
  // Several people may be seen on one day, at different times.
  const texts = areDays ? days.map(String) : oneMoment(labels)
  const levels = [...new Set(texts)]
  const keys = areDays ? levels.map((day) => [Number(day)]) : keysOf(levels)
  if (!keys || new Set(keys.map(String)).size < levels.length) return null
  const inOrder = [...keys.keys()].sort((a, b) => compare(keys[a]!, keys[b]!))
  const places = new Map(inOrder.map((level, place) => [levels[level], place]))
  return texts.map((text) => places.get(text)!)
}

function compare(a: number[], b: number[]): number {
  const i = a.findIndex((value, i) => value !== b[i])
  return i < 0 ? 0 : a[i]! - b[i]!
}

/** For each label numbers that grow with its place, the first that differs counting. A label that says nothing comes after the entry. */
function keysOf(labels: string[]): number[][] | null {
  const moments = labels.map(readMoment)
  const words = moments.filter(({ span, phase }) => span === null && phase !== null)
  const bare = moments.filter(({ span, phase }) => span === null && phase === null)
  const isUnclear =
    (bare.some(({ number }) => number === null) &&
      (bare.length > 1 || words.some(({ phase }) => phase! > ENTRY))) ||
    (moments.some(({ span }) => span) &&
      (bare.length > 1 || words.some(({ phase }) => ANYWHERE.includes(phase!))))
  if (isUnclear) return null
  // "Sessão 1 pós" comes before "sessão 2 pré", but "pré 2" before "pós 1".
  const isNumbered = bare.length === 0 && labels.every((label) => /\d.*\p{L}/u.test(label))
  return moments.map(({ span, phase, number }) => {
    const word = phase ?? ENTRY + 0.5
    return [span ?? 0, ...(isNumbered ? [number ?? 0, word] : [word, number ?? 0])]
  })
}

/** Numbers that grow with the dates, also for "ses-20240428"; null for all where a label is none. */
export function dates(labels: string[]): Numbers {
  const none = labels.map(() => null)
  // Thousands of other texts show with the first few.
  if (labels.length > SOME && dates(labels.slice(0, SOME)).includes(null)) return none
  if (labels.length === 0 || labels.some((label) => label.length > LONGEST_MOMENT)) return none
  const texts = labels.map((label) =>
    MONTHS.reduce(
      (text, month, i) => text.replace(month, `m${i + 1}`),
      plain(label)
        .replace(/[t ]+\d+:\d\d.*$/, '')
        .replace(/^(?:.*\D)?((?:19|20)\d\d)(\d\d)(\d\d)$/, '$1-$2-$3'),
    ).replace(/( del? |[-/., ])+/g, '-'),
  )
  const form = DATES.find((form) => texts.every((text) => form.test(text)))
  if (!form) return none
  const parts = texts.map((text) => form.exec(text)!.groups!)
  // The day comes first in "04/05/2024", unless somewhere only the month can.
  const isMonthFirst = parts.some(({ month }) => Number(month) > 12)
  const found = parts.map(({ year, month, day = '1' }) => {
    const [monthOf, dayOf] = (isMonthFirst ? [day, month] : [month, day]).map(Number) as [number, number]
    const century = year!.length > 2 ? 0 : Number(year) < 69 ? 2000 : 1900
    return monthOf > 12 || dayOf > 31 ? null : Date.UTC(Number(year) + century, monthOf - 1, dayOf)
  })
  return found.includes(null) ? none : found
}

/** A registry's "baseline_arm_1" and "baseline_arm_2" are one moment, and its "pr_arm_1" is "pré", without the accent. */
function plain(label: string): string {
  const text = label.trim().toLowerCase().replaceAll('_', ' ').normalize('NFC')
  return text
    .replace(/^pr(?= arm \d)/, 'pré')
    .replace(/^ps(?= arm \d)/, 'pós')
    .replace(/ arm \d+$/, '')
}

/** "1 ano e 6 meses", "2a semana" and "Mês 18" in days, and the text with "#" for them. */
function spanIn(text: string): { span: number | null; rest: string } {
  for (const form of [BEHIND, IN_FRONT]) {
    const found = [...text.matchAll(form)]
    if (found.length === 0) continue
    const days = found.reduce((sum, { groups }) => {
      const { days } = UNITS.find(({ word }) => word.test(groups!.unit!))!
      return sum + days * decimal(groups!.number!)
    }, 0)
    const rest = text.replace(form, '#')
    const isBefore = form === BEHIND && /# (antes|before|prior|pr[eé])(?!\p{L})/u.test(rest)
    return { span: isBefore ? -days : days, rest }
  }
  return { span: null, rest: text }
}

/** The first one, or what "segunda" counts, "b" among letters and "III" among numerals. */
function numberIn(text: string): number | null {
  const [, before, digits] = /^(\D*)(\d+(?:[.,]\d+)?)(?![\d/]|[.,]\d)/.exec(text) ?? []
  if (digits) return before === '-' ? -decimal(digits) : decimal(digits)
  if (/\d/.test(text)) return null
  const ordinal = ORDINALS.findLast(({ word }) => word.test(text))
  if (ordinal) return ordinal.value
  const last = /(\p{L}*)[^\p{L}#]*$/u.exec(text)![1]!
  if (ROMAN.includes(last)) return ROMAN.indexOf(last) + 1
  return /^[a-d]$/.test(last) ? last.charCodeAt(0) - 96 : null
}

function decimal(text: string): number {
  return Number(text.replace(',', '.').replace('\u2212', '-'))
}
