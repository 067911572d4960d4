// Numbers as people and programs write them, with decimal commas and with thousands parted. Analyses read them alike, in
// r-library/lib/formats/written-numbers.R.

const TAB = 9
const SEMICOLON = 59

// 007 is a code, not a number.
const NUMBER_RE = /^[+-]?(?!0\d)(\d+(\.\d+)?|\.\d+)([eE][+-]?\d+)?$/
const WHOLE = /^[+-]?\d+$/
// Excel in Portuguese and Spanish writes 1480.58 as 1480,58 or 1.480,58, and SPSS 0.47 as ",47".
const WITH_COMMA = /^[+-]?(?!0\d)\d*,\d+([eE][+-]?\d+)?$/
const WITH_THOUSANDS = /^[+-]?[1-9]\d{0,2}(\.\d{3})+(,\d+)?$/
// "1,512" may also be a thousand and a half.
const WITH_CLEAR_COMMA = /^[+-]?(\d+,(\d{1,2}|\d{4,})|0?,\d+|\d{1,3}(\.\d{3})+,\d+)$/
const WITH_GAPS = /[ \u00a0\u202f'’](?<=^\D*[1-9]\d{0,2}[ \u00a0\u202f'’])\d{3}(\D|$)/

/** "1 485" and "8'158" without what parts their thousands. */
export function withoutGaps(cell: string): string {
  // Most cells are too short, and looking at each takes a while.
  return cell.length > 4 && WITH_GAPS.test(cell)
    ? cell.replace(/(?<=\d)[ \u00a0\u202f'’](?=\d{3}(\D|$))/g, '')
    : cell
}

/**
 * The decimal mark that most columns show. "1,512" shows none: it may be a thousand and a half. Commas count beside units, too, but a
 * point may well be part of a code ("G40.2") or of a device's name ("1.5T").
 */
export function decimalMark(columns: string[][]): ',' | '.' | null {
  const votes = columns.map((cells) => {
    const values = [...new Set(cells)]
    const plain = values.map((cell) => cell.replace(/^[A-Z]{0,3}\p{Sc}\s*|(?<=\d)\D+$/gu, ''))
    const numbers = plain.filter((cell) => isSomeNumber(cell) || WITH_THOUSANDS.test(swapMarks(cell)))
    if (numbers.length <= plain.length / 2) return 0
    const commas = plain.filter((cell) => WITH_CLEAR_COMMA.test(cell)).length
    const points = (cells: string[]) => cells.filter((cell) => WITH_CLEAR_COMMA.test(swapMarks(cell))).length
    return Number(commas > points(plain)) - Number(commas < points(values))
  })
  if (votes.every((vote) => vote === 0)) return null
  return votes.reduce((sum, vote) => sum + vote, 0) >= 0 ? ',' : '.'
}

function isSomeNumber(cell: string): boolean {
  return isNumericLiteral(cell) || WITH_COMMA.test(cell) || WITH_THOUSANDS.test(cell)
}

/** What gives a column's numbers their decimal point; null when the column holds texts. */
export function pointWriter(
  cells: string[],
  separator: number,
  mark: ',' | '.' | null,
): ((cell: string) => string) | null {
  const withoutThousands = (cell: string) => cell.replaceAll('.', '').replace(',', '.')
  if (areThousands(cells, separator, mark)) return withoutThousands
  if (cells.every(isNumericLiteral)) return (cell) => cell
  // English programs write 1,480.58. Between semicolons the cells have to show it as clearly as between tabs.
  const mayBeEnglish = (separator !== SEMICOLON || mark !== ',') && cells.some((cell) => cell.includes(','))
  if (mayBeEnglish && areThousands(cells.map(swapMarks), mark ? separator : TAB, mark && swapMarks(mark))) {
    return (cell) => cell.replaceAll(',', '')
  }
  if (!cells.every(isSomeNumber)) return null
  const thousands = (cell: string) => WITH_THOUSANDS.test(cell)
  if (cells.some((cell) => thousands(cell) && cell.includes(','))) {
    return cells.every((cell) => thousands(cell) || !cell.includes('.')) ? withoutThousands : null
  }
  // Beside "1,512", "2.310" may be either, and so may "1,512" itself where neither semicolons part the columns nor
  // others have decimal commas: better a text than a number a thousand times too large.
  const clear = separator === SEMICOLON || mark === ',' || cells.some((cell) => /,(?!\d{3}$)/.test(cell))
  return clear && !cells.some(thousands) ? (cell) => cell.replace(',', '.') : null
}

/**
 * Whether the points of a column part thousands. They do where the table is known to have decimal commas, and no number has
 * two decimal marks. Beside 812 and 3520 "1.480" would be far too small, but not beside 999, which may stand for a missing
 * value. Elsewhere many cells have to look so: a few do by chance, and 0 always does, and means of three marks are "2.667", 3
 * and "3.333". Where semicolons part the columns "850" is enough, or a last 0, which programs leave out behind a decimal point.
 */
function areThousands(cells: string[], separator: number, mark: string | null): boolean {
  if (!cells.some((cell) => cell.includes('.')) || !cells.every(partsThousands)) return false
  if (mark === ',' || cells.some((cell) => /\..*[.,]/.test(cell))) return true
  const values = [...new Set(cells)]
  const many = (least: number) => cells.length >= least && values.length >= least / 2
  const size = (cell: string) => Math.abs(Number(cell.replace(',', '.')))
  const digits = (cells: string[]) =>
    cells.reduce((sum, cell) => sum + Math.log10(size(cell)), 0) / cells.length
  const semicolons = separator === SEMICOLON && mark !== '.'
  const thousands = values.filter((cell) => WITH_THOUSANDS.test(cell))
  const others = values.filter((cell) => !WITH_THOUSANDS.test(cell) && !/^(-\d+|7+|8+|9+[5-8]?)$/.test(cell))
  const whole = others.filter((cell) => cell !== '0')
  // Which reading brings them nearer to the others?
  if (whole.length > 0 && digits(whole) > digits(thousands) + 1.5) return semicolons || many(8)
  if (whole.some((cell) => /^[+-]?\d{4}/.test(cell))) return false
  const decimals = thousands.map(size)
  const [least, most] = [Math.floor(Math.min(...decimals)), Math.ceil(Math.max(...decimals))]
  const between = whole.filter((cell) => size(cell) >= least && size(cell) <= most)
  if (between.length > whole.length / 2) return false
  if (semicolons && others.length > 0) return true
  const lastZero = separator === SEMICOLON && !mark && cells.some((cell) => cell.endsWith('0'))
  return (lastZero || whole.length > 0) && many(20)
}

/** Whether the cell may stand in a column whose points part thousands. People leave out some. */
function partsThousands(cell: string): boolean {
  if (WITH_THOUSANDS.test(cell) || /^[+-]?([1-9]\d*|0)$/.test(cell)) return true
  return cell.includes(',') && WITH_COMMA.test(cell) && !/,\d{3}$/.test(cell)
}

/** Those of a column's texts that begin with a number, "57,5 kg" too, with a decimal point in it; null for all others. */
export function withPointedNumbers(
  cells: string[],
  separator: number,
  mark: ',' | '.' | null,
): (string | null)[] {
  const numbers = cells.filter(isSomeNumber)
  // Beside 007 the others are codes as well.
  const areCodes = numbers.length === 0 || cells.some((cell) => /^0\d+$/.test(cell))
  const withPoint = areCodes ? null : pointWriter(numbers, separator, mark)
  if (!withPoint) return cells.map(() => null)
  return cells.map((cell) => {
    const number = /^[+-]?[\d.,]+(?=\D*$)/.exec(cell)?.[0] ?? ''
    return isSomeNumber(number) ? withPoint(number) + cell.slice(number.length) : null
  })
}

function swapMarks(cell: string): string {
  return cell.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.'))
}

/** A whole number that a double can't hold exactly is an identifier: rounding would merge people. */
export function isNumericLiteral(text: string): boolean {
  if (!NUMBER_RE.test(text)) return false
  return text.length < 16 || !WHOLE.test(text) || Number.isSafeInteger(Number(text))
}
