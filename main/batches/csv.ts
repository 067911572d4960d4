import { csvCell } from '../../shared/csv'
import type { Cell } from './aggregate'

/** A line as RFC 4180 says, but for its ending. */
export function csvLine(cells: readonly Cell[]): string {
  return `${cells.map((cell) => csvCell(String(cell ?? ''))).join(',')}\n`
}
