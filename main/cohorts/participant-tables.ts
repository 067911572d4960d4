import { join } from 'node:path'
import nomes from '../../r-library/lib/data/person-columns.txt?raw'
import type { CohortCell } from '../../shared/cohorts'
import { messageOf } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import type { TableData } from '../../shared/workspace'
import { codeOf, log, numero, pause, readJson, recusar } from '../app'
import { readTable } from '../workspace'
import type { ColumnDescription, ParticipantsSidecar } from './dictionary'

/** A table's rows by the participants they speak of. */
export interface ParticipantTable {
  /** Where each column stands, but for the one that identifies the participants. */
  colunas: Map<string, number>
  /** Names that several columns have: the first of them counts. */
  namesakes: Set<string>
  /** The first row of each participant, by label. */
  linhas: Map<string, CohortCell[]>
  /** Where a row says whom it speaks of. */
  identificador: number
  /** Rows that name nobody, or somebody whom an earlier row names. */
  repeated: number
}

export const MAX_LINHAS_TABELA = 200_000
const COLUNAS_IDENTIFICADOR = nomes.trim().split('\n')
const COLUNAS_SITIO = new Set(
  (
    'site sitio sítio sitio_id site_id centro center centre scanner scanner_id ' +
    'manufacturer fabricante equipamento device'
  ).split(' '),
)
const DATE_COLUMNS = ['acq_time', 'date', 'data']
const MAX_SESSION_ROWS = 5000
/** Without a known name, a column identifies participants when its first rows nearly all look like "sub-01". */
const SAMPLED_ROWS = 200
const ALMOST_ALL = 0.9

/** "sub-01", "SUB_01" and "01" name the same participant. */
export function normalizarRotulo(value: CohortCell): string {
  return String(value ?? '')
    .trim()
    .replace(/^sub[-_]?/i, '')
    .toLowerCase()
}

/** Null for a table that doesn't say whom its rows speak of. */
export async function tabelaPorParticipante(table: TableData): Promise<ParticipantTable | null> {
  const identificador = acharColunaIdentificador(table)
  const linhas = new Map<string, CohortCell[]>()
  let repeated = 0
  for (const row of table.rows) {
    const rotulo = normalizarRotulo(row[identificador] ?? null)
    if (rotulo && !linhas.has(rotulo)) linhas.set(rotulo, row)
    // Spreadsheets write the rows that were emptied as well.
    else if (row.some((cell) => cell !== null)) repeated++
    await pause.ifDue()
  }
  if (linhas.size === 0) return null
  const colunas = new Map<string, number>()
  const namesakes = new Set<string>()
  table.columns.forEach((nome, i) => {
    if (colunas.has(nome)) namesakes.add(nome)
    else if (i !== identificador) colunas.set(nome, i)
  })
  return { colunas, namesakes, linhas, identificador, repeated }
}

export function columnsOf(table: ParticipantTable | null): string[] {
  return table ? [...table.colunas.keys()] : []
}

/** What a table says of one participant, by column. */
export function attributesIn(table: ParticipantTable | null, rotulo: string): Record<string, CohortCell> {
  const row = table?.linhas.get(rotulo)
  if (!table || !row) return {}
  return Object.fromEntries([...table.colunas].map(([coluna, i]) => [coluna, row[i]!]))
}

/** Refuses a table of which only the beginning was read. */
export function requireWhole({ rows, totalRows, truncated }: TableData, arquivo: string): void {
  if (!truncated && rows.length === totalRows) return
  recusar('erro.coorte.tabela_grande_demais', { arquivo, limite: numero(MAX_LINHAS_TABELA) }, 'ELIMIT')
}

function acharColunaIdentificador({ columns, rows }: TableData): number {
  const names = columns.map((name) => name.trim().toLowerCase())
  const known = COLUNAS_IDENTIFICADOR.find((name) => names.includes(name))
  if (known) return names.indexOf(known)
  return columns.findIndex((_, column) => {
    const seen = rows.slice(0, SAMPLED_ROWS).flatMap((row) => row[column] ?? [])
    const alike = seen.filter((cell) => /^sub-[a-z0-9]+$/i.test(String(cell)))
    return seen.length > 0 && alike.length >= ALMOST_ALL * seen.length
  })
}

/** The column that tells where a participant was scanned. */
export function escolherColunaSitio(colunas: string[], pedida = ''): string | null {
  if (colunas.includes(pedida)) return pedida
  return colunas.find((coluna) => COLUNAS_SITIO.has(coluna.trim().toLowerCase())) ?? null
}

/** What "participants.json" says of each column. */
export async function lerSidecarParticipantes(root: string): Promise<ParticipantsSidecar> {
  const path = join(root, 'participants.json')
  try {
    const content = await readJson(path)
    return new Map(
      Object.entries(isRecord(content) ? content : {}).flatMap(([coluna, value]) =>
        isRecord(value) ? [[coluna, descriptionOf(value)]] : [],
      ),
    )
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') log.warn('[coorte] participants.json ilegível em', root, messageOf(error))
    return new Map()
  }
}

function descriptionOf({ Description, Units, Levels }: Record<string, unknown>): ColumnDescription {
  return {
    Description: trimmed(Description),
    Units: trimmed(Units),
    ...(isRecord(Levels)
      ? { Levels: Object.entries(Levels).map(([codigo, rotulo]) => [codigo, labelOf(rotulo)]) }
      : {}),
  }
}

/** Newer datasets describe a level as they describe a column. */
function labelOf(rotulo: unknown): string {
  return isRecord(rotulo) ? trimmed(rotulo.Description) : String(rotulo ?? '')
}

/** The date of each session that a subject's own table dates, by the session's name. */
export async function lerSessionsTsv(path: string): Promise<Map<string, string>> {
  const read = await readTable(path, MAX_SESSION_ROWS)
  if (!read.ok) {
    log.warn('[coorte] sessions.tsv ilegível', path, read.error)
    return new Map()
  }
  const names = read.data.columns.map((name) => name.trim().toLowerCase())
  const session = names.indexOf('session_id')
  const date = names.findIndex((name) => DATE_COLUMNS.includes(name))
  if (session < 0 || date < 0) return new Map()
  const dated = read.data.rows.filter((row) => row[session] !== null && row[date] !== null)
  return new Map(dated.map((row) => [String(row[session]), String(row[date])]))
}
