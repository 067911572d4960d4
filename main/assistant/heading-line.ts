import { isMissing } from '../../shared/missing'
import {
  accountsIn,
  asksWho,
  hasUsualName,
  holdsDay,
  isDay,
  isOwnWord,
  mayBeName,
  saysWhose,
} from '../privacy'

/** As far down a table is looked at, and into a cell: some hold whole documents. */
export const ROWS_BELOW = 50
const MAX_TEXT = 200

const NUMBER = /^[+-]?[.,]*\d[\d.,]*([eE][+-]?\d+)?$/
const YEAR = /^(18|19|20)\d\d$/
const MAIL = /^\S+@\S+$/
/** Mail addresses, telephones and long numbers, but not those of genes as "ENSG00000141510". */
const CONTACT = /@|(?<!\p{L}\d*|\d)\d{6}|(?<!\d)\d{2,4}[\s)-]+\d{3,5}[\s-]*\d{4}/u
/** What Russian, Greek or Chinese look like where their encoding isn't known: somebody else may read them. */
const GARBLED = /[\x80-\xffŒœŠšŽžŸƒˆ˜€‚„…†‡‰‹›‘’“”•–—™]{3}/
/** "ANA" and "AVA (cm2)", but not "ANA SOUZA". */
const ABBREVIATION = /^\p{Lu}{2,5}($| (?!\p{Lu}{2}))/u
/** "Yorrana" and "YORRANA", but not "MoCA". */
const ONE_NAME = /^(\p{Lu}[\p{L}'’-]*\p{Ll}|\p{Lu}{6,})$/u
/** "Maeve Okonkwo", "ACHTERBERG, Liesel", "J. Whitcombe" and "王小东". */
const FULL_NAME = /^(\p{Lu}(\.|[\p{L}'’-]+)(,?\s\p{Lu}(\.|[\p{L}'’-]+))+|\p{Lo}{2,4})$/u

interface Column {
  heading: string
  /** The one to the left. */
  before: string
  below: string[]
}

/**
 * What a table's first line calls its columns; null for a heading that stays here, because it holds a usual name, a day, a telephone or an
 * address, or answers who somebody is. Where a quarter of them hold names, the others may be rarer ones: only words of ours are told.
 */
export function headingsOf(line: string[], below: string[][]): (string | null)[] | null {
  const headings = line.map((heading) => heading.trim().slice(0, MAX_TEXT))
  // Some files repeat their headings on each page, and the first line below may explain them.
  const rows = below.filter((row, n) => {
    const repeated = row.filter((cell, i) => cell.trim() === headings[i]).length
    return repeated < (n === 0 ? 2 : headings.length)
  })
  const columns: Column[] = []
  let before = ''
  for (const [i, heading] of headings.entries()) {
    const below = rows.map((row) => row[i]?.trim() ?? '').filter((cell) => !isMissing(cell))
    columns.push({ heading, before, below })
    before = heading || before
  }
  if (rows.length === 0 || isRow(columns)) return null
  const areNames = mayTellWho(headings)
  const areDaily = columns.filter((column) => holdsDay(column.heading) && isAboveNumbers(column)).length > 2
  const stays = (column: Column) =>
    hasUsualName(column.heading) ||
    CONTACT.test(column.heading) ||
    (holdsDay(column.heading) && !areDaily) ||
    (areNames && !isOurs(column.heading)) ||
    isAnswer(column)
  return columns.map((column) => (column.heading && stays(column) ? null : column.heading))
}

/** Whether a first line may tell who people are: a quarter of it holds usual names, or several accounts that are made of them. */
export function mayTellWho(line: string[]): boolean {
  const words = line.filter((text) => text && !ABBREVIATION.test(text))
  const hasName = words.some((text) => hasUsualName(text))
  const names = hasName ? words.filter((text) => hasUsualName(text, true)).length : 0
  const accounts = new Set(words.flatMap(accountsIn)).size
  const most = Math.max(names, accounts > 1 ? accounts : 0)
  return (most > 0 && most * 4 >= words.length) || line.some((text) => GARBLED.test(text))
}

/**
 * Forms and lists have no headings. The first line of a list holds a number, a day or an address, or stands above texts alone and holds
 * names or what stands again below.
 */
function isRow(columns: Column[]): boolean {
  const areTexts = !columns.some(isAboveNumbers)
  const areNames = mayTellWho(columns.map(({ heading }) => heading))
  return holdsValue(columns) || isForm(columns) || (areTexts && (areNames || columns.some(isRepeated)))
}

/** Questions and their answers, which are both numbers and texts. */
function isForm(columns: Column[]): boolean {
  const [, answers, ...others] = columns.filter(({ heading }) => heading)
  return others.length === 0 && new Set(answers?.below.map((answer) => NUMBER.test(answer))).size === 2
}

/** Numbers are headings as several years, or where they count on from 0 or 1 and a word of ours stands above nothing but numbers. */
function holdsValue(columns: Column[]): boolean {
  const areDaily = columns.filter((column) => isDay(column.heading) && isAboveNumbers(column)).length > 2
  const values = columns
    .map(({ heading }) => heading)
    .filter((text) => NUMBER.test(text) || (isDay(text) && !areDaily) || MAIL.test(text))
  const areYears = values.length > 1 && values.every((value) => YEAR.test(value))
  const first = Number(values[0])
  const countOn = first <= 1 && values.every((value, i) => Number(value) === first + i)
  const isTable = columns.some((column) => isOurs(column.heading) && isAboveNumbers(column))
  return values.length > 0 && !areYears && !(countOn && isTable)
}

/** "F" above "M" and "F", and "sub-01" above "sub-02". What somebody chose of several stands below its own name, and nothing else does. */
function isRepeated({ heading, below }: Column): boolean {
  const likeness = (text: string) => text.replace(/\d+/g, '0')
  const alike = below.filter((value) => likeness(value) === likeness(heading))
  return alike.length > 0 && below.some((value) => value !== heading)
}

function isAboveNumbers({ heading, below }: Column): boolean {
  return heading !== '' && below.length > 0 && below.every((value) => NUMBER.test(value))
}

/**
 * "Patient: Maeve", and "Yorrana" beside "Paciente", as devices and forms begin; beside "ID" only a full name above texts: "Barthel Index"
 * is a test.
 */
function isAnswer(column: Column): boolean {
  const [label = '', answer] = column.heading.split(/[:：]\s*(?=\S)/)
  const [question, told] = answer ? [label, answer] : [column.before, column.heading]
  if (isOurs(told)) return false
  const isFullName = FULL_NAME.test(told) && (answer || !isAboveNumbers(column))
  return (asksWho(question) && ONE_NAME.test(told)) || (saysWhose(question) && Boolean(isFullName))
}

/** Whether our own texts use each word, and nobody bears it. */
export function isOurs(text: string): boolean {
  const words = /\d/.test(text) ? [] : (text.match(/\p{L}{2,}/gu) ?? [])
  return words.length > 0 && words.every((word) => isOwnWord(word) && !mayBeName(word))
}
