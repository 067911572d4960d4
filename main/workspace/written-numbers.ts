// Numbers as people and programs write them, with decimal commas and with thousands parted. Analyses read them alike, in
// r-library/lib/formats/written-numbers.R.

/** A table's decimal mark, '' where nothing shows it. */
export type Mark = ',' | '.' | ''
type Writer = (cell: string) => string

// 007 is a code, not a number.
const NUMBER_RE = /^[+-]?(?!0\d)(\d+(\.\d+)?|\.\d+)([eE][+-]?\d+)?$/
const WHOLE = /^[+-]?([1-9]\d*|0)$/
// Excel in Portuguese and Spanish writes 1480.58 as 1480,58 or 1.480,58, and SPSS 0.47 as ",47".
const WITH_COMMA = /^[+-]?(?!0\d)\d*,\d+([eE][+-]?\d+)?$/
const WITH_THOUSANDS = /^[+-]?[1-9]\d{0,2}(\.\d{3})+(,\d+)?$/
/** What parts the thousands of "1 485" and "8'158". */
const GAPS = /[ \u00a0\u202f'’](?=\d{3}(\D|$))(?<=^\D*[1-9]\d{0,2}([ \u00a0\u202f'’]\d{3})*.)/g

/** Most cells are too short, and looking at each takes a while. */
export const withoutGaps = (cell: string) => (cell.length > 4 ? cell.replace(GAPS, '') : cell)

/** Most cells are too long. */
export const isMissing = (text: string) => text.length <= 4 && /^(n\/a|na|nan|null|nil|\.)?$/i.test(text)

/**
 * The decimal mark that most columns show. Where as many show either, it is the comma, unless commas part the columns. Measures
 * with a unit show it, too, but texts of a few kinds don't: "1,5T" and "2,5 mg" are names, and so are lists such as "1,2,4".
 */
export function decimalMark(columns: string[][], separator: string): Mark {
  const votes = columns.map((column): number => {
    const cells = [...new Set(column)]
    const plain = cells.map((cell) => cell.replace(/^[A-Z]{0,3}\p{Sc}\s*|(?<=\d)\D+$/gu, ''))
    const areNames = (cells.length <= 5 && cells.every((cell, i) => cell !== plain[i])) || holdLists(cells, 1)
    if (areNames || plain.filter(isSomeNumber).length <= plain.length / 2) return 0
    const commas = plain.filter(showsComma).length
    return Math.sign(commas - plain.map(swapMarks).filter(showsComma).length)
  })
  if (votes.every((vote) => vote === 0)) return ''
  return votes.reduce((sum, vote) => sum + vote, 0) >= (separator === ',' ? 1 : 0) ? ',' : '.'
}

/**
 * Whether "1,3" lists the choices 1 and 3. It does where "1,2,4" is another list, and where a column has only single digits and
 * several ascending pairs of these: `least` says how many. Halves such as "2,5" are numbers.
 */
function holdLists(cells: string[], least = 3): boolean {
  if (cells.some((cell) => /^\d+(,\d{1,2}){2,}$/.test(cell))) return true
  if (!cells.every((cell) => /^[1-9](,[1-9])?$/.test(cell))) return false
  const pairs = cells.filter((cell) => cell.length === 3)
  if (pairs.length < least || pairs.every((pair) => pair.endsWith('5'))) return false
  return pairs.every((pair) => pair[0]! < pair[2]! && cells.includes(pair[0]!) && cells.includes(pair[2]!))
}

/** Whether a number can only have a decimal comma. "1,512" may be a thousand and a half, but "1148,231" and "1.246.529" show it. */
const showsComma = (cell: string) => isSomeNumber(cell) && !mayHavePoint(cell)
const isSomeNumber = (cell: string) =>
  WITH_COMMA.test(cell) || WITH_THOUSANDS.test(cell) || mayHavePoint(cell)
const mayHavePoint = (cell: string) => isNumericLiteral(cell) || WITH_THOUSANDS.test(swapMarks(cell))

/** What gives a column's numbers their decimal point; null when the column holds texts. */
export function pointWriter(column: string[], separator: string, mark: () => Mark): Writer | null {
  if (areThousands(column, mark)) return (cell) => cell.replaceAll('.', '').replace(',', '.')
  if (column.every(isNumericLiteral)) return (cell) => cell
  // Columns of texts end here, which would take a while.
  if (!column.every(isSomeNumber)) return null
  const cells = [...new Set(column)]
  if (holdLists(cells)) return null
  // English programs write 1,480.58.
  if (areThousands(cells.map(swapMarks), () => swapMarks(mark()) as Mark))
    return (cell) => cell.replaceAll(',', '')
  // Beside "1,512", "2.310" may be either, and so may "1,512" itself where commas part the columns: better a text than a number a
  // thousand times too small.
  if (cells.some((cell) => WITH_THOUSANDS.test(cell) || /,.*[.,]/.test(cell))) return null
  if (separator === ',' && !cells.some(showsComma) && mark() !== ',') return null
  return (cell) => cell.replace(',', '.')
}

/**
 * Whether the points of a column part thousands, of which people leave out some. They do where a number has two marks, or the table
 * has decimal commas, unless the numbers lie among the column's other whole numbers as they stand. Elsewhere they do only if that
 * brings them near to most of these: to 812, but not to 12, nor to the 290 of another test in a laboratory's list.
 */
function areThousands(column: string[], mark: () => Mark): boolean {
  // Most columns end here, and long ones would take a while.
  const mayBeBeside = (cell: string) => WITH_THOUSANDS.test(cell) || WHOLE.test(cell) || WITH_COMMA.test(cell)
  if (!column.some((cell) => cell.includes('.')) || !column.every(mayBeBeside)) return false
  const cells = [...new Set(column)]
  const thousands = cells.filter((cell) => WITH_THOUSANDS.test(cell))
  if (thousands.some((cell) => /\..*[.,]/.test(cell))) return true
  if (cells.some((cell) => /^[^.]*,\d{3}$/.test(cell))) return false
  // 0 is near to all numbers, and 999 may stand for a missing value.
  const whole = cells.filter((cell) => WHOLE.test(cell) && !/^(0|-\d+|7+|8+|9+[5-8]?)$/.test(cell))
  if (whole.length === 0) return mark() === ','
  const others = inOrder(whole)
  const standing = inOrder(thousands)
  // Thousands begin where the numbers below 1000 end. Where none is, programs have left out each last 0 behind a decimal point.
  const below = others.filter((size) => size < 1000)
  const goOn =
    below.length > 0 ? 1000 * standing[0]! <= 4 * below.at(-1)! : thousands.some((cell) => cell.endsWith('0'))
  if (mark() === ',') return goOn || standing[0]! < others[0]! || standing.at(-1)! > others.at(-1)!
  const median = (others[(others.length - 1) >> 1]! + others[others.length >> 1]!) / 2
  return goOn && 1000 * standing[0]! <= 4 * median
}

const inOrder = (numbers: string[]) => numbers.map((cell) => Math.abs(Number(cell))).sort((a, b) => a - b)

/** What writes those of a column's texts that begin with a number, "57,5 kg" too, with a decimal point; null for all others. */
export function textWriter(column: string[], separator: string, mark: () => Mark) {
  // Beside 007 the others are codes as well.
  const areCodes = column.some((cell) => /^0\d+$/.test(cell))
  const withPoint = areCodes ? null : pointWriter(column.filter(isSomeNumber), separator, mark)
  return (cell: string) => {
    const number = /^[+-]?[\d.,]+(?=\D*$)/.exec(cell)?.[0] ?? ''
    return withPoint && isSomeNumber(number) ? withPoint(number) + cell.slice(number.length) : null
  }
}

const swapMarks = (cell: string) => cell.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.'))

/** A whole number that a double can't hold exactly is an identifier: rounding would merge people. */
export function isNumericLiteral(text: string): boolean {
  if (!NUMBER_RE.test(text)) return false
  return text.length < 16 || !WHOLE.test(text) || Number.isSafeInteger(Number(text))
}
