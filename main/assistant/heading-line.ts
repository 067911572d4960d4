import { isMissing } from '../../shared/missing'
import { asksWho, hasUsualName, holdsDay, isDay, isOurs, mayNamePeople, saysWhose } from '../privacy'
import { areDaily, type Column, isRow } from './first-row'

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
  const start = (cell = '') => cell.trim().slice(0, MAX_TEXT)
  const headings = line.map(start)
  // Some files repeat their headings on each page, and the first line below may explain them.
  const rows = below.filter((row, n) => {
    const repeated = row.filter((cell, i) => start(cell) === headings[i]).length
    return repeated < (n === 0 ? 2 : headings.length)
  })
  // A title stands above the first of many columns.
  const width = Math.max(0, ...rows.map((row) => row.length))
  if (headings.filter(Boolean).length * 2 < width) return null
  const columns: Column[] = []
  let before: Column | undefined
  for (const [i, heading] of headings.entries()) {
    const below = rows.map((row) => start(row[i])).filter((cell) => !isMissing(cell))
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
    holdsAnswer(column.heading) ||
    isAnswer(column, arePair)
  return columns.map((column) => (column.heading && stays(column) ? null : column.heading))
}

/** "Patient: Maeve" and "MRN 4196", but not "Patient: Age". */
function holdsAnswer(heading: string): boolean {
  const [question = '', answer] = heading.split(/[:：]\s*(?=\S)|\s(?=\d{4})/)
  if (!answer || isHeading(answer)) return false
  return asksWho(question) || (saysWhose(question) && FULL_NAME.test(answer))
}

/**
 * What reads like a name beside "Paciente", as forms and devices begin, and beside "ID" a full name. But where patients stand below
 * "Paciente", by name or all by numbers, it is a heading. Beside "Paciente:", or where there are but two, the numbers may be a device's.
 */
function isAnswer({ heading, before }: Column, arePair: boolean): boolean {
  if (!before || isHeading(heading)) return false
  const isLikeName = (asksWho(before.heading) && ONE_NAME.test(heading)) || FULL_NAME.test(heading)
  const areNumbered =
    !arePair && !/[:：]$/.test(before.heading) && before.below.every((text) => /\d/.test(text))
  const arePatients = areNumbered || before.below.some((text) => hasUsualName(text))
  return saysWhose(before.heading) && isLikeName && !arePatients
}

function isHeading(text: string): boolean {
  return isOurs(text) || saysWhose(text)
}

function tellsWho(text: string): boolean {
  return hasUsualName(text) || holdsDay(text) || CONTACT.test(text)
}
