import type { Cell } from './aggregate'

/** A line as RFC 4180 says, but for its ending. */
export function linhaCsv(cells: readonly Cell[]): string {
  return `${cells.map(celula).join(',')}\n`
}

function celula(cell: Cell): string {
  if (cell === null) return ''
  const text = String(cell)
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
