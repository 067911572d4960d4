/*
 * Keeps the folder of a batch: creates it, reads back what earlier runs gathered, and writes the
 * tables, the failures and the summary. `lerColeta` builds the collection from the stored file and
 * from the jobs, and `gravarSaida` writes it out again, so each run can start from what the last
 * one left. File trouble is logged and answered with null, false or something empty, which lets a
 * batch go on without its folder.
 */
import { appendFile, mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { BatchCollectionEntry, BatchItem, BatchRecord } from '../../shared/batches'
import type { Artifact } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import { isRecord, lista } from '../../shared/values'
import {
  codeOf,
  encodeRecords,
  isPathInside,
  log,
  paths,
  pause,
  readJson,
  t,
  writeFileAtomic,
  writeLargeFileAtomic,
} from '../app'
import { getJob, MAX_SIMULTANEOS } from '../jobs'
import { isNumericLiteral } from '../workspace'
import { agregar, type Cell, slugificar, type Table } from './aggregate'
import { csvLine } from './csv'
import { type Combination, gradeParaTabela } from './grid'
import { chaveDoItem, hasResult } from './items'
import type { BatchEstimate, ParallelismPlan } from './parallelism'

/** A batch's folder: what it was asked for, what came out, and what to do about the rest. */

const MAPPING_FILE = 'mapeamento.json'
const COLLECTION_FILE = 'coleta.json'
/**
 * Rows gathered before they are appended to a table: 1200 rows make two appends of 500 and a last
 * one of 200.
 */
const ROWS_AT_ONCE = 500

/** Given by protocols alone. */
export interface BatchRunOptions {
  /** The batch runs one combination of a grid. */
  exploratorio: boolean
  /**
   * Null when the run belongs to no grid; `grade.csv` and `grade.json` are then not written.
   */
  combinacao: Combination | null
  protocolo: { id: string; versao: number; nome: string }
}

/** What one run of a batch knows of itself. */
export interface RunContext {
  ambiente: string
  estimativa: BatchEstimate
  plano: ParallelismPlan
  /** By item key. */
  chaves: Map<string, string>
  /**
   * Absent when no protocol started the batch; the summary then says false for `exploratorio` and
   * null for `protocolo`.
   */
  opcoes?: BatchRunOptions
}

/** Null when there can be none: the batch runs all the same. */
export async function pastaDoLote(batchId: string, scriptId: string): Promise<string | null> {
  // In UTC: 2024-05-06T07:08:09 becomes 2024-05-06-07-08-09. Windows allows no colons in names,
  // and this form sorts by time. The start of the batch's id keeps apart two that begin in the
  // same second.
  const stamp = new Date().toISOString().slice(0, 19).replace(/[:T]/g, '-')
  const name = `${stamp}-${slugificar(scriptId)}-${batchId.slice(0, 8)}`
  const folder = folderInWorkspace(name)
  try {
    // Checked before `mkdir`, so a name that leads out of the workspace creates nothing.
    if (!isPathInside(folder, paths.workspaceDir())) return null
    await mkdir(folder, { recursive: true })
    return folder
  } catch (error) {
    log.warn('[lote] Não foi possível criar a pasta do lote:', messageOf(error))
    return null
  }
}

export function folderInWorkspace(name: string): string {
  return join(paths.workspaceDir(), 'lotes', name)
}

export function gravarMapeamento(folder: string, mapeamento: Record<string, string>): void {
  // A mapping that can't be written doesn't stop the batch; reading it later gives an empty one.
  try {
    gravarJson(join(folder, MAPPING_FILE), mapeamento)
  } catch (error) {
    log.warn('[lote] Não foi possível gravar o mapeamento do lote:', messageOf(error))
  }
}

/** Empty when there is none that can be read. */
export async function mapeamentoDoRegistro({ saida }: BatchRecord): Promise<Record<string, string>> {
  if (!saida) return {}
  try {
    const stored: unknown = await readJson(join(saida, MAPPING_FILE))
    return isRecord(stored) ? (stored as Record<string, string>) : {}
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') log.warn('[lote] Mapeamento gravado ilegível:', messageOf(error))
    return {}
  }
}

/** What every item of a batch has given, by item key: the results of runs that were cut short are in their jobs alone. */
export type Collection = Map<string, BatchCollectionEntry>

export async function lerColeta({ saida, itens }: BatchRecord): Promise<Collection> {
  const collection: Collection = new Map()
  // Stored entries come first and the items after them, so that a newer job can replace what the
  // file says.
  for (const entry of await lerEntradas(saida)) {
    collection.set(chaveDoItem(entry), { ...entry, artefatos: resultsOf(entry) })
    await pause.ifDue()
  }
  for (const item of itens) {
    const { participanteId, sessaoId, jobId, estado } = item
    const key = chaveDoItem(item)
    // An entry from the same job is already complete. If the file has job A for a key and the item
    // now names job B, the code goes on and B takes the place of A.
    if (!hasResult(item) || !jobId || collection.get(key)?.jobId === jobId) continue
    const artefatos = resultsOf({ jobId, artefatos: [] })
    // Without a record of the job there is nothing to collect, and an older entry under this key
    // stays as it was.
    if (getJob(jobId))
      collection.set(key, { participanteId, sessaoId, jobId, reaproveitado: estado === 'pulado', artefatos })
  }
  return collection
}

/** As a job's record has them, which finds their files in a profile that has moved. */
export function resultsOf({ jobId, artefatos }: { jobId: string; artefatos: Artifact[] }): Artifact[] {
  // The stored list serves only when the job's record is gone.
  const job = getJob(jobId)
  return job ? withoutRows(job.artifacts) : artefatos
}

async function lerEntradas(folder: string | undefined): Promise<BatchCollectionEntry[]> {
  if (!folder) return []
  try {
    return lista(JSON.parse(await readFile(join(folder, COLLECTION_FILE), 'utf8'))) as BatchCollectionEntry[]
  } catch (error) {
    // A first run has no such file, so only other failures are logged.
    if (codeOf(error) !== 'ENOENT') {
      log.warn('[lote] Coleta anterior ilegível; o lote recomeça a agregação:', messageOf(error))
    }
    return []
  }
}

/** Tables as far as they are not in their files: thousands of first rows would make a text that is too long. */
function withoutRows(artefatos: Artifact[]): Artifact[] {
  // A table without a path keeps its rows, as no file holds them. The others are copied with empty
  // rows, which leaves the job's own record untouched.
  return artefatos.map((artefato) =>
    artefato.table && artefato.path ? { ...artefato, table: { ...artefato.table, rows: [] } } : artefato,
  )
}

/** Whether the files of these results are still there. */
export async function haveFiles(artefatos: Artifact[]): Promise<boolean> {
  // Artifacts without a path are passed over, so a list in which none has a file counts as
  // complete.
  const files = artefatos.flatMap(({ path }) => path ?? [])
  const found = await Promise.all(files.map((path) => stat(path).catch(() => null)))
  return !found.includes(null)
}

/** Writes what the whole batch has given so far, and answers whether all of it arrived. What did before a failure stays. */
export async function gravarSaida(
  folder: string,
  lote: BatchRecord,
  collection: Collection,
  contexto: RunContext,
): Promise<boolean> {
  const { opcoes } = contexto
  try {
    await mkdir(folder, { recursive: true })
    // The items set the order and the choice: an entry whose item has since failed isn't written
    // again, and an item without an entry is passed over.
    const entries = lote.itens.filter(hasResult).flatMap((item) => collection.get(chaveDoItem(item)) ?? [])
    const { principal, stacked } = await agregar(entries)
    await writeTable(join(folder, 'tabela-agregada.csv'), principal)
    await writeLargeFileAtomic(join(folder, 'tabela-agregada.json'), await asJson(principal))
    // Comes after the main table: if that can't be written, the collection of the run before
    // remains for the next one to read.
    await writeLargeFileAtomic(join(folder, COLLECTION_FILE), await encodeRecords(entries))
    if (stacked.length > 0) await mkdir(join(folder, 'tabelas'), { recursive: true })
    // `rows` is called when a table's turn comes, so the rows of each are asked for just before
    // they are written.
    for (const { slug, columns, rows } of stacked) {
      await writeTable(join(folder, 'tabelas', `${slug}.csv`), { columns, rows: rows() })
    }
    // Written even when nothing failed. A file with the header alone replaces the list of an
    // earlier run, which would otherwise still name items that have succeeded since.
    await writeTable(join(folder, 'falhas.csv'), falhas(lote.itens))
    if (opcoes?.combinacao) {
      const { combinacao } = opcoes
      await writeTable(join(folder, 'grade.csv'), gradeParaTabela([combinacao]))
      const aviso = t('lote.grade.exploratoria')
      gravarJson(join(folder, 'grade.json'), { exploratorio: true, aviso, combinacao })
    }
    // Last on purpose: a new summary means that all files before it were written. After a failure
    // an older summary may still lie in the folder.
    gravarJson(join(folder, 'resumo.json'), batchSummary(lote, contexto))
    return true
  } catch (error) {
    log.warn('[lote] Não foi possível gravar a saída do lote:', messageOf(error))
    return false
  }
}

function gravarJson(path: string, value: unknown): void {
  writeFileAtomic(path, `${JSON.stringify(value, null, 2)}\n`)
}

async function writeTable(
  path: string,
  { columns, rows }: { columns: string[]; rows: Iterable<Cell[]> | AsyncIterable<Cell[]> },
): Promise<void> {
  // Beside its target, so the rename stays within one file system and a reader finds either the
  // old table or the whole new one.
  const temporary = `${path}.part`
  try {
    // Also empties a partial file that an interrupted run left behind.
    await writeFile(temporary, csvLine(columns))
    let lines: string[] = []
    for await (const row of rows) {
      lines.push(csvLine(row))
      await pause.ifDue()
      if (lines.length < ROWS_AT_ONCE) continue
      await appendFile(temporary, lines.join(''))
      lines = []
    }
    // The rest, fewer than a full portion; for a table without rows this adds nothing and the
    // header stands alone.
    await appendFile(temporary, lines.join(''))
    await rename(temporary, path)
  } catch (error) {
    // Thrown again after the cleanup, so that `gravarSaida` answers false.
    await rm(temporary, { force: true })
    throw error
  }
}

/** Numbers as such, other than codes like 007. */
async function asJson({ columns, rows }: Table): Promise<Uint8Array[]> {
  const typed: Cell[][] = []
  for (const row of rows) {
    // The text 1.5 becomes the number 1.5, while null and other text stay as they are.
    typed.push(row.map((cell) => (typeof cell === 'string' && isNumericLiteral(cell) ? Number(cell) : cell)))
    await pause.ifDue()
  }
  const before = `{ "columns": ${JSON.stringify(columns)}, "rows": `
  return encodeRecords(typed, { before, after: `, "totalRows": ${rows.length} }` })
}

function falhas(itens: BatchItem[]): Table {
  // Cancelled items are listed with the failed ones; those still waiting or running appear only in
  // the summary's counts.
  const failed = itens.filter(({ estado }) => estado === 'erro' || estado === 'cancelado')
  return {
    columns: ['participante', 'sessao', 'estado', 'motivo'],
    rows: failed.map(({ participanteId, sessaoId, estado, erro }) => [
      participanteId,
      sessaoId,
      estado,
      erro ?? null,
    ]),
  }
}

function batchSummary(lote: BatchRecord, { ambiente, estimativa, plano, chaves, opcoes }: RunContext) {
  // Takes several states, so that `pendentes` can join those waiting and those running when the
  // summary is written in the middle of a batch.
  const count = (...states: BatchItem['estado'][]) =>
    lote.itens.filter(({ estado }) => states.includes(estado)).length
  // The plan is shown as far as the queue of jobs lets it work: if that queue took 3 at once, a
  // plan of 4 would appear as 3 with the reason `fila`.
  return {
    lote: lote.id,
    coorte: { id: lote.cohortId, nome: lote.cohortNome },
    cartao: { id: lote.scriptId, titulo: lote.scriptTitulo },
    criadoEm: lote.criadoEm,
    terminadoEm: lote.terminadoEm ?? null,
    estado: lote.estado,
    params: lote.params,
    ambiente,
    contagem: {
      total: lote.itens.length,
      ok: count('ok'),
      erro: count('erro'),
      reaproveitados: count('pulado'),
      cancelados: count('cancelado'),
      pendentes: count('pendente', 'rodando'),
    },
    paralelismo: {
      // More wait in the queue of all jobs.
      valor: Math.min(plano.valor, MAX_SIMULTANEOS),
      motivo: plano.valor > MAX_SIMULTANEOS ? 'fila' : plano.motivo,
      tetoMemoriaPorTrabalhadorBytes: plano.tetoPorTrabalhadorBytes,
      memoriaConsideradaBytes: plano.memoriaConsideradaBytes,
      nota: t('lote.resumo.teto_admissao'),
    },
    estimativa,
    cache: { reaproveitados: count('pulado'), chaves: Object.fromEntries(chaves) },
    exploratorio: opcoes?.exploratorio ?? false,
    protocolo: opcoes?.protocolo ?? null,
    nota: t('lote.resumo.nota'),
  }
}
