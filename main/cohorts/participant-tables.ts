import { join } from 'node:path'
import type { CohortCell } from '../../shared/cohorts'
import { messageOf } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import type { TableData } from '../../shared/workspace'
import { codeOf, log, numero, pause, readJson, recusar } from '../app'
import { readTable } from '../workspace'
import type { ColumnDescription, ParticipantsSidecar } from './dictionary'
import { findIdentifier, type Identifier, normalizarRotulo } from './identifiers'

/** A table's rows by the participants they speak of. */
export interface ParticipantTable {
  /** The file's name. */
  arquivo: string
  /** Where each column stands, but for the one that identifies the participants. */
  colunas: Map<string, number>
  /** Names that an earlier column has, or one that the cohort's table makes itself: those columns are left out. */
  namesakes: Set<string>
  /** The first row of each participant, by label. */
  linhas: Map<string, CohortCell[]>
  identificador: Identifier
  /** Rows that name nobody, or somebody whom an earlier row names. */
  repeated: number
}

/** What a table is read for. */
export interface TableUse {
  arquivo: string
  /** The labels of the project's participants. */
  people: Set<string>
  /** Tells the names of columns that the cohort's table makes itself. */
  isOwnColumn: (nome: string) => boolean
}

export const MAX_LINHAS_TABELA = 200_000
const COLUNAS_SITIO = new Set(
  (
    'site sitio sítio sitio_id site_id centro center centre scanner scanner_id ' +
    'manufacturer fabricante equipamento device'
  ).split(' '),
)
const DATE_COLUMNS = ['acq_time', 'date', 'data']
const MAX_SESSION_ROWS = 5000

/** Null for a table that doesn't say whom its rows speak of. */
export async function tabelaPorParticipante(
  table: TableData,
  { arquivo, people, isOwnColumn }: TableUse,
): Promise<ParticipantTable | null> {
  const identificador = findIdentifier(table, people, arquivo)
  const linhas = new Map<string, CohortCell[]>()
  let repeated = 0
  for (const row of table.rows) {
    const rotulo = normalizarRotulo(row[identificador.column] ?? null)
    if (rotulo && !linhas.has(rotulo)) linhas.set(rotulo, row)
    // Spreadsheets write the rows that were emptied as well.
    else if (row.some((cell) => cell !== null)) repeated++
    await pause.ifDue()
  }
  if (linhas.size === 0) return null
  const colunas = new Map<string, number>()
  const namesakes = new Set<string>()
  table.columns.forEach((nome, i) => {
    if (i === identificador.column) return
    if (colunas.has(nome) || isOwnColumn(nome)) namesakes.add(nome)
    else colunas.set(nome, i)
  })
  return { arquivo, colunas, namesakes, linhas, identificador, repeated }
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
