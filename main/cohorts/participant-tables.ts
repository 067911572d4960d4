import { join } from 'node:path'
import type { CohortParticipant } from '../../shared/cohorts'
import { messageOf } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import type { TableData } from '../../shared/workspace'
import { codeOf, log, numero, readJson, recusar, t } from '../app'
import { readTable } from '../workspace'
import type { ColumnDescription, ParticipantsSidecar } from './dictionary'
import { rowsByPerson } from './visit-column'
import { findTimes, findVisits, type Visits } from './which-visit'
import { type Disagreement, findOwners, type Owners } from './whose-row'

/** What a table says of people whom the project knows. */
export interface ParticipantTable {
  /** The file's name. */
  arquivo: string
  /** Their rows alone. */
  table: TableData
  /** Where each column stands, but for the one that identifies the participants. */
  colunas: Map<string, number>
  /** Names that an earlier column has, or one that the cohort's table makes itself: those columns are left out. */
  namesakes: Set<string>
  owners: Owners
  /** Null when nothing tells which session a row is of. */
  visits: Visits | null
  /** The column that tells the order of visits that are no sessions of the project; null where none does. */
  order: number | null
  /** Each row's visit; null where no column tells it. */
  visitas: (string | null)[] | null
  /** Each participant's rows by their place, the first visit's first. */
  linhas: Map<number, number[]>
  /** The other people that the table names, and how many rows name nobody. */
  strangers: Set<string>
  nameless: number
}

/** What a table is read for. */
export interface TableUse {
  arquivo: string
  participantes: CohortParticipant[]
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
/** Rows that a refusal names. */
const SHOWN_ROWS = 3
const DATE_COLUMNS = ['acq_time', 'date', 'data']
const MAX_SESSION_ROWS = 5000

/** Null for a table that speaks of nobody in the project. */
export async function tabelaPorParticipante(
  table: TableData,
  { arquivo, participantes, isOwnColumn }: TableUse,
): Promise<ParticipantTable | null> {
  const owners = await findOwners(
    table,
    participantes.map(({ id }) => id),
  )
  if (!owners) return null
  if ('rows' in owners) {
    const key = owners.areNumbersShared ? 'numeros_de_varios' : 'identificadores_discordam'
    return refuse(`erro.coorte.${key}`, table, arquivo, owners)
  }
  const { known, strangers, nameless } = partedRows(table, owners)
  const own = { ...table, rows: known.map((row) => table.rows[row]!) }
  const { person, visit } = owners
  const ownersOfOwn = {
    ...owners,
    person: Int32Array.from(known, (row) => person[row]!),
    visit: visit && known.map((row) => visit[row]!),
  }
  const sessions = participantes.map(({ sessoes }) => sessoes.map(({ id }) => id))
  const visits = await findVisits(own, ownersOfOwn, sessions)
  if (visits && 'rows' in visits) {
    const rows = visits.rows.map((row) => known[row]!)
    return refuse('erro.coorte.visitas_discordam', table, arquivo, { ...visits, rows })
  }
  const colunas = new Map<string, number>()
  const namesakes = new Set<string>()
  table.columns.forEach((nome, i) => {
    if (i === owners.column) return
    if (colunas.has(nome) || isOwnColumn(nome)) namesakes.add(nome)
    else colunas.set(nome, i)
  })
  const linhas = rowsByPerson(ownersOfOwn.person)
  const times = visits ?? (linhas.size < known.length ? await findTimes(own, ownersOfOwn) : null)
  const timeOf = (row: number) => times?.time[row] ?? Number.MAX_VALUE
  for (const rows of linhas.values()) rows.sort((a, b) => timeOf(a) - timeOf(b))
  const order = visits ? null : (times?.column ?? null)
  return {
    arquivo,
    table: own,
    colunas,
    namesakes,
    owners: ownersOfOwn,
    visits,
    order,
    visitas: times?.labels ?? null,
    linhas,
    strangers,
    nameless,
  }
}

/** The rows of those whom the project knows, and who or what is in the others. */
function partedRows({ rows }: TableData, { column, person, alike, below }: Owners) {
  const known: number[] = []
  const strangers = new Set<string>()
  let nameless = 0
  for (const [i, row] of rows.entries()) {
    const cell = row[column] ?? null
    if (person[i]! >= 0) known.push(i)
    else if (cell !== null) strangers.add(String(cell))
    // Spreadsheets write the rows that were emptied as well.
    else if (!below && row.some((cell) => cell !== null)) nameless++
  }
  for (const text of alike.flatMap(({ texts }) => texts)) strangers.delete(text)
  return { known, strangers, nameless }
}

function refuse(
  key: `erro.coorte.${'identificadores_discordam' | 'numeros_de_varios' | 'visitas_discordam'}`,
  { columns, rows }: TableData,
  arquivo: string,
  { columns: [a, b], rows: apart }: Disagreement,
): never {
  const linhas = apart.slice(0, SHOWN_ROWS).map((i) => {
    const values = { n: `${i + 1}`, a: String(rows[i]![a] ?? ''), b: String(rows[i]![b] ?? '') }
    return t('erro.coorte.linha_discordante', values)
  })
  const values = { arquivo, a: columns[a]!, b: columns[b]!, linhas: linhas.join('; ') }
  return recusar(key, values, 'EAMBIGUOUS')
}

export function columnsOf(table: ParticipantTable | null): string[] {
  return table ? [...table.colunas.keys()] : []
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
