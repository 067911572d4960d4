import { isMissing } from '../../shared/missing'
import {
  asksWho,
  hasUsualName,
  holdsDay,
  isDay,
  isOurs,
  mayNamePeople,
  saysWhose,
  shareOfNames,
} from '../privacy'
import { areDaily, type Column, isAboveNumbers, isRow } from './first-row'

/** As far down a table is looked at, and into a cell: some hold whole documents. */
export const ROWS_BELOW = 50
const MAX_TEXT = 200

/** Mail addresses, telephones and long numbers, but not those of genes as "ENSG00000141510". */
const CONTACT = /@|(?<!\p{L}\d*|\d)(\d{6}|(\d[\s().-]*){9})/u
/** "Yorrana" and "YORRANA", but not "MoCA". */
const ONE_NAME = /^(\p{Lu}[\p{L}'’-]*\p{Ll}|\p{Lu}{6,})$/u
/** "Maeve Okonkwo", "ACHTERBERG, Liesel", "J. Whitcombe" and "王小东". */
const FULL_NAME = /^(\p{Lu}(\.|[\p{L}'’-]+)(,?\s\p{Lu}(\.|[\p{L}'’-]+))+|\p{Lo}{2,4})$/u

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
  let before: Column | undefined
  for (const [i, heading] of headings.entries()) {
    const below = rows.map((row) => row[i]?.trim() ?? '').filter((cell) => !isMissing(cell))
    const column = { heading, before, below }
    columns.push(column)
    if (heading) before = column
  }
  if (rows.length === 0 || isRow(columns)) return null
  const areNames = mayNamePeople(headings)
  const daily = areDaily(columns)
  const arePair = headings.filter(Boolean).length === 2
  const stays = (column: Column) =>
    (tellsWho(column.heading) && !(daily && isDay(column.heading))) ||
    (areNames && !isOurs(column.heading)) ||
    isAnswer(column, arePair) ||
    isAmongNames(column)
  return columns.map((column) => (column.heading && stays(column) ? null : column.heading))
}

/**
 * "Patient: Maeve" and "MRN: 64196", and what reads like a name beside "Paciente", as forms and devices begin; beside "ID" only a full name.
 * It is a heading where answers stand below "Paciente". Above numbers it may be a test or a measure, unless the question ends with a
 * colon or there are but two headings.
 */
function isAnswer(column: Column, arePair: boolean): boolean {
  const { heading, before = { heading: '', below: [] } } = column
  const [label = '', answer] = heading.split(/[:：]\s*(?=\S)/)
  const [question, told] = answer ? [label, answer] : [before.heading, heading]
  const isSure = answer || arePair || /[:：]$/.test(question) || !isAboveNumbers(column)
  const isList = !answer && shareOfNames(before.below, tellsWho) >= 1 / 3
  if (!isSure || isList || isHeading(told)) return false
  const isLikeName = answer !== undefined || ONE_NAME.test(told)
  return (asksWho(question) && isLikeName) || (saysWhose(question) && FULL_NAME.test(told))
}

function isHeading(text: string): boolean {
  return isOurs(text) || saysWhose(text)
}

function tellsWho(text: string): boolean {
  return hasUsualName(text) || holdsDay(text) || CONTACT.test(text)
}

/** "VILLA Avide" above "FONTANA Sibilla" and "RINALDI Liborio", but not "Consultant", which is one word. */
function isAmongNames({ heading, below }: Column): boolean {
  const like = [ONE_NAME, FULL_NAME].find((names) => names.test(heading))
  if (!like || isHeading(heading)) return false
  return shareOfNames(below, (text) => like.test(text) && hasUsualName(text)) >= 1 / 3
}
