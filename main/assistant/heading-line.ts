import {
  canBeName,
  canBeNamesake,
  describesVariables,
  explainedAmong,
  hasUsualName,
  identifiesPeople,
  isCapitalized,
  isHeadingOfPeople,
  isNameAlone,
  isOrdinary,
  isUnknown,
  lettersOf,
  mayNameSomebody,
  mayNameTest,
  readsLikeName,
  speaksOfPeople,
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
  const people = peopleAmong(columns)
  if (holdsRecord(columns, people)) return null
  const steps = stepsAmong(columns)
  const doubtful = columns.filter((column) => isDoubtful(column.heading) && !steps.includes(column))
  const strangers = doubtful.length
    ? columns.filter(({ heading }) => isUnknown(heading))
    : strangersAmong(columns, people)
  const named = new Set([...people, ...strangers])
  const held = new Set([...named, ...doubtful, ...namesakesOf(named, columns), ...loneAmong(columns)])
  return columns.map((column) => (held.has(column) ? null : column.heading))
}

/**
 * Unknown words that are written as names, above numbers: no more than there are usual names beside them, or one alone where most
 * words have no capital. Of more the table may count species.
 */
function strangersAmong(columns: Column[], people: Column[]): Column[] {
  const words = columns.filter(
    (column) => /^\p{L}+$/u.test(column.heading) && !people.includes(column) && !mayNameTest(column.heading),
  )
  const capitalized = words.filter(({ heading }) => isCapitalized(heading))
  // "QoL" abbreviates.
  const strangers = capitalized.filter(
    ({ heading, values }) => isUnknown(heading) && !/\p{Ll}\p{Lu}/u.test(heading) && values.every(isNumber),
  )
  const small = words.filter(({ heading }) => !/^\p{Lu}/u.test(heading))
  const isAlone = strangers.length === 1 && small.length * 2 > words.length - 1
  const named = people.filter(({ heading }) => hasUsualName(heading))
  if (isAlone || strangers.length <= named.length) return strangers
  return named.length ? strangers.filter(({ heading }) => readsLikeName(heading)) : []
}

/** Unknown words that may be names among known ones, as "Lachmann" beside "Alter". Of many the table may count species. */
function loneAmong(columns: Column[]): Column[] {
  const explained = explainedAmong(columns.map(({ heading }) => heading))
  const unknown = columns.filter(
    ({ heading }) => /^\p{Lu}\p{Ll}+$/u.test(heading) && isUnknown(heading) && !explained.includes(heading),
  )
  const found = unknown.filter(({ heading }) => readsLikeName(heading))
  return found.length < 3 && unknown.length * 2 < columns.length ? found : []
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
    (cell) => !NUMBER.test(cell) && (isDoubtful(cell) || identifiesPeople(cell) || mayNameSomebody(cell)),
  )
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

/** "Price" and "Page", where most headings begin with a small letter. */
function writtenAsNames(columns: Column[]): Column[] {
  const words = columns.filter(({ heading }) => /^\p{L}/u.test(heading))
  const small = words.filter(({ heading }) => /^\p{Ll}/u.test(heading))
  const names = words.filter(
    ({ heading }) => isCapitalized(heading) && canBeName(heading) && !mayNameTest(heading),
  )
  return names.length > 1 && small.length * 2 >= words.length ? names : []
}

/** "EVA basal" isn't Eva's. */
const SCALE = /(?<!\p{L})(EVA|SARA)(?!\p{L})/u

/** Columns called after somebody, and those that are people's by the company that they keep. */
function peopleAmong(columns: Column[]): Column[] {
  const explained = explainedAmong(columns.map(({ heading }) => heading))
  const written = writtenAsNames(columns)
  const found = columns.filter(
    (column) => says(column, mayNameSomebody) || isNameAlone(column.heading) || written.includes(column),
  )
  const sure = found.filter(({ heading }) => !explained.includes(heading) && !SCALE.test(heading))
  // "Simon" is no test beside "Maria".
  const named = sure.length
    ? found.filter((column) => sure.includes(column) || hasUsualName(column.heading))
    : []
  // The names of rows stand apart from the numbers beside them.
  const strange = sure.length ? columns : columns.filter(({ heading }) => !explained.includes(heading))
  const numeric = strange.filter(({ values }) => values.every(isNumber))
  const others = strange.filter((column) => !numeric.includes(column))
  const company = [numeric, others].map(companyIn).filter((some) => standTogether(some, columns))
  return [...named, ...company.flat()]
}

/**
 * Columns headed and filled as people's are: "Beck" beside "Souza" is somebody, but not beside "idade" and "Hamilton". Of many words
 * in a row some are taken for names.
 */
function namesakesOf(people: Set<Column>, columns: Column[]): Column[] {
  const frames = new Map(columns.map((column) => [column, frameOf(column)]))
  // Among names alone, "Raven" is no test.
  const areMost = 3 * people.size > 2 * columns.length
  // "Idade" stays one's age, but "wert_knoblauch" beside "wert_weber" is somebody's, and so is "Hiver" where all others are.
  const areNearlyAll = (columns.length - 1 - people.size) * 3 <= people.size
  const strange = columns.filter(
    (column) =>
      people.has(column) ||
      column.own ||
      (areNearlyAll && column !== columns[0]) ||
      !isOrdinary(column.heading),
  )
  const others = strange.filter((column) => !people.has(column))
  return others.filter((column) => {
    const written = strange.filter((one) => one !== column && frames.get(one) === frames.get(column))
    const beside = written.filter((one) => people.has(one))
    if (beside.length * 4 < written.length) return false
    const alike = beside.filter((one) => areAlike([one, column])).length
    // Beside two, whatever a column is called names one more.
    const isWritten = /^\p{Lu}|[ _]/u.test(column.heading) || isUnknown(column.heading)
    const isCrowded = alike > 1 && !mayNameTest(column.heading) && isWritten
    // The first column mostly numbers the rows.
    const isAmongThem = areMost && column !== columns[0] && beside.length > 0
    return isCrowded || isAmongThem || (alike > 0 && says(column, canBeNamesake))
  })
}

/** "score_a" of "score_ksmith", "A. Aa" of "H. Prado", and "Aa" of "O'Hara" and "McCoy". */
function frameOf({ heading, own }: Column): string {
  return own
    ? own
        .split(' ')
        .reduce((text, word) => text.replace(word, patternOf), heading)
        .replace(/\d+/g, '0')
    : patternOf(heading)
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
  const areInitials = some.length > 1 && headings.every((heading) => /^\p{Lu}{2,3}$/u.test(heading))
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
    .replace(/(?<!\p{L})(O['’]|Ma?c)(?=\p{Lu}\p{Ll})/gu, '')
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

const SEX = /^([fm]|fem\p{L}*|masc\p{L}*|(fe)?male|mujer|hombre|[男女])$/iu
const NUMBER = /^[+-]?[\d.,\s]*\d[\d.,\s]*(e[+-]?\d+|%)?$/i

/** What tells of one person or day, in a text or alone. */
const OWN = [
  /\S+@\S+|\p{L}+\^\p{L}+/u,
  // Dates, with the month in letters too, and times.
  /(?<!\d)\d{1,2}([/.-])\d{1,2}\1(19|20)?\d\d(?!\d)|(19|20)\d\d([/.-])\d{1,2}\4\d{1,2}(?!\d)/,
  /\d{1,2}[\s.-]*(de\s+)?\p{L}{3,}\.?[\s.-]*(de\s+)?(19|20)\d\d(?!\d)|\d-\p{L}{3,}-\d\d|\p{L}{3,}\s\d{1,2},\s*(19|20)\d\d/u,
  /(\d+\s*[年月日]\s*)+/u,
  /^\d{1,2}:\d\d(:\d\d)?/,
  // Telephones, documents and records, but not genes and samples as "rs1800497" and "GSM1234567".
  /(?<!\b(rs|cg|ENS\p{Lu}+|GS[EM]|[DES]RR|[NX][MR]_))(?<!\d)\d{7,}|\d{3}[\s.-]+\d{3}[\s.-]*\d+|\d{3}-\d\d-\d{4}/u,
  // "Ôàìèëèÿ", what Russian, Greek or Japanese look like where their encoding isn't known: somebody else may read them.
  /[\x80-\xffŒœŠšŽžŸƒˆ˜€‚„…†‡‰‹›‘’“”•–—™]{3,}/,
]

/** "HC-3580" and "HC0048213", but not "PIB 2019". */
const RECORD = /^\p{Lu}{1,5}([\s.:#nº°-]+(?!(19|20)\d\d$)\d{4,}|\d{5,})$/u

function isDoubtful(cell: string): boolean {
  return OWN.some((pattern) => pattern.test(cell))
}

/** Whether a cell answers who or when, and asks nothing. */
function isValue(cell: string): boolean {
  const [label = '', value = ''] = cell.split(/[:=：]|\s(?=\d{5,}$)/).map((part) => part.trim())
  // "Subject: J. Whitcombe", but not "Mother: EPDS".
  const isNamed = speaksOfPeople(label) && isUnknown(value) && lettersOf(value).some(isCapitalized)
  // "Paciente: Maria", "Prontuário 48213" and "Sexo: F", but not "Sintomas (choice=Febre)".
  const isAnswer =
    value !== '' && (identifiesPeople(label) || isNamed || SEX.test(value) || hasUsualName(value))
  return isAnswer || NUMBER.test(cell) || isOwn(cell)
}

/** Whether a cell is nothing but a day, an address or a number of somebody's. */
function isOwn(cell: string): boolean {
  const rest = OWN.reduce((text, pattern) => text.replace(pattern, ''), cell)
  return rest !== cell && !/\p{Ll}{2}|\p{Lu}{6}/u.test(rest)
}

function isNumber(text: string): boolean {
  return NUMBER.test(text)
}

function hasDigit(text: string): boolean {
  return /\d/.test(text)
}
