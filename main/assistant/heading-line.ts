import { asksWho, hasUsualName, isOwnWord, saysWhose, shareOfNames } from '../privacy'

/** As far down a table is looked at, and into a cell: some hold whole documents. */
export const ROWS_BELOW = 50
const MAX_TEXT = 200

const NUMBER = /^[+-]?[.,]*\d[\d.,]*$/
const YEAR = /^(18|19|20)\d\d$/
const DAY =
  /(?<!\d)\d{1,2}([/.-])\d{1,2}\1(19|20)?\d\d(?!\d)|(19|20)\d\d([/.-])\d\d?\4\d\d?(?!\d)|(\d+\s*[年月日]\s*)+|\d{1,2}[ -]\p{L}{3}[ -](19|20)?\d\d(?!\d)/u
/** Mail addresses, telephones and long numbers, but not those of genes as "ENSG00000141510". */
const CONTACT = /@|(?<!\p{L}\d*|\d)\d{6}|(?<!\d)\d{2,4}[\s)-]+\d{3,5}[\s-]*\d{4}/u
/** What Russian, Greek or Chinese look like where their encoding isn't known: somebody else may read them. */
const GARBLED = /[\x80-\xffŒœŠšŽžŸƒˆ˜€‚„…†‡‰‹›‘’“”•–—™]{3}/
/** "ANA" and "AVA (cm2)", but not "ANA SOUZA". */
const ABBREVIATION = /^\p{Lu}{2,5}($| (?!\p{Lu}{2}))/u
/** "Maeve Okonkwo", "ACHTERBERG, Liesel" and "J. Whitcombe". */
const FULL_NAME = /^\p{Lu}(\.|[\p{L}'’-]+)(,?\s\p{Lu}(\.|[\p{L}'’-]+))+$/u

interface Column {
  cell: string
  before: string
  after: string
  below: string[]
}

/**
 * What a table's first line calls its columns, null for a cell with a name, a day, a telephone or an address. Lists may have no headings,
 * and devices begin with the patient: nothing is told of a line of names, or with a number, an answer, or what stands again below.
 */
export function headingsOf(line: string[], below: string[][]): (string | null)[] | null {
  const cells = line.map((cell) => cell.trim().slice(0, MAX_TEXT))
  // Some files repeat their headings on each page, and the first line below may explain them.
  const rows = below.filter((row, n) => {
    const repeated = row.filter((cell, i) => cell.trim() === cells[i]).length
    return repeated < (n === 0 ? 2 : cells.length)
  })
  const columns = cells.map((cell, i) => ({
    cell,
    before: cells[i - 1] ?? '',
    after: cells[i + 1] ?? '',
    below: rows.flatMap((row) => row[i]?.trim() || []),
  }))
  const isRow =
    rows.length === 0 || holdsNumber(cells) || (columns.some(isValue) && !columns.some(isAboveNumbers))
  const isInForm = isForm(columns)
  if (isRow || mayTellWho(cells) || columns.some((column) => isAnswered(column, isInForm))) return null
  return columns.map((column) => (isSomebodys(column) ? null : column.cell))
}

/** Whether a first line may tell who people are: a quarter of it holds usual names. */
export function mayTellWho(line: string[]): boolean {
  const words = line.filter((cell) => !ABBREVIATION.test(cell))
  return shareOfNames(words) >= 1 / 4 || line.some((cell) => GARBLED.test(cell))
}

/** Numbers and days are headings only as several years. */
function holdsNumber(cells: string[]): boolean {
  const numbers = cells.filter((cell) => cell && (NUMBER.test(cell) || !cell.replace(DAY, '')))
  return numbers.length === 1 || !numbers.every((number) => YEAR.test(number))
}

/** "F" above "M" and "F". What somebody chose of several stands below its own name, and nothing else does. */
function isValue({ cell, below }: Column): boolean {
  return below.includes(cell) && below.some((value) => value !== cell)
}

function isAboveNumbers({ cell, below }: Column): boolean {
  return cell !== '' && below.length > 0 && below.every((value) => NUMBER.test(value))
}

/** No column holds numbers or a word twice, or a question and its answer stand above others: "Paciente;Yorrana" above "Idade;34". */
function isForm(columns: Column[]): boolean {
  const isPair = columns.filter(({ cell }) => cell).length === 2
  const holdsTwice = ({ below }: Column) =>
    below.some((value, i) => !NUMBER.test(value) && below.indexOf(value) < i)
  const isTable = columns.some((column) => isAboveNumbers(column) || holdsTwice(column))
  return !isTable || (isPair && isOurs(columns[0]!.below[0] ?? ''))
}

/**
 * "Patient: Maeve", and "Paciente:" before "Maria". Whatever stands beside such a question is the answer, if it is no word of ours: in a
 * form, and where it is a full name above other headings.
 */
function isAnswered({ cell, after, below }: Column, isInForm: boolean): boolean {
  const [label = '', answer] = cell.split(/[:：]\s*(?=\S)/)
  if (answer) return asksWho(label) || (saysWhose(label) && FULL_NAME.test(answer))
  if (!asksWho(cell)) return false
  const isAboveHeadings = new Set(below.map((value) => NUMBER.test(value))).size === 2
  const isBeforeAnswer = /[:：]$/.test(cell) && /[^:：]$/.test(after)
  return (
    isBeforeAnswer ||
    (after !== '' && !isOurs(after) && (isInForm || (isAboveHeadings && FULL_NAME.test(after))))
  )
}

function isOurs(text: string): boolean {
  return !/\d/.test(text) && (text.match(/\p{L}{2,}/gu)?.every(isOwnWord) ?? false)
}

/** Also a full name beside "Patient", unless our own texts use its words; beside "ID" only above texts: "Barthel Index" is a test. */
function isSomebodys(column: Column): boolean {
  const { cell, before } = column
  const isAsked = asksWho(before) || (saysWhose(before) && !isAboveNumbers(column))
  return (
    (isAsked && FULL_NAME.test(cell) && !isOurs(cell)) ||
    hasUsualName(cell) ||
    DAY.test(cell) ||
    CONTACT.test(cell)
  )
}
