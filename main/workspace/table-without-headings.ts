import { isMissing } from '../../shared/missing'
import { isSomeNumber } from './written-numbers'

/** Those that tell whether the first line is a row as well. */
export const ROWS_BELOW = 1000

/**
 * How many of the lines that aren't empty stand above the headings, as titles, and what parts the cells from there on. Headings have
 * more cells than a title, such as "Patient:;P03", and are words above rows that are written in another way and hold numbers.
 */
export function findTable(lines: string[], marks: string): { above: number; separator: string } {
  let above = 0
  // Where one mark parts all lines alike, the others are part of the texts.
  const common = separatorOf(lines, marks)
  const counts = new Set(marksIn(lines, common))
  const likely = counts.size === 1 && !counts.has(0) ? common : marks
  for (let at = 1; at < lines.length; at++) {
    const separator = separatorOf(lines.slice(at), likely)
    const rows = lines.map((line) => cellsOf(line, separator).map((cell) => cell.trim()))
    const headings = rows[at]!
    const filled = headings.filter(Boolean).length
    if (filled < 2) continue
    if (rows[above]!.filter(Boolean).length >= filled || headings.some(isSomeNumber)) {
      if (filled > 2) break
      continue
    }
    const below = rows.slice(at + 1).map((row) => row.slice(0, headings.length))
    const areAlike = (row: string[]) => headings.some((cell, i) => cell && shapeOf(row[i]) === shapeOf(cell))
    if (below.some((row) => row.some(isSomeNumber)) && !below.some(areAlike)) above = at
  }
  return { above, separator: separatorOf(lines.slice(above), marks) }
}

/** What a line's separators part, with those that stood inside quotes. */
export function cellsOf(line: string, separator: string): string[] {
  const cells = line.split(separator)
  if (!/[\udc01-\udcff]/u.test(line)) return cells
  const shown = (mark: string) => String.fromCharCode(mark.charCodeAt(0) - 0xdc00)
  return cells.map((cell) => cell.replace(/[\udc01-\udcff]/gu, shown))
}

const shapeOf = (cell = '') => cell.trim().replace(/\d/g, '0')

/**
 * What parts the cells of the first line and of those below it; tab before comma before semicolon where they have as many. Lines that
 * only blanks part are cut once they are read.
 */
function separatorOf(lines: string[], marks: string): string {
  const counts = [...marks].map((mark) => {
    const found = marksIn(lines, mark)
    return { mark, count: found.reduce((sum, here) => sum + Math.min(here, found[0]!), 0) }
  })
  return counts.sort((a, b) => b.count - a.count)[0]!.mark
}

/** How often a mark stands in each line. In "1,5;2" a comma is part of the number. */
function marksIn(lines: string[], mark: string): number[] {
  const plain = (line: string) =>
    mark === ',' && /[^\t; ][\t; ]/.test(line)
      ? line.replace(/(?<![^\t; ])([-+\d.]*),([-+\deE]+)(?![^\t; ])/g, '$1.$2')
      : line
  return lines.map((line) => plain(line).split(mark).length - 1)
}

/** The cells of lines that only blanks part: each has as many, and some are numbers. */
export function partedByBlanks(lines: string[][]): string[][] {
  if (lines.some((line) => line.length > 1)) return lines
  const [first, ...below] = lines.map(([line]) => line!.trim().split(/[ \u00a0]+/))
  const parted = [withRowNames(first!, below, ' '), ...below]
  const width = parted[0]!.length
  const isTable = first!.length > 1 && parted.every((cells) => cells.length === width)
  return isTable && parted.at(-1)!.some(isSomeNumber) ? parted : lines
}

/**
 * Whether the first line is one of the rows: it has numbers, and all else in it is written as in the rows below. Whole numbers
 * alone may be headings, such as years.
 */
export function isRow(first: string[], below: string[][]): boolean {
  const cells = first.map((cell) => cell.trim())
  const isWritten = (cell: string, i: number) => below.some((row) => shapeOf(row[i]) === shapeOf(cell))
  if (!cells.every((cell, i) => isSomeNumber(cell) || isMissing(cell) || isWritten(cell, i))) return false
  const mayBeHeading = (cell: string) => isMissing(cell) || /^[+-]?\d+$/.test(cell)
  return cells.some(isSomeNumber) && !cells.every(mayBeHeading)
}

/**
 * The headings of all columns: R itself writes the names of the rows first, and no heading above them. Between commas the
 * cell too many may be what a decimal comma cut off, but R writes numbers with points.
 */
export function withRowNames(headings: string[], rows: string[][], separator: string): string[] {
  const below = rows.slice(0, ROWS_BELOW)
  const hasNames = below.length > 0 && below.every((cells) => cells.length === headings.length + 1)
  if (!hasNames || isRow(headings, below)) return headings
  // Where most have nothing in the last cell, it is the last that has no heading.
  if (below.filter((cells) => !cells.at(-1)!.trim()).length > below.length / 2) return headings
  const mayBeCut = separator === ',' && !below.flat().some((cell) => /^-?\d*\.\d+$/.test(cell))
  return mayBeCut ? headings : ['', ...headings]
}
