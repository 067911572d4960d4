import { isMissing } from '../../shared/missing'
import {
  asksName,
  asksWho,
  hasUsualName,
  holdsCheckedNumber,
  holdsDay,
  isDay,
  isOurs,
  mayBeName,
  mayNamePeople,
  saysWhose,
} from '../privacy'
import { areDaily, type Column, isAboveNumbers, isNumber, isRow } from './first-row'

/** As far down a table is looked at, and into a cell: some hold whole documents. */
export const ROWS_BELOW = 50
const MAX_TEXT = 200

/** Mail addresses, telephones and long numbers, but not those of genes as "ENSG00000141510". */
const CONTACT = /@|(?<!\p{L}\d*|\d)(\d{6}|(\d[\s().-]*){9})/u
/** "Yorrana" and "YORRANA", but not "MoCA". */
const ONE_NAME = /^(\p{Lu}[\p{L}'’-]*\p{Ll}|\p{Lu}{6,})$/u
/** "Maeve Okonkwo", "ACHTERBERG, Liesel", "Staffan dos Buarque", "J. Whitcombe" and "王小东". */
const FULL_NAME = /^(\p{Lu}(\.|[\p{L}'’-]+)(,?\s(\p{Ll}{1,3}\s)?\p{Lu}(\.|[\p{L}'’-]+))+|\p{Lo}{2,4})$/u
/**
 * Four accents or signs in a row: Chinese, Japanese or Russian that was read as Windows-1252. "Ã§Ã£" is only "çã", and "â€™Ã©" "’é". The blanks
 * that French has around "»" are none, nor is the line "……".
 */
const MISREAD = /(?<![â€])(?!Ã|â€|(.)\1)[\u0080-\u009f¡-ÿŒœŠšŸŽžƒˆ˜€–-…‰-›™]{4}/
/** "Nome", "Patient name" and "Paciente:" */
const WANTS_WORDS = /[:：]$|(?<!\p{L})(nome|name|nombre|nom)(?!\p{L})/iu

/**
 * What a table's first line calls its columns; null for a heading that stays here, because it holds a usual name, a day, a telephone or an
 * address, or answers who somebody is. Where a third of them hold names, the others may be rarer ones: only words of ours are told.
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
  if (rows.length === 0 || isRow(columns) || headings.some((heading) => MISREAD.test(heading))) return null
  const areNames = mayNamePeople(headings)
  const isForm = columns.some(isAnswer)
  const daily = areDaily(columns)
  const stays = (column: Column) =>
    (tellsWho(column.heading) && !(daily && isDay(column.heading))) ||
    (areNames && !isOurs(column.heading)) ||
    holdsAnswer(column.heading) ||
    isAnswer(column) ||
    (isForm && !isHeading(column.heading) && !isAboveNumbers(column))
  return columns.map((column) => (column.heading && stays(column) ? null : column.heading))
}

/** "Patient: Maeve", "MRN 4196" and "Dossier HC-64460", but not "Patient: Age". */
function holdsAnswer(heading: string): boolean {
  const [question = '', answer] = heading.split(/[:：]\s*(?=\S)|\s(?=\S*\d{4})/)
  if (!answer || isHeading(answer)) return false
  return asksWho(question) || (saysWhose(question) && (FULL_NAME.test(answer) || /\d{5}/.test(answer)))
}

/**
 * In a form, where other questions stand below the one before, whatever is beside it answers it; behind "Subject" it does above numbers and
 * words together. Elsewhere what reads like a name answers "Paciente", unless patients stand below: some bear usual names, or all are initials
 * or numbers. But no number answers "Nome" or "Paciente:".
 */
function isAnswer({ heading, before, below }: Column): boolean {
  if (!before || isHeading(heading)) return false
  const questions = new Set(before.below.filter((text) => asksWho(text) || /[:：]$/.test(text)))
  const areMixed = below.some(isNumber) && !below.every(isNumber)
  // A group may be called "paciente", too.
  if (saysWhose(before.heading) ? questions.size > 0 || areMixed : questions.size > 1) return true
  const code = WANTS_WORDS.test(before.heading) ? /^\p{Lu}{2,4}$/u : /^\p{Lu}{2,4}$|\d/u
  const arePatients =
    before.below.every((text) => code.test(text)) || before.below.some((text) => hasUsualName(text))
  return asksWho(before.heading) && !arePatients && (ONE_NAME.test(heading) || FULL_NAME.test(heading))
}

function isHeading(text: string): boolean {
  return isOurs(text) || saysWhose(text) || /[:：]$/.test(text)
}

/**
 * Beside "Patient" and "Telefone" "Carol" is a name, too. Beside "Código" and "Nascimento" it is where nothing else stands: "Número de dias" asks
 * for no name. A word that asks is none itself.
 */
function tellsWho(text: string): boolean {
  const words = text.split(' ')
  const asking = words.filter(saysWhose)
  const others = words.filter((word) => !asking.includes(word))
  // "Data" and "of" go with them.
  const left = others.filter((word) => !saysWhose(`id ${word}`)).join(' ')
  const standAlone = (left.match(/\p{L}{3,}/gu) ?? []).every(isCapitalName)
  const asks = asking.some(asksName) || (asking.length > 0 && standAlone)
  return (
    hasUsualName(text) ||
    hasUsualName(others.join(' '), asks) ||
    holdsDay(text) ||
    holdsCheckedNumber(text) ||
    CONTACT.test(text)
  )
}

function isCapitalName(word: string): boolean {
  return /^\p{Lu}/u.test(word) && mayBeName(word)
}
