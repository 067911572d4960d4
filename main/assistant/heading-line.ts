import {
  describesVariables,
  hasUsualName,
  identifiesPeople,
  isHeadingOfPeople,
  isOrdinary,
  lettersOf,
  mayNameSomebody,
} from '../privacy'
import { hasDigit, isDoubtful, isNumber, isOwn, isValue, patternOf, RECORD, SEX } from './heading-cells'
import { type Column, everybodyAmong, peopleAmong } from './heading-names'

/** As far down a table is looked at. */
export const ROWS_BELOW = 50
/** And as far to the right, and into a cell: some hold whole documents. */
const MAX_COLUMNS = 60
const MAX_TEXT = 200
/** Nothing is told of headings further right, nor do they stand in the starts of lines that are. */
const MAX_HEADINGS = 300
/** A line that would stand on top of a list without headings so often is none of headings. */
const MOST_CHANCE = 0.1

const MISSING = /^(n\/?a|nan|null|nil|none|#.*|[.?*-]*)$/i

/** As some tables have below each heading. */
const UNIT =
  /^([([].*[)\]]|m?s|min|h|k?g|[cmk]?m|[cdm]?l|bpm|mmHg|k?Pa|k?N|Nm|W|[km]?Hz|[mµu]?V|%|°C?|\p{L}+\/\p{L}+|anos|años|years)$/iu

/**
 * What a table's first line calls its columns, null for one that may be called after somebody; null where it names none. Many
 * lists have no headings, and devices begin with the patient: there this line says who people are. So the lines below have to show it.
 */
export function headingsOf(line: string[], below: string[][]): (string | null)[] | null {
  const columns = columnsOf(
    line.map(startOf),
    below.map((row) => row.map(startOf)),
  )
  if (!columns || !isHeadingLine(columns)) return null
  const people = peopleAmong(columns)
  if (holdsRecord(columns, people)) return null
  const steps = stepsAmong(columns)
  const doubtful = columns.filter((column) => isDoubtful(column.heading) && !steps.includes(column))
  const held = new Set([...everybodyAmong(columns, people), ...doubtful])
  return columns.map((column) => (held.has(column) ? null : column.heading))
}

/** Whether a day or a code is a patient's: any beside somebody's name, and alone one that is written as "HC-3580". */
function holdsRecord(columns: Column[], people: Column[]): boolean {
  const isSomebodyNamed = people.some(({ heading }) => mayNameSomebody(heading))
  const records = columns.map(({ heading }) => heading).filter((text) => RECORD.test(text) || isOwn(text))
  return isSomebodyNamed ? records.length > 0 : records.length === 1 && /[^\p{L}\d]/u.test(records[0]!)
}

/** Whether a first line that names no columns may tell who somebody is. */
export function mayTellWho(line: string[]): boolean {
  const cells = line.map(startOf)
  return cells.some(
    (cell) => !isNumber(cell) && (isDoubtful(cell) || identifiesPeople(cell) || mayNameSomebody(cell)),
  )
}

/** Null for lines of other widths than the first. */
function columnsOf(cells: string[], below: string[][]): Column[] | null {
  const rows = below
    // Some files repeat their headings, on each page or beside descriptions.
    .filter((row) => row.filter((cell, i) => cell && cell === cells[i]).length < 2)
    .filter((row) => !row.every((cell) => !cell || UNIT.test(cell)))
    .filter((_, i, all) => i > 1 || !all.slice(0, i + 1).every((row) => goOnAsHeadings(row, all.slice(2))))
  // A blank at a line's end may be left out, and a comma in a remark adds a cell.
  const alike = rows.filter((row) => row.length === cells.length || widthOf(row) === widthOf(cells))
  if (alike.length * 2 <= rows.length) return null
  const headings = cells.slice(0, MAX_HEADINGS)
  const owns = ownPartsOf(headings)
  return headings.map((heading, i) => ({
    heading,
    own: owns[i]!,
    values: i < MAX_COLUMNS ? alike.map((row) => row[i] ?? '').filter((value) => !MISSING.test(value)) : [],
  }))
}

/** Whether a line has words above numbers, as where headings have two lines: "score" above "mean" above 3.2. */
function goOnAsHeadings(line: string[], below: string[][]): boolean {
  const areNumbers = (i: number) => below.every((row) => !row[i] || isNumber(row[i]))
  return (
    below.length > 0 &&
    line.every((cell) => !cell || isOrdinary(cell)) &&
    line.some((cell, i) => cell && areNumbers(i))
  )
}

function ownPartsOf(headings: string[]): string[] {
  const parts = headings.map((heading) => new Set(lettersOf(heading)))
  const times = new Map<string, number>()
  for (const word of parts.flatMap((words) => [...words])) times.set(word, (times.get(word) ?? 0) + 1)
  return parts.map((words) => {
    const own = [...words].filter((word) => times.get(word) === 1)
    return own.length < words.size ? own.join(' ') : ''
  })
}

function isHeadingLine(columns: Column[]): boolean {
  const filled = columns.filter(({ values }) => values.length)
  const named = filled.filter(({ heading }) => heading)
  // Only row names go without a heading.
  if (filled.length - named.length > 1) return false
  const steps = stepsAmong(columns)
  const others = columns.filter((column) => !steps.includes(column))
  if (others.some(({ heading }) => isValue(heading)) || isForm(columns)) return false
  const headings = columns.map(({ heading }) => heading)
  if (headings.some((heading) => describesVariables(heading, headings))) return true
  const chances = named.filter((column) => others.includes(column)).map(chanceOf)
  return chances.reduce((product, chance) => product * chance, steps.length ? 0.05 : 1) <= MOST_CHANCE
}

/**
 * Numbers, days or times that rise from left to right, evenly or long enough, as hardly a row of values has them: doses, wells,
 * months. Of years two do above what are none.
 */
function stepsAmong(columns: Column[]): Column[] {
  const steps = columns.filter(({ heading }) => /^\d[\d.,:/-]*%?$/.test(heading))
  const areYears = steps.every(({ heading, values }) => isYear(heading) && !values.every(isYear))
  const doRise = READINGS.some((read) => {
    const places = steps.map(({ heading }) => read(heading))
    const gaps = places.slice(1).map((place, i) => place - places[i]!)
    // Months differ in length.
    const areEven = gaps.every((gap) => Math.abs(gap - gaps[0]!) <= 0.15 * gaps[0]!)
    return gaps.every((gap) => gap > 0) && (areYears || gaps.length > 2 || (gaps.length > 1 && areEven))
  })
  return steps.length > 1 && (areYears || steps.length < columns.length) && doRise ? steps : []
}

const isYear = (text: string) => /^(18|19|20)\d\d$/.test(text)
const dayOf = (date: string) => Math.round(Date.parse(date) / 86_400_000)
const READINGS = [
  (number: string) => Number(number.replace(',', '.').replace('%', '')),
  (time: string) => Number(time.replace(/:(\d\d)/, '.$1').replace(':', '')),
  dayOf,
  (date: string) => dayOf(date.replace(/^(\d+)\D(\d+)/, '$2/$1')),
]

function startOf(cell: string): string {
  return cell.trim().slice(0, MAX_TEXT)
}

/** Without empty cells at the end. */
function widthOf(cells: string[]): number {
  return cells.findLastIndex(Boolean) + 1
}

/** Roughly how often a line of the list itself would differ so much from the others in this column. */
function chanceOf({ heading, values }: Column): number {
  const isName = mayNameSomebody(heading)
  if (values.every(isNumber)) return isName ? 0.3 : 0.05
  // What somebody chose of several is written below its own name.
  if (!isName && values.every((value) => value === heading)) return 1
  if (values.includes(heading) || SEX.test(heading)) return 20
  // "Maria Souza" above "Rui Lima", and "P-01" above "P-02".
  if (isName && values.filter(mayNameSomebody).length * 2 > values.length) return 20
  if (hasDigit(heading) && values.map(patternOf).includes(patternOf(heading))) return 20
  if (values.every(hasDigit)) return isName || hasDigit(heading) ? 0.3 : 0.05
  // Nobody is called "Nome".
  if (isHeadingOfPeople(heading) && values.some(hasUsualName)) return 0.05
  return Math.min(chanceOfNew(heading, values), chanceOfNew(writingOf(heading), values.map(writingOf)))
}

/** How often one more of these would be none of them: as often as they have been new of late. */
function chanceOfNew(one: string, others: string[]): number {
  if (others.includes(one)) return 1
  const times = new Map<string, number>()
  for (const other of others) times.set(other, (times.get(other) ?? 0) + 1)
  const once = [...times.values()].filter((n) => n === 1).length
  return (once + 1) / (others.length + 1)
}

/** "trial_type" and "type" are written otherwise than "Face". */
function writingOf(text: string): string {
  return text.includes('_') ? '_' : /^\p{Ll}/u.test(text) ? 'a' : 'A'
}

/** Labels and values in turn, as in "Paciente:;Maria;Sexo:;F", or one below the other. */
function isForm(columns: Column[]): boolean {
  const asks = columns.some(({ heading }, i) => {
    const beside = columns[i + 1]?.heading ?? ''
    return heading.endsWith(':') && identifiesPeople(heading) && beside !== '' && !beside.endsWith(':')
  })
  // "Paciente" and "controle" stand below "Grupo" again and again, and "PAC01" is a code.
  const { heading: first, values } = columns[0]!
  const isLabel = (value: string) => isHeadingOfPeople(value) && !hasDigit(value)
  const once = values.filter((value) => values.indexOf(value) === values.lastIndexOf(value))
  return asks || (first !== '' && once.filter(isLabel).length > 1)
}
