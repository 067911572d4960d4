import { isUtf8 } from 'node:buffer'
import { open, stat } from 'node:fs/promises'
import { isMissing } from '../../shared/missing'
import type { IpcResult } from '../../shared/result'
import type { TableData } from '../../shared/workspace'
import { envelope, fileReasonOf, log, pause, Refusal, readAt, readRegularFile, t } from '../app'
import { requireAbsolutePath } from './absolute-path'
import { cellsOf, findTable, isRow, partedByBlanks, ROWS_BELOW, withRowNames } from './table-without-headings'
import { utf8Of } from './utf16'
import { decimalMark, type Mark, pointWriter, textWriter, withoutGaps, withZero } from './written-numbers'

const MAX_TABLE_BYTES = 50 * 1024 * 1024

/** Laboratories call a test "Na", beside "K" and "TSH", and a gene "Null". Clinicians write "nil" for none. */
const WORDS = ['Na', 'Null', 'nil', 'Nil', 'NIL']

const LF = 10
const CR = 13
const BLANK = 32
const QUOTE = 34

/**
 * A TSV or CSV file: its header, and at most so many rows. With `pointed` numbers in columns of texts get a decimal point
 * too: what is written of them beside "24.1" must not say "1,089".
 */
export function readTable(path: string, maxRows = 2000, pointed = false): Promise<IpcResult<TableData>> {
  return envelope(
    () => read(requireAbsolutePath(path), maxRows, pointed),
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
  isWhole: boolean
}

/** The cells at the beginning of a table as they are written; a line that the limit cuts is left out. */
export async function readTableStart(
  path: string,
  { maxBytes, maxRows }: { maxBytes: number; maxRows: number },
): Promise<TableStart> {
  const { bytes, isWhole } = await readLines(path, maxBytes)
  // What of its only line was read is no header.
  if (!isWhole && !bytes.includes(LF)) throw new Refusal('EHEADER', t('erro.arquivo.tabela_sem_cabecalho'))
  return { ...(await separateCells(bytes, maxRows)), isWhole }
}

/** The cells as they are written, of however large a table: with every digit, and "NA" where somebody is called so. */
export async function readCells(path: string): Promise<{ columns: string[]; rows: string[][] }> {
  const bytes = await utf8Of(await readRegularFile(path))
  const { header, rows } = await separateCells(bytes, Number.POSITIVE_INFINITY)
  return { columns: header, rows }
}

async function read(path: string, maxRows: number, pointed: boolean): Promise<TableData> {
  const { bytes, isWhole } = await readLines(path, MAX_TABLE_BYTES)
  if (!isWhole) log.warn('[workspace] tabela maior que 50 MB, lendo apenas o início:', path)
  const { header, rows, totalRows, separator } = await separateCells(bytes, Math.max(maxRows, ROWS_BELOW))
  const lines = partedByBlanks([header, ...rows])
  const hasHeadings = !isRow(lines[0]!, lines.slice(1, ROWS_BELOW + 1))
  const headings = hasHeadings
    ? lines.shift()!
    : lines.reduce((widest, line) => (line.length > widest.length ? line : widest)).map(() => '')
  return {
    columns: headings.map((cell, i) => cell.trim() || `coluna_${i + 1}`),
    rows: await typedRows(lines.slice(0, maxRows), headings.length, separator, pointed),
    totalRows: hasHeadings ? totalRows : totalRows + 1,
    ...(!isWhole && { truncated: true }),
  }
}

/** The lines that fit into so many bytes. */
async function readLines(path: string, maxBytes: number): Promise<{ bytes: Buffer; isWhole: boolean }> {
  const file = await stat(path)
  if (!file.isFile()) throw new Refusal('ENOTFILE', t('erro.arquivo.nao_e_arquivo'))
  const isWhole = file.size <= maxBytes
  const bytes = await readStart(path, Math.min(file.size, maxBytes))
  if (bytes.subarray(0, 8192).includes(0)) throw new Refusal('EBINARY', t('erro.arquivo.tabela_binaria'))
  const lastLine = isWhole ? -1 : bytes.lastIndexOf(LF)
  return { bytes: lastLine < 0 ? bytes : bytes.subarray(0, lastLine + 1), isWhole }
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

/** Text of spreadsheets saved in Brazil is often Windows-1252, which is never valid UTF-8 by chance. */
export function decoderFor(bytes: Buffer): (part: Buffer) => string {
  if (isUtf8(bytes)) return (part) => part.toString()
  const shown = (character: string) => WINDOWS_80_TO_9F[character.charCodeAt(0) - 0x80]!
  return (part) => part.toString('latin1').replace(/[\x80-\x9f]/g, shown)
}

// Node's TextDecoder for Windows-1252 leaves these as control characters.
const WINDOWS_80_TO_9F = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

async function separateCells(file: Buffer, maxRows: number) {
  const text = file.subarray(file.toString('utf8', 0, 3) === '\uFEFF' ? 3 : 0)
  if (!text.some((byte) => byte > BLANK)) throw new Refusal('EEMPTY', t('erro.arquivo.tabela_vazia'))
  // A first line may tell Excel the separator. R itself writes "a" "b".
  const start = text.toString('latin1', 0, 8192)
  const told = /^sep=([^\r\n])(?=[\r\n]|$)/i.exec(start)
  const marks = told?.[1] ?? (/^"[^"]*" "/.test(start) ? ' ' : '\t,;')
  const parting = `${marks.replace(/[\\\]^-]/, '\\$&')}\r\n`
  const bytes = text.subarray(told?.[0].length ?? 0)
  if (bytes.includes('\\"')) await doubleMarks(bytes, parting)
  const record = recordReader(bytes, parting)

  const starts: number[] = []
  const lines: string[] = []
  while (lines.length < 20 && record.next()) {
    await pause.ifDue()
    const line = record.text()
    if (!/[^\t,; \u00a0]/.test(line)) continue
    starts.push(record.start)
    lines.push(line)
  }
  const { above, separator } = findTable(lines, marks)

  const rows: string[][] = []
  let total = 0
  record.end = starts[above] ?? bytes.length
  for (let line = 1; record.next(); line++) {
    if (line % 512 === 0) await pause.ifDue()
    // Only what begins so may be an empty line.
    const mayBeEmpty = bytes[record.start]! <= BLANK || bytes[record.start + 1]! <= QUOTE
    const cells = total <= maxRows || mayBeEmpty ? cellsOf(record.text(), separator) : []
    if (cells.length === 1 && !cells[0]!.trim()) continue
    if (total <= maxRows) rows.push(cells)
    total++
  }
  const header = rows.shift()
  if (!header) throw new Refusal('EHEADER', t('erro.arquivo.tabela_sem_cabecalho'))
  return {
    header: withRowNames(header, rows, separator),
    rows,
    totalRows: total - 1,
    separator,
  }
}

/**
 * R writes \" for a quotation mark inside quotes, where others double it. What stands before the next one tells these from the end of
 * "C:\data\", behind which the next one begins a cell.
 */
async function doubleMarks(bytes: Buffer, parting: string): Promise<void> {
  const goesOn = `[^"]*[^"${parting}]"`
  const escaped = new RegExp(`\\\\"(?=${goesOn}|"(?!${goesOn}|"))`, 'g')
  const characters = bytes.toString('latin1')
  while (escaped.test(characters)) {
    bytes[escaped.lastIndex - 2] = QUOTE
    await pause.ifDue()
  }
}

/**
 * What gives the record that begins at a place, and where the next one does. Separators and quotes are the same bytes in every
 * encoding we read, so records are found in the bytes, and only the rows that are kept become text.
 */
function recordReader(bytes: Buffer, parting: string) {
  const decode = decoderFor(bytes)
  // A quote that nothing closes is a plain character, or it would swallow all other rows.
  const quoted = `(?<![^${parting}])(?:"[^"]*")+(?!")`
  const cell = new RegExp(quoted, 'g')
  // Separators inside quotes travel as halves of characters, which no text holds, until the cells are cut.
  const special = new RegExp(`""|[${parting}]`, 'g')
  const hidden = (found: string) => (found === '""' ? '"' : String.fromCharCode(0xdc00 + found.charCodeAt(0)))
  const unquoted = (text: string) => text.slice(1, -1).replace(special, hidden)
  // Most files hold neither: their lines are found much faster.
  const isPlain = !bytes.includes(QUOTE) && !bytes.includes(CR)
  const line = new RegExp(`(?:[^"\r\n]+|${quoted}|")*`, 'y')
  const characters = isPlain ? '' : bytes.toString('latin1')
  const record = {
    start: 0,
    end: 0,
    /** Whether another one follows. */
    next(): boolean {
      while (bytes[record.end] === LF || bytes[record.end] === CR) record.end++
      record.start = line.lastIndex = record.end
      const end = isPlain ? bytes.indexOf(LF, record.start) : line.test(characters) ? line.lastIndex : -1
      record.end = end < 0 ? bytes.length : end
      return record.start < bytes.length
    },
    text(): string {
      const text = decode(bytes.subarray(record.start, record.end))
      return text.includes('"') ? text.replace(cell, unquoted) : text
    },
  }
  return record
}

/** Rows as long as the header; a column is numeric when every cell that isn't missing is a number. */
async function typedRows(lines: string[][], width: number, separator: string, pointed: boolean) {
  const present = Array.from({ length: width }, (): string[] => [])
  const rows: TableData['rows'] = []
  for (const line of lines) {
    const row: (typeof rows)[number] = new Array(width)
    for (let column = 0; column < width; column++) {
      const text = withZero(line[column] ?? '').trim()
      row[column] = text
      if (!isMissing(text)) present[column]!.push(withoutGaps(text))
    }
    rows.push(row)
    if (rows.length % 512 === 0) await pause.ifDue()
  }
  // Few tables need it, and only texts tell it.
  let known: Mark | undefined
  const mark = () => (known ??= decimalMark(present, separator))
  for (const [column, cells] of present.entries()) {
    const withPoint = pointWriter(cells, mark)
    const written = !withPoint && pointed ? textWriter(cells, mark) : null
    let next = 0
    for (const row of rows) {
      const text = row[column] as string
      if (isMissing(text)) row[column] = WORDS.includes(text) && !withPoint ? text : null
      else if (withPoint) row[column] = Number(withPoint(cells[next++]!))
      else if (written) row[column] = written(cells[next++]!) ?? text
    }
    await pause.ifDue()
  }
  return rows
}
