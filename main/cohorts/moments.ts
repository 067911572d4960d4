import words from '../../r-library/lib/data/moment-words.tsv?raw'

/** What a label tells of the moment that it stands for, as cards read it: see moments.R and the cases of both. */
export interface Moment {
  /** In days since whatever was done to people; below 0 before it. */
  span: number | null
  /** Of these below, such as "pré". */
  phase: number | null
  number: number | null
}

type Numbers = (number | null)[]

const WORDS = words
  .trimEnd()
  .split('\n')
  .map((line) => line.split('\t') as [kind: string, value: string, pattern: string])
const patterns = <T>(kind: string, make: (pattern: string, value: number) => T) =>
  WORDS.flatMap(([of, value, pattern]) => (of === kind ? [make(pattern, Number(value))] : []))

const SCREENING = 1
export const ENTRY = 2
const AFTER = 4
const DISCHARGE = 6
const FOLLOW_UP = 7
const PHASES = patterns('phase', (words, value) => ({
  value,
  pattern: new RegExp(`(?<!\\p{L})(${words})`, 'u'),
}))
const ORDINALS = patterns('ordinal', (words) => new RegExp(`(?<!\\p{L})(${words})(?!\\p{L})`, 'u'))
const MONTHS = patterns('month', (words) => new RegExp(`(?<!\\p{L})(${words})\\p{L}*`, 'u'))
const ROMAN = ['i', 'ii', 'iii', 'iv', 'v', 'vi']

const SECONDS_OF_A_DAY = 86_400
const NUMBER = '(\\d+(?:[.,]\\d+)?)'
/** "3-month", but "V2-M12" and "visita 2 - dia 14" have the unit before its number. */
const HYPHEN = '\\s*(?:-\\s*(?!\\p{L}+\\s*\\d))?'
/** Of days, -7 comes before 0. */
const SIGNED = /((?:^-)?\d+(?:[.,]\d+)?)/
const UNITS = patterns('seconds', (words, seconds) => ({
  days: seconds / SECONDS_OF_A_DAY,
  behind: new RegExp(`${NUMBER}${HYPHEN}(?:${words})(?!\\p{L})`, 'gu'),
  inFront: new RegExp(`(?<!\\p{L})(?:${words})(?:\\s*|\\s+[-\u2212])${NUMBER}(?![\\d.,])`, 'gu'),
}))
const ORDINAL_OF_UNIT = /(?<=\d)(st|nd|rd|th|er|[oaºª°]) +(?=sem|we|m[eê]s|mo|d[ií]a|da|a[nñ]o|y|h)/gu
const EARLIER = /(^|[ (])[-\u2212]\d|(?<!\p{L})(antes|before|prior)(?!\p{L})|\d\s*\p{L}+ pr[eé](?!\p{L})/u

/** Their parts once blanks and marks are hyphens and months by name are m1 to m12. "dmy" may also be read as "mdy". */
const DATES: [RegExp, string][] = [
  [/^(\d{4})-m?(\d+)-(\d+)$/, 'ymd'],
  [/^(\d+)-m?(\d+)-(\d{4}|\d\d)$/, 'dmy'],
  [/^m(\d+)-(\d+)-(\d{4})$/, 'mdy'],
  [/^(\d{4})-m?(\d+)$/, 'ym'],
  [/^m?(\d+)-(\d{4})$/, 'my'],
  [/^m(\d+)-(\d\d)$/, 'my'],
]
/** Longer texts are reports. */
export const LONGEST_MOMENT = 80
const SOME = 5

/** Whether a column's key is that of visits, or of times since something, whose mere numbers grow. */
export function isHeadingOf(what: 'visits' | 'times', key: string): boolean {
  return patterns(what, (words) => new RegExp(words)).some((words) => words.test(key))
}

export function readMoments(labels: string[]): Moment[] {
  const texts = labels.map((label) =>
    label
      .toLowerCase()
      .replaceAll('_', ' ')
      .replace(/ arm \d+$/, ''),
  )
  return texts.map((text) => {
    const phase = phaseOf(text)
    const number = /\d[.,]\d/.test(text) ? null : wholeNumber(text)
    return { span: spanOf(text), phase, number: number ?? (phase === ENTRY ? 0 : null) }
  })
}

/** Numbers that grow with the dates, also for "ses-20240428"; null for all where a label is none. */
export function dates(labels: string[]): Numbers {
  const isLong = labels.some((label) => label.length > LONGEST_MOMENT)
  return isLong
    ? labels.map(() => null)
    : datesOf(
        labels.map((label) =>
          label
            .toLowerCase()
            .replaceAll('_', ' ')
            .replace(/^(?:.*\D)?((?:19|20)\d\d)\D?(\d\d)\D?(\d\d)$/, '$1-$2-$3'),
        ),
      )
}

/** Whether each of these labels says when something was: "pré", "6 meses", "12/03/2024". */
export function isMoment(labels: string[]): boolean {
  const allDo = (labels: string[]) => {
    if (labels.some((label) => label.length > LONGEST_MOMENT)) return false
    const texts = labels.map((label) => label.toLowerCase())
    return [texts.map(phaseOf), texts.map(spanOf), datesOf(texts)].some((told) => !told.includes(null))
  }
  // Thousands of people's codes show with the first few that they don't.
  return allDo(labels.slice(0, SOME)) && allDo(labels)
}

/** Moments as each is first written: "Basal" and "basal" are one, and so are "12 meses", "12 m" and "1 ano". */
export function oneMoment(labels: string[]): string[] {
  const first = new Map<string, string>()
  return labels.map((label) => {
    const key = keyOfMoment(label.trim().toLowerCase())
    if (!first.has(key)) first.set(key, label)
    return first.get(key)!
  })
}

function keyOfMoment(text: string): string {
  const span = spanOf(text)
  const rest = UNITS.reduce(
    (rest, { behind, inFront }) => rest.replace(behind, '#').replace(inFront, '#'),
    text,
  )
  const key = span === null ? text : `${rest.replace(/[^\p{L}\p{N}#]+/gu, ' ')} ${span.toPrecision(6)}`
  return key.normalize('NFD').replace(/\p{M}/gu, '')
}

/** The labels' places in time, from 0 on; null where nothing tells them, or not all apart. */
export function placesInTime(labels: string[]): number[] | null {
  const texts = oneMoment(labels).map((label) => label.toLowerCase())
  const levels = [...new Set(texts)]
  const keys = orderInTime(levels) ?? levels.map((text) => [/\d.*\D\d/.test(text) ? null : wholeNumber(text)])
  if (keys.flat().includes(null) || new Set(keys.map(String)).size < levels.length) return null
  const sorted = levels.map((_, i) => i).sort((a, b) => compare(keys[a]!, keys[b]!))
  const places = new Map(sorted.map((level, place) => [levels[level]!, place]))
  return texts.map((text) => places.get(text)!)
}

function compare(a: Numbers, b: Numbers): number {
  const i = a.findIndex((value, i) => value !== b[i])
  return i < 0 ? 0 : a[i]! - b[i]!
}

/** For each text numbers that grow with its place, the first that differs counting; null where nothing tells all. */
function orderInTime(levels: string[]): number[][] | null {
  const texts = levels.map((text) => text.replaceAll('_', ' '))
  const spans = texts.map(spanOf)
  const phases = texts.map(phaseOf)
  let isFirst = texts.map((_, i) => spans[i] === null && [SCREENING, ENTRY].includes(phases[i]!))
  // Beside times and follow-ups, the one visit that is neither comes first, and so do "pós" and a discharge after an entry.
  const others = texts.flatMap((_, i) =>
    !isFirst[i] && spans[i] === null && phases[i] !== FOLLOW_UP ? [i] : [],
  )
  const isBeside = others.length > 0 && others.length < isFirst.filter((first) => !first).length
  if (isBeside && phases.includes(null) && !spans.includes(0)) {
    const isOne = others.length === 1 && phases[others[0]!] === null && !phases.includes(ENTRY)
    if (isOne) phases[others[0]!] = ENTRY
    if (isOne || others.every((i) => [AFTER, DISCHARGE].includes(phases[i]!)))
      for (const i of others) isFirst[i] = true
  }
  const none = texts.map(() => false)
  // Of "sessão 1 pré" and "sessão 2 pré" the latter isn't before "sessão 1 pós".
  if (isFirst.filter(Boolean).length > 1 && !phases.includes(null)) isFirst = none
  if (spans.some((span) => span !== null && span < 0)) {
    for (const i of texts.keys()) if (isFirst[i]) spans[i] = 0
    isFirst = none
  }
  const ofRest = <T>(values: T[]) => values.filter((_, i) => !isFirst[i])
  const rest = ofRest(texts)
  const readings = [
    datesOf(rest),
    ofRest(spans),
    numbersOf(rest),
    meaningsOf(rest, ofRest(phases), ofRest(spans)),
    // Beside a baseline, one visit needs no order.
    rest.map(() => (rest.length === 1 && texts.length > 1 ? 0 : null)),
  ]
  const values = readings.find((values) => !values.includes(null))?.values()
  if (!values) return null
  return texts.map((_, i) => {
    const phase = phases[i] ?? 0
    return isFirst[i] ? [0, phase, phase] : [1, values.next().value!, phase]
  })
}

/** The last phase that a text names: "pré" and "pós" stand before other words. */
function phaseOf(text: string): number | null {
  return PHASES.findLast(({ pattern }) => pattern.test(text))?.value ?? null
}

/** Grows from "pré 1" over "pré 2" to "pós 1", or from "sessão 1 pré" over "sessão 1 pós" to "sessão 2 pré". */
function meaningsOf(texts: string[], phases: Numbers, spans: Numbers): Numbers {
  const isNumbered = texts.every((text, i) => spans[i] === null && /\d.*\p{L}/u.test(text))
  const found = texts.map((text, i) => {
    const phase = phases[i]!
    if (phase === null) return null
    const number = spans[i] ?? firstNumber(text) ?? 0
    return isNumbered ? 10 * number + phase : 1e6 * phase + number
  })
  return new Set(found).size < texts.length ? texts.map(() => null) : found
}

/** Null for all when one of them is no date. The day comes first in "04/05/2024", unless somewhere only the month can. */
function datesOf(texts: string[]): Numbers {
  const none = texts.map(() => null)
  // Thousands of other texts show with the first few.
  if (texts.length > SOME && datesOf(texts.slice(0, SOME)).includes(null)) return none
  const written = texts.map((text) =>
    MONTHS.reduce(
      (rest, month, i) => rest.replace(month, `m${i + 1}`),
      text.replace(/[t ]+\d+:\d\d.*$/, ''),
    ).replace(/( del? |[-/., ])+/g, '-'),
  )
  const [form, order] = DATES.find(([form]) => written.every((text) => form.test(text))) ?? []
  if (!form || !order || texts.length === 0) return none
  const parts = written.map((text) => form.exec(text)!.slice(1).map(Number))
  const isMonthFirst = order === 'dmy' && parts.some((part) => part[1]! > 12)
  const places = [...'ymd'].map((letter) => (isMonthFirst ? 'mdy' : order).indexOf(letter))
  const found = parts.map((part) => places.map((place) => part[place] ?? 1) as [number, number, number])
  if (found.some(([, month, day]) => month > 12 || day > 31)) return none
  return found.map(([year, month, day]) => {
    const century = year < 69 ? 2000 : year < 100 ? 1900 : 0
    return 372 * (year + century) + 31 * month + day
  })
}

/** "1 ano e 6 meses", "2a semana" and "Mês 18" in days, and "-1 mês" or "1 mês antes" below 0. 0 needs no unit. */
function spanOf(label: string): number | null {
  const text = label.replace(ORDINAL_OF_UNIT, ' ')
  const sumBy = (where: 'behind' | 'inFront') =>
    UNITS.reduce((sum, unit) => {
      for (const [, number] of text.matchAll(unit[where])) sum += decimal(number!) * unit.days
      return sum
    }, 0)
  const span = sumBy('behind') || sumBy('inFront')
  if (span === 0) return /(?<![\d.,])0+(?![\d.,])/.test(text) ? 0 : null
  return EARLIER.test(text) ? -span : span
}

/** The number in which alone the texts differ. */
function numbersOf(texts: string[]): Numbers {
  const isSame = new Set(texts.map((text) => text.replace(SIGNED, '#'))).size === 1
  const found = texts.map(firstNumber)
  return isSame && !found.includes(null) ? found : texts.map(() => null)
}

function firstNumber(text: string): number | null {
  const found = SIGNED.exec(text)
  return found && decimal(found[1]!)
}

function decimal(text: string): number {
  return Number(text.replace(',', '.'))
}

/** The first one, or what "segunda" counts, "b" among letters and "III" among numerals. */
function wholeNumber(text: string): number | null {
  const digits = /\d+/.exec(text)
  if (digits) return Number(digits[0])
  const ordinal = ORDINALS.findLastIndex((words) => words.test(text))
  if (ordinal >= 0) return ordinal + 1
  const last = /(\p{L}*)[^\p{L}\p{N}]*$/u.exec(text)![1]!
  if (ROMAN.includes(last)) return ROMAN.indexOf(last) + 1
  return /^[a-z]$/.test(last) ? last.charCodeAt(0) - 96 : null
}
