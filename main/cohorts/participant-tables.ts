import { join } from 'node:path'
import type { CohortCell, CohortParticipant } from '../../shared/cohorts'
import { messageOf } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import type { TableData } from '../../shared/workspace'
import { codeOf, log, numero, readJson, recusar, t } from '../app'
import { readTable } from '../workspace'
import type { ColumnDescription, ParticipantsSidecar } from './dictionary'
import { isTrait } from './traits'
import { findVisits, firstVisit, rowsByPerson, type Visits } from './which-visit'
import { type Disagreement, findOwners, type Owners } from './whose-row'

/** A table of people, with the rows of those whom the project knows. */
export interface ParticipantTable {
  /** The file's name. */
  arquivo: string
  table: TableData
  /** Where each column stands, but for the one that identifies the participants. */
  colunas: Map<string, number>
  /** Names that an earlier column has, or one that the cohort's table makes itself: those columns are left out. */
  namesakes: Set<string>
  owners: Owners
  /** Null when nothing tells which session a row is of. */
  visits: Visits | null
  /** Each participant's rows, by their place. */
  linhas: Map<number, number[]>
}

/** What a table is read for. */
export interface TableUse {
  arquivo: string
  participantes: CohortParticipant[]
  /** Tells the names of columns that the cohort's table makes itself. */
  isOwnColumn: (nome: string) => boolean
}

/** What a table says of a participant, and of each of their sessions. */
export interface Told {
  atributos: Cells
  sessoes: Cells[]
}

type Cells = Record<string, CohortCell>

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
  if ('rows' in owners) return refuse('erro.coorte.identificadores_discordam', table, arquivo, owners)
  const sessions = participantes.map(({ sessoes }) => sessoes.map(({ id }) => id))
  const visits = await findVisits(table, owners, sessions)
  if (visits && 'rows' in visits) return refuse('erro.coorte.visitas_discordam', table, arquivo, visits)
  const colunas = new Map<string, number>()
  const namesakes = new Set<string>()
  table.columns.forEach((nome, i) => {
    if (i === owners.column) return
    if (colunas.has(nome) || isOwnColumn(nome)) namesakes.add(nome)
    else colunas.set(nome, i)
  })
  return { arquivo, table, colunas, namesakes, owners, visits, linhas: rowsByPerson(owners.person) }
}

function refuse(
  key: 'erro.coorte.identificadores_discordam' | 'erro.coorte.visitas_discordam',
  { columns, rows }: TableData,
  arquivo: string,
  { columns: [a, b], rows: apart }: Disagreement,
): never {
  const linhas = apart.slice(0, SHOWN_ROWS).map((i) => {
    const values = { n: `${i + 1}`, a: String(rows[i]![a]), b: String(rows[i]![b]) }
    return t('erro.coorte.linha_discordante', values)
  })
  const values = { arquivo, a: columns[a]!, b: columns[b]!, linhas: linhas.join('; ') }
  return recusar(key, values, 'EAMBIGUOUS')
}

export function columnsOf(table: ParticipantTable | null): string[] {
  return table ? [...table.colunas.keys()] : []
}

/**
 * What a table says of the participant at this place. Each session has its own row's values; without a row only those that are the
 * same in all of the person's rows. The whole person has the first visit's.
 */
export function toldOf(table: ParticipantTable | null, place: number, { sessoes }: CohortParticipant): Told {
  const rows = table?.linhas.get(place)
  if (!table || !rows) return { atributos: {}, sessoes: sessoes.map(() => ({})) }
  const { visits } = table
  if (!visits) {
    const [first, other] = [cellsIn(table, rows, rows[0]!), cellsIn(table, rows, null)]
    return {
      atributos: first,
      sessoes: sessoes.map((_, i) => (i === 0 || rows.length === 1 ? first : other)),
    }
  }
  const rowOf = (id: string | null) =>
    rows.find((row) => visits.sessions[visits.session[row]!] === id) ?? null
  const first = firstVisit(
    visits,
    rows,
    sessoes.map(({ id }) => id),
  )
  return {
    atributos: cellsIn(table, rows, first),
    sessoes: sessoes.map(({ id }) => cellsIn(table, rows, rowOf(id))),
  }
}

/** The cells of one of a person's rows. Where it says nothing of what hardly changes in people, their other rows do. */
function cellsIn({ table, colunas }: ParticipantTable, rows: number[], row: number | null): Cells {
  const told = [...colunas].map(([coluna, i]): [string, CohortCell] => {
    const cell = row === null ? null : table.rows[row]![i]!
    if (cell !== null || rows.length === 1) return [coluna, cell]
    const all = new Set<CohortCell>(rows.map((row) => table.rows[row]![i]!))
    if (isTrait(coluna)) all.delete(null)
    return [coluna, row !== null && !isTrait(coluna) ? null : all.size === 1 ? [...all][0]! : null]
  })
  return Object.fromEntries(told)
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
