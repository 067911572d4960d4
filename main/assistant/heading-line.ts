import {
  canBeName,
  hasUsualName,
  identifiesPeople,
  isHeadingOfPeople,
  isUnknown,
  lettersOf,
  mayNameSomebody,
} from '../privacy'

/** As far down a table is looked at. */
export const ROWS_BELOW = 50
/** And as far to the right, and into a cell: some hold whole documents. */
const MAX_COLUMNS = 60
const MAX_TEXT = 200
/** Nothing is told of headings further right, nor do they stand in the starts of lines that are. */
const MAX_HEADINGS = 300
/** A line that would stand on top of a list without headings so often is none of headings. */
const MOST_CHANCE = 0.1

/** As records and dates have, but not "PM2.5", "gdp_1990" and "rs429358". */
const OWN_NUMBER = /(?<![\p{L}\p{N}_./])\d{3}|(?<![\p{Ll}\d])\d{5}|\d-\p{L}+-\d/u

const MISSING = /^(n\/?a|nan|null|nil|none|#.*|[.?*-]*)$/i

/** As some tables have below each heading. */
const UNIT =
  /^([([].*[)\]]|m?s|min|h|k?g|[cmk]?m|[cdm]?l|bpm|mmHg|k?Pa|k?N|Nm|W|[km]?Hz|[mµu]?V|%|°C?|\p{L}+\/\p{L}+|anos|años|years)$/iu

interface Column {
  heading: string
  /** What other headings don't have: "ksmith" of "score_ksmith" beside "score_mjones". */
  own: string
  /** What stands below it, without what is missing. */
  values: string[]
}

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
  const company = peopleAmong(columns)
  const people = columns.filter((column) => company.includes(column) || says(column, mayNameSomebody))
  const others = columns.filter((column) => !people.includes(column))
  // Beside somebody's name "MRN 48213" and "9-Jul-44" are a patient's.
  if (people.length && others.some(({ heading }) => OWN_NUMBER.test(heading))) return null
  return columns.map((column) => (people.includes(column) ? null : column.heading))
}

/** Null for lines of other widths than the first. */
function columnsOf(cells: string[], below: string[][]): Column[] | null {
  const rows = below
    // Some files repeat their headings, on each page or beside descriptions.
    .filter((row) => row.filter((cell, i) => cell && cell === cells[i]).length < 2)
    .filter((row) => !row.every((cell) => !cell || UNIT.test(cell)))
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

function ownPartsOf(headings: string[]): string[] {
  const parts = headings.map((heading) => new Set(lettersOf(heading)))
  const times = new Map<string, number>()
  for (const word of parts.flatMap((words) => [...words])) times.set(word, (times.get(word) ?? 0) + 1)
  return parts.map((words) => [...words].filter((word) => times.get(word) === 1).join(' '))
}

function isHeadingLine(columns: Column[]): boolean {
  const filled = columns.filter(({ values }) => values.length)
  const named = filled.filter(({ heading }) => heading)
  // Only row names go without a heading.
  if (filled.length - named.length > 1) return false
  const steps = stepsAmong(columns)
  const others = columns.filter((column) => !steps.includes(column))
  if (others.some(({ heading }) => isValue(heading)) || isForm(columns)) return false
  const chances = named.filter((column) => others.includes(column)).map(chanceOf)
  return chances.reduce((product, chance) => product * chance, steps.length ? 0.05 : 1) <= MOST_CHANCE
}

/** Numbers or days that follow each other evenly, as hardly a row of values has them: years, doses, wells. */
function stepsAmong(columns: Column[]): Column[] {
  const steps = columns.filter(({ heading }) => /^\d[\d./-]*$/.test(heading))
  const isEven = READINGS.some((read) => {
    const places = steps.map(({ heading }) => read(heading))
    const step = places[1]! - places[0]!
    return step > 0 && places.every((place, i) => i === 0 || place - places[i - 1]! === step)
  })
  return steps.length > 2 && isEven ? steps : []
}

const dayOf = (date: string) => Math.round(Date.parse(date) / 86_400_000)
const READINGS = [Number, dayOf, (date: string) => dayOf(date.replace(/^(\d+)\D(\d+)/, '$2/$1'))]

/** The columns that are people's by the company that they keep; the names of rows stand apart from the numbers beside them. */
function peopleAmong(columns: Column[]): Column[] {
  const numeric = columns.filter(({ values }) => values.every(isNumber))
  const others = columns.filter((column) => !numeric.includes(column))
  return [numeric, others].map(companyIn).flatMap((some) => (standTogether(some, columns) ? some : []))
}

/** "JPR" beside "Inga", and then "Rose" beside both. */
function companyIn(columns: Column[]): Column[] {
  const isStranger = (column: Column) => says(column, isUnknown) || says(column, mayNameSomebody)
  return columns.some(isStranger)
    ? columns.filter((column) => isStranger(column) || says(column, canBeName))
    : []
}

function says({ heading, own }: Column, what: (text: string) => boolean): boolean {
  return what(heading) || what(own)
}

/**
 * Whether some columns are people's, their unusual names and initials included: half of all, which hold the same. Of many words
 * in a row some are taken for names, or else they are codes of species.
 */
function standTogether(some: Column[], all: Column[]): boolean {
  const headings = some.map(({ heading }) => heading)
  const areNames = some.filter((column) => says(column, mayNameSomebody)).length * 4 >= some.length
  const areInitials = headings.every((heading) => /^\p{Lu}{2,3}$/u.test(heading))
  const isHalf = some.length > 0 && some.length * 2 >= all.filter(({ heading }) => heading).length
  return isHalf && (areNames || areInitials) && areAlike(some)
}

/** Whether columns hold some of the same texts, or numbers of about one size. */
function areAlike(columns: Column[]): boolean {
  const filled = columns.map(({ values }) => values).filter((values) => values.length)
  const numbers = filled.map((values) => values.map((value) => Number(value.replace(',', '.'))))
  if (numbers.flat().some(Number.isNaN)) {
    return filled.every((values) => values.some((value) => filled[0]!.includes(value)))
  }
  const middles = numbers.map((own) => own.sort((a, b) => a - b)[own.length >> 1]!)
  const [least, most] = [Math.min(...middles), Math.max(...middles)]
  return most <= 3 * least || numbers.every((own) => own[0]! <= least && own.at(-1)! >= most)
}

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

function patternOf(text: string): string {
  return text
    .replace(/\p{Lu}+/gu, 'A')
    .replace(/\p{Ll}+/gu, 'a')
    .replace(/\d+/g, '0')
}

/** "trial_type" and "type" are written otherwise than "Face". */
function writingOf(text: string): string {
  return text.includes('_') ? '_' : /^\p{Ll}/u.test(text) ? 'a' : 'A'
}

/** Labels and values in turn, as in "Paciente:;Maria;Sexo:;F", or one below the other. */
function isForm(columns: Column[]): boolean {
  const headings = columns.map(({ heading }) => heading).filter(Boolean)
  const labels = headings.filter((heading) => heading.endsWith(':')).length
  return (labels > 0 && labels < headings.length) || columns[0]!.values.filter(isHeadingOfPeople).length > 1
}

const SEX = /^([fm]|fem\p{L}*|masc\p{L}*|(fe)?male|mujer|hombre|[男女])$/iu
const NUMBER = /^[+-]?[\d.,\s]*\d[\d.,\s]*%?$/
const VALUES = [
  NUMBER,
  /@|\p{L}\^\p{L}/u,
  // Dates, with the month in letters too, and times.
  /(?<!\d)\d{1,2}([/.-])\d{1,2}\1(19|20)?\d\d(?!\d)|(19|20)\d\d([/.-])\d{1,2}\4\d{1,2}(?!\d)/,
  /\d{1,2}[\s.-]*(de\s+)?\p{L}{3,}\.?[\s.-]*(de\s+)?(19|20)\d\d(?!\d)/u,
  /\d\s*[年月]/u,
  /^\d{1,2}:\d\d/,
  // Telephones, documents and records, but not variants of genes as "rs1800497".
  /(?<!\brs)(?<!\d)\d{7}|\d{3}[\s.-]+\d{3}[\s.-]*\d|\d{3}-\d\d-\d{4}/,
  // "Ôàìèëèÿ", what Russian, Greek or Japanese look like where their encoding isn't known: somebody else may read them.
  /[\x80-\xffŒœŠšŽžŸƒˆ˜€‚„…†‡‰‹›‘’“”•–—™]{3}/,
  // "idade:34", but not "preference.1:2".
  /^[^:=]*\p{L}[^:=\d]*:\s*\d+$/u,
]

function isValue(cell: string): boolean {
  const [label = '', value = ''] = cell.split(/[:=：]/).map((part) => part.trim())
  // "Paciente: Maria" and "Sexo: F", but not "Sintomas (choice=Febre)".
  const isAnswer = value !== '' && (identifiesPeople(label) || SEX.test(value) || hasUsualName(value))
  return isAnswer || VALUES.some((pattern) => pattern.test(cell))
}

function isNumber(text: string): boolean {
  return NUMBER.test(text)
}

function hasDigit(text: string): boolean {
  return /\d/.test(text)
}
