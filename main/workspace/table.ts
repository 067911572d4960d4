import { isUtf8 } from 'node:buffer'
import { open, stat } from 'node:fs/promises'
import type { IpcResult } from '../../shared/result'
import type { TableData } from '../../shared/workspace'
import { envelope, fileReasonOf, log, pause, Refusal, readAt, readRegularFile, t } from '../app'
import { requireAbsolutePath } from './absolute-path'
import {
  cellsOf,
  isRow,
  linesAbove,
  MISSING,
  partedByBlanks,
  ROWS_BELOW,
  separatorOf,
  withRowNames,
} from './table-without-headings'
import { utf8Of } from './utf16'
import { decimalMark, type Mark, pointWriter, withoutGaps, withPointedNumbers } from './written-numbers'

const MAX_TABLE_BYTES = 50 * 1024 * 1024
const DEFAULT_ROWS = 2000
const MAX_ROWS = 1_000_000

const LF = 10
const CR = 13
const BLANK = 32
const QUOTE = 34

type Cell = string | number | null

/**
 * A TSV or CSV file: its header, and at most so many rows. With `pointed` numbers in columns of texts get a decimal point
 * too: what is written of them beside "24.1" must not say "1,089".
 */
export function readTable(path: string, maxRows?: number, pointed = false): Promise<IpcResult<TableData>> {
  const limit =
    Number.isFinite(maxRows) && maxRows! > 0 ? Math.min(Math.trunc(maxRows!), MAX_ROWS) : DEFAULT_ROWS
  return envelope(
    () => read(requireAbsolutePath(path), limit, pointed),
    (error) => {
      log.warn('[workspace] falha ao ler tabela', path, fileReasonOf(error))
      return new Refusal('EREAD', t('erro.arquivo.ler_tabela', { detalhe: fileReasonOf(error) }))
    },
  )
}

export interface TableStart {
  header: string[]
  rows: string[][]
  /** Of the part that was read. */
  totalRows: number
  separator: string
  /** The first lines from the header on: a title above it may name somebody. */
  lines: string[]
  isWhole: boolean
}

/** The cells at the beginning of a table as they are written; a line that the limit cuts is left out. */
export async function readTableStart(
  path: string,
  { maxBytes, maxRows, maxLines }: { maxBytes: number; maxRows: number; maxLines: number },
): Promise<TableStart> {
  const { size } = await stat(path)
  const isWhole = size <= maxBytes
  const start = await readStart(path, Math.min(size, maxBytes))
  refuseBinary(start)
  // What of its only line was read is no header.
  if (!isWhole && !start.includes(LF)) throw new Refusal('EHEADER', t('erro.arquivo.tabela_sem_cabecalho'))
  const bytes = isWhole ? start : withoutPartialLine(start)
  const { table, ...cells } = await separateCells(bytes, maxRows)
  return { ...cells, lines: firstLines(table, maxLines), isWhole }
}

function firstLines(bytes: Buffer, count: number): string[] {
  const lines: string[] = []
  const decode = decoderFor(bytes)
  for (let start = 0; lines.length < count && start < bytes.length; ) {
    const found = bytes.indexOf(LF, start)
    const end = found < 0 ? bytes.length : found
    lines.push(decode(bytes.subarray(start, end)).replace(/^\ufeff|\r$/g, ''))
    start = end + 1
  }
  return lines
}

/** The cells as they are written, of however large a table: with every digit, and "NA" where somebody is called so. */
export async function readCells(path: string): Promise<{ columns: string[]; rows: string[][] }> {
  const { header, rows } = await separateCells(
    await utf8Of(await readRegularFile(path)),
    Number.POSITIVE_INFINITY,
  )
  return { columns: header, rows }
}

async function read(path: string, maxRows: number, pointed: boolean): Promise<TableData> {
  const file = await stat(path)
  if (!file.isFile()) throw new Refusal('ENOTFILE', t('erro.arquivo.nao_e_arquivo'))
  const cut = file.size > MAX_TABLE_BYTES
  if (cut) {
    const mb = (file.size / 1024 / 1024).toFixed(1)
    log.warn('[workspace] tabela maior que 50 MB, lendo apenas o início:', path, `${mb} MB`)
  }
  const bytes = await readStart(path, Math.min(file.size, MAX_TABLE_BYTES))
  refuseBinary(bytes)
  const table = await parseTable(cut ? withoutPartialLine(bytes) : bytes, maxRows, pointed)
  return cut ? { ...table, truncated: true } : table
}

function refuseBinary(bytes: Buffer): void {
  if (bytes.subarray(0, 8192).includes(0)) throw new Refusal('EBINARY', t('erro.arquivo.tabela_binaria'))
}

/** So many bytes of a text. */
export async function readStart(path: string, length: number): Promise<Buffer> {
  const file = await open(path, 'r')
  try {
    return await utf8Of(await readAt(file, 0, Buffer.allocUnsafe(length)))
  } finally {
    await file.close()
  }
}

function withoutPartialLine(bytes: Buffer): Buffer {
  const lastLine = bytes.lastIndexOf(LF)
  return lastLine > 0 ? bytes.subarray(0, lastLine) : bytes
}

/** Text of spreadsheets saved in Brazil is often Windows-1252, which is never valid UTF-8 by chance. */
export function decoderFor(bytes: Buffer): (part: Uint8Array) => string {
  if (isUtf8(bytes)) return (part) => Buffer.from(part.buffer, part.byteOffset, part.length).toString('utf8')
  return (part) =>
    Buffer.from(part.buffer, part.byteOffset, part.length)
      .toString('latin1')
      .replace(/[\x80-\x9f]/g, (character) => WINDOWS_80_TO_9F[character.charCodeAt(0) - 0x80]!)
}

// Node's TextDecoder for Windows-1252 leaves these as control characters.
const WINDOWS_80_TO_9F = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/**
 * Separators and quotes are the same bytes in every encoding we read, so records are found in the
 * bytes, and only the rows that are kept become text.
 */
async function parseTable(file: Buffer, maxRows: number, pointed: boolean): Promise<TableData> {
  const { header, rows, totalRows, separator } = await separateCells(file, Math.max(maxRows, ROWS_BELOW))
  const lines = partedByBlanks([header, ...rows])
  const hasHeadings = !isRow(lines[0]!, lines.slice(1, ROWS_BELOW + 1))
  const headings = hasHeadings ? lines.shift()! : new Array<string>(widestOf(lines)).fill('')
  return {
    columns: headings.map((cell, i) => cell.trim() || `coluna_${i + 1}`),
    rows: await typedRows(lines.slice(0, maxRows), headings.length, separator, pointed),
    totalRows: hasHeadings ? totalRows : totalRows + 1,
  }
}

function widestOf(lines: string[][]): number {
  return lines.reduce((widest, { length }) => Math.max(widest, length), 0)
}

async function separateCells(file: Buffer, maxRows: number) {
  const text = file.subarray(file[0] === 0xef && file[1] === 0xbb && file[2] === 0xbf ? 3 : 0)
  if (!text.some((byte) => byte > BLANK)) throw new Refusal('EEMPTY', t('erro.arquivo.tabela_vazia'))
  // A first line may tell Excel the separator. R itself writes "a" "b".
  const told = /^sep=([^\r\n])(\r\n?|\n|$)/i.exec(text.toString('latin1', 0, 8))
  const areBlanks = /^"[^"]*" "/.test(text.toString('latin1', 0, 8192))
  const marks = told?.[1] ?? (areBlanks ? ' ' : '\t,;')
  const bytes = text.subarray(told?.[0].length ?? 0)
  const decode = decoderFor(bytes)
  const hide = quoteHider(marks)
  const scanner = new RecordScanner(bytes, marks)
  const record = () => {
    const text = decode(bytes.subarray(scanner.start, scanner.end))
    return scanner.quoted ? hide(text) : text
  }

  const starts: number[] = []
  const lines: string[] = []
  while (lines.length < 20 && scanner.next()) {
    const line = record()
    // Any number of empty lines may stand above.
    if (lines.length === 0 && !/[^\t,; \u00a0]/.test(line)) continue
    starts.push(scanner.start)
    lines.push(line)
  }
  const above = linesAbove(lines, marks)
  const separator = separatorOf(lines.slice(above), marks)
  scanner.position = starts[above] ?? 0

  let header: string[] | null = null
  const rows: string[][] = []
  let totalRows = 0
  while (scanner.next()) {
    if (scanner.blank) continue
    if (!header || rows.length < maxRows) {
      const cells = cellsOf(record(), separator)
      if (!header) {
        header = cells
        continue
      }
      rows.push(cells)
    }
    totalRows++
    if (totalRows % 512 === 0) await pause.ifDue()
  }
  if (!header) throw new Refusal('EHEADER', t('erro.arquivo.tabela_sem_cabecalho'))
  return {
    header: withRowNames(header, rows, separator),
    rows,
    totalRows,
    separator,
    table: bytes.subarray(starts[above]),
  }
}

/** Finds one record after the other without making text of them. */
class RecordScanner {
  start = 0
  end = 0
  /** The record holds a quoted cell. */
  quoted = false
  /** The record is one cell of white space. */
  blank = true
  position = 0
  /** This quote is never closed: it is a plain character, or it would swallow all other rows. */
  private plainQuote = -1
  private readonly parts = new Uint8Array(256)
  private readonly hasQuotes: boolean
  private readonly hasReturns: boolean

  constructor(
    private readonly bytes: Buffer,
    marks: string,
  ) {
    for (const mark of marks) this.parts[mark.charCodeAt(0)] = 1
    this.hasQuotes = bytes.includes(QUOTE)
    this.hasReturns = bytes.includes(CR)
  }

  next(): boolean {
    if (this.position >= this.bytes.length) return false
    this.start = this.position
    if (this.hasQuotes || this.hasReturns) this.scanRecord()
    else this.scanLine()
    return true
  }

  /** Most files hold neither quotes nor carriage returns: their lines are found much faster. */
  private scanLine(): void {
    const { bytes, parts, start } = this
    const lineEnd = bytes.indexOf(LF, start)
    this.end = lineEnd < 0 ? bytes.length : lineEnd
    this.position = this.end + 1
    let i = start
    while (i < this.end && bytes[i]! <= BLANK && !parts[bytes[i]!]) i++
    this.blank = i === this.end
  }

  private scanRecord(): void {
    const { bytes, parts } = this
    const length = bytes.length
    let i = this.position
    let inQuotes = false
    let opened = 0
    let cellEmpty = true
    let quoted = false
    let blank = true
    for (; i < length; i++) {
      const byte = bytes[i]!
      if (inQuotes) {
        if (byte !== QUOTE) {
          cellEmpty = false
          if (byte > BLANK) blank = false
        } else if (bytes[i + 1] === QUOTE) {
          i++
          cellEmpty = false
          blank = false
        } else {
          inQuotes = false
        }
      } else if (byte === QUOTE && cellEmpty && i !== this.plainQuote) {
        inQuotes = true
        opened = i
        quoted = true
      } else if (parts[byte]) {
        cellEmpty = true
        blank = false
      } else if (byte === LF || byte === CR) {
        break
      } else {
        cellEmpty = false
        if (byte > BLANK) blank = false
      }
    }
    if (inQuotes) {
      this.plainQuote = opened
      this.scanRecord()
      return
    }
    this.end = i
    this.quoted = quoted
    this.blank = blank
    this.position = bytes[i] === CR && bytes[i + 1] === LF ? i + 2 : i + 1
  }
}

/**
 * What takes the quotes off the cells of a record. Separators inside them travel as halves of characters, which no text holds, until
 * the cells are cut.
 */
function quoteHider(marks: string): (record: string) => string {
  const codes = [...marks].map((mark) => `\\x${mark.charCodeAt(0).toString(16).padStart(2, '0')}`).join('')
  const quoted = new RegExp(`"(?<=(?:^|[${codes}])")([^"]*(?:""[^"]*)*)"(?!")`, 'g')
  const special = new RegExp(`""|[${codes}]`, 'g')
  const hidden = (found: string) => (found === '""' ? '"' : String.fromCharCode(0xdc00 + found.charCodeAt(0)))
  const shown = (_: string, text: string) => text.replace(special, hidden)
  // Most records need no look at each cell.
  const cell = `(?:"[^"${codes}]*"|[^"${codes}]*)`
  const plain = new RegExp(`^${cell}(?:[${codes}]${cell})*$`)
  return (record) => (plain.test(record) ? record.replaceAll('"', '') : record.replace(quoted, shown))
}

const isMissing = (text: string) => text.length <= 4 && MISSING.test(text)

/** Rows as long as the header; a column is numeric when every cell that isn't missing is a number. */
async function typedRows(
  texts: string[][],
  width: number,
  separator: string,
  pointed: boolean,
): Promise<Cell[][]> {
  const rows: Cell[][] = []
  const present = Array.from({ length: width }, (): string[] => [])
  for (const cells of texts) {
    const row: Cell[] = new Array(width)
    for (let column = 0; column < width; column++) {
      const text = cells[column]?.trim() ?? ''
      row[column] = isMissing(text) ? null : text
      if (row[column] !== null) present[column]!.push(withoutGaps(text))
    }
    rows.push(row)
    if (rows.length % 512 === 0) await pause.ifDue()
  }
  // Few tables need it, and only texts tell it.
  let known: Mark | undefined
  const mark = () => {
    known ??= decimalMark(present, separator)
    return known
  }
  for (let column = 0; column < width; column++) {
    const cells = present[column]!
    const withPoint = pointWriter(cells, separator, mark)
    const written = !withPoint && pointed ? withPointedNumbers(cells, separator, mark) : []
    let next = 0
    rows.forEach((row, i) => {
      if (row[column] !== null) {
        row[column] = withPoint ? Number(withPoint(cells[next]!)) : (written[next] ?? row[column]!)
        next++
      } else if (!withPoint && texts[i]![column]?.trim() === 'Na') {
        // Laboratories call a test so, beside "K" and "TSH".
        row[column] = 'Na'
      }
    })
    await pause.ifDue()
  }
  return rows
}
