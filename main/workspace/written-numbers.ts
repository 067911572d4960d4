// Numbers as people and programs write them. Analyses read them alike, in r-library/lib/formats/written-numbers.R.

/** A table's decimal mark, '' where nothing shows it. */
export type Mark = ',' | '.' | ''
type Writer = (cell: string) => string

// 007 is a code, not a number.
const NUMBER_RE = /^[+-]?(?!0\d)(\d+(\.\d+)?|\.\d+)([eE][+-]?\d+)?$/
const WITH_THOUSANDS = /^[+-]?[1-9]\d{0,2}(,\d{3})+(\.\d+)?$/
/** "1 485" and "8'158", whatever stands before. */
const WITH_GAPS = /^\D*[1-9]\d{0,2}([ \u00a0\u202f'’]\d{3})+(?!\d)/
const GAPS = /(?<=\d)\D/g

/** Most cells are too short, and looking at each takes a while. */
export const withoutGaps = (cell: string) =>
  cell.length > 4 ? cell.replace(WITH_GAPS, (number) => number.replace(GAPS, '')) : cell

/** Excel's thousands button writes 0 as " -   ". */
export const withZero = (cell: string) => (/^ ([A-Z]*\p{Sc} ?)?- {2,}$/u.test(cell) ? '0' : cell)

/** A whole number that a double can't hold exactly is an identifier: rounding would merge people. */
export function isNumericLiteral(text: string): boolean {
  if (!NUMBER_RE.test(text)) return false
  return text.length < 16 || /[.eE]/.test(text) || Number.isSafeInteger(Number(text))
}

// 1480.58 and 1,480.58, and the same as others write it.
const isWithPoint = (cell: string) => isNumericLiteral(cell) || WITH_THOUSANDS.test(cell)
const isWithComma = (cell: string) => isWithPoint(cell.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.')))
/** Whatever its decimal mark. */
export const isSomeNumber = (cell: string) => isWithPoint(cell) || isWithComma(cell)

const fromPoint: Writer = (cell) => cell.replaceAll(',', '')
const fromComma: Writer = (cell) => cell.replaceAll('.', '').replace(',', '.')

/**
 * What gives a column's numbers a decimal point; null when it holds texts. The decimal mark is the one with which all cells are
 * numbers, or each cell's own where people typed "2,5" beside "2.5". Where both will do, as for "1.480", partsThousands() tells. What
 * nothing tells stands as it is written.
 */
export function pointWriter(column: string[], mark: () => Mark): Writer | null {
  const hasPoint = (cell: string) => cell.includes('.')
  const showsPoint = (cell: string) => hasPoint(cell) && !isWithComma(cell)
  // Most columns end here, and long ones would take a while.
  if (column.every(isNumericLiteral) && (column.some(showsPoint) || !column.some(hasPoint)))
    return (cell) => cell
  if (!column.every(isSomeNumber)) return null
  const cells = [...new Set(column)]
  if (holdLists(cells)) return null
  const havePoint = cells.every(isWithPoint)
  const haveComma = cells.every(isWithComma)
  const unclear = cells.filter((cell) => /[.,]/.test(cell) && isWithPoint(cell) && isWithComma(cell))
  const [before, other] = new Set(unclear.map((cell) => cell.replace(/[^.,]/g, '')))
  // Beside "1,512", "2.310" may be either, unless one has two marks, such as "3.412,5".
  const isUnclear = other && !cells.some((cell) => /[.,].*[.,]/.test(cell))
  if (isUnclear || (before && !havePoint && !haveComma)) return null
  if (havePoint !== haveComma) return havePoint ? fromPoint : fromComma
  if (!before) return (cell) => (isWithPoint(cell) ? fromPoint(cell) : fromComma(cell))
  return (before === ',') === partsThousands(before, cells, mark) ? fromPoint : fromComma
}

/**
 * Whether the mark in "1.480" parts thousands: it does where these begin as the whole numbers beside them end. Else it does if the table
 * has the other decimal mark, though not in "13.125" among scores from 1 to 27, or, where that is unknown, if all end in 0, as counts such
 * as "7.480" and "221.000" do.
 */
function partsThousands(before: string, cells: string[], mark: () => Mark): boolean {
  const sizes = (some: string[]) =>
    some.map((cell) => Math.abs(Number(cell.replace(before, '')))).sort((a, b) => a - b)
  const withMark = cells.filter((cell) => cell.includes(before))
  const parted = sizes(withMark)
  // 999 may stand for a missing value.
  const whole = sizes(cells.filter((cell) => !cell.includes(before) && !/^[+-]?([0789])\1*$/.test(cell)))
  const [least = Infinity, most = 0] = [whole[0], whole.at(-1)]
  if (parted[0]! <= 3 * most) return true
  const lieAmong = parted[0]! >= 1000 * least && parted.at(-1)! <= 1000 * most
  if (mark() !== '') return mark() !== before && !(lieAmong && parted[0]! > 20 * most)
  return parted.length > 2 && withMark.every((cell) => cell.endsWith('0'))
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

/**
 * The decimal mark that most columns show. Where as many show either, it is the comma, and where none does, '' for none; but where commas
 * part the columns it is the point.
 */
export function decimalMark(columns: string[][], separator: string): Mark {
  const votes = columns.map((column): number => {
    const cells = [...new Set(column)]
    if (cells.filter(isSomeNumber).length <= cells.length / 2 || holdLists(cells, 1)) return 0
    return Math.sign(cells.filter(isWithPoint).length - cells.filter(isWithComma).length)
  })
  if (votes.every((vote) => vote === 0) && separator !== ',') return ''
  return votes.reduce((sum, vote) => sum + vote, 0) <= (separator === ',' ? -1 : 0) ? ',' : '.'
}

/** What writes those of a column's texts that begin with a number, "57,5 kg" too, with a decimal point; null for all others. */
export function textWriter(column: string[], mark: () => Mark) {
  const numberOf = (cell: string) => /^[+-]?[\d.,]+(?=\D*$)/.exec(cell)?.[0] ?? ''
  // Beside 007 the others are codes as well.
  const areCodes = column.some((cell) => /^0\d+$/.test(cell))
  const withPoint = areCodes ? null : pointWriter(column.map(numberOf).filter(isSomeNumber), mark)
  return (cell: string) => {
    const number = numberOf(cell)
    return withPoint && isSomeNumber(number) ? withPoint(number) + cell.slice(number.length) : null
  }
}
