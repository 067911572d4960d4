import type { TableData } from '../../../shared/workspace'
import { cellNumber, type Translate } from '../../shell'

export type Row = TableData['rows'][number]
type Cell = Row[number]

export interface Sort {
  column: number
  descending: boolean
}

export interface ColumnSummary {
  index: number
  name: string
  numeric: boolean
  /** Cells counted: the finite numbers, or in a column of texts those that say something. */
  n: number
  missing: number
  distinct: number
  /** Null without a single number. */
  mean: number | null
  sd: number | null
  median: number | null
  min: number | null
  max: number | null
}

/** A column is numeric when every cell that isn't missing is a number, and there is one. */
export function numericColumns({ columns, rows }: TableData): boolean[] {
  return columns.map((_, column) => {
    const cells = rows.map((row) => row[column] ?? null).filter((cell) => cell !== null)
    return cells.length > 0 && cells.every((cell) => typeof cell === 'number')
  })
}

/** What the filter looks at, a text for each row. The character between the cells is one that nobody types. */
export function rowTexts(rows: Row[]): string[] {
  return rows.map((row) =>
    row
      .map((cell) => cell ?? '')
      .join('\u0001')
      .toLowerCase(),
  )
}

/**
 * Every row's position in the file, in the order of a column. Missing cells stand last and equal ones as in the
 * file, whatever the direction.
 */
export function orderRows(rows: Row[], { column, descending }: Sort, local: string): number[] {
  const collator = new Intl.Collator(local, { numeric: true, sensitivity: 'base' })
  const compare = (a: Cell, b: Cell) =>
    typeof a === 'number' && typeof b === 'number' ? a - b : collator.compare(String(a), String(b))
  const cells = inTime(rows.map((row) => row[column] ?? null))
  const cellOf = (index: number) => cells[index]!
  const all = [...rows.keys()]
  const given = all.filter((index) => cellOf(index) !== null)
  const direction = descending ? -1 : 1
  given.sort((a, b) => direction * compare(cellOf(a), cellOf(b)) || a - b)
  return [...given, ...all.filter((index) => cellOf(index) === null)]
}

const DAY = /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4})$/

/** A column of dates like "03/09/2026", whose letters stand in no order of time, as 20260903; any other as it is. */
function inTime(cells: Cell[]): Cell[] {
  const dates = cells.map((cell) => (cell === null ? [] : DAY.exec(String(cell))))
  if (dates.includes(null)) return cells
  // The day comes first, unless somewhere only the month can.
  const [day, month] = dates.some((date) => Number(date![2]) > 12) ? [2, 1] : [1, 2]
  return dates.map((date) =>
    date!.length === 0 ? null : Number(date![3]) * 10_000 + Number(date![month]) * 100 + Number(date![day]),
  )
}

/** Sums up a column over some of the rows. */
export function summarize(
  rows: Row[],
  indices: number[],
  index: number,
  name: string,
  numeric: boolean,
): ColumnSummary {
  const cells = indices.map((row) => rows[row]![index] ?? '').filter((cell) => cell !== '')
  const missing = indices.length - cells.length
  const distinct = new Set(cells.map(String)).size
  const values = numeric ? (cells.filter(Number.isFinite) as number[]).sort((a, b) => a - b) : []
  const n = values.length
  if (n === 0) {
    const none = { mean: null, sd: null, median: null, min: null, max: null }
    return { index, name, numeric, n: cells.length, missing, distinct, ...none }
  }
  const mean = values.reduce((sum, value) => sum + value, 0) / n
  const squares = values.reduce((sum, value) => sum + (value - mean) ** 2, 0)
  return {
    index,
    name,
    numeric,
    n,
    missing,
    distinct,
    mean,
    sd: n > 1 ? Math.sqrt(squares / (n - 1)) : 0,
    median: (values[(n - 1) >> 1]! + values[n >> 1]!) / 2,
    min: values[0]!,
    max: values[n - 1]!,
  }
}

export function formatCell(cell: Cell | undefined, t: Translate): string {
  if (cell === null || cell === undefined) return t('tabela.celula.ausente')
  return typeof cell === 'number' ? writeNumber(cell) : cell
}

/** A whole number may be a year or somebody's number. */
export function writeNumber(value: number): string {
  return Number.isInteger(value) ? String(value) : cellNumber(value)
}
