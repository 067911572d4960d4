import { ARQUIVO_DA_CHAVE } from '../../../shared/cohorts'
import type { JobRecord } from '../../../shared/jobs'
import type { TableData } from '../../../shared/workspace'
import { baseName } from '../../shell'
import { ATYPICAL, CODE, chaveDeColuna, colunaIdentificadora, ORDER } from './columns'

/** The analysis that writes queues. */
export const CARTAO_DA_FILA = 'qc-de-coorte'

/** A queue among the outputs of a run. */
export interface ReviewQueueRef {
  jobId: string
  caminho: string
  titulo: string
  /** The table that the run was given: it tells one study's queue from another's. */
  tabela: string
  quando: string
  itens: number
}

/** A scan under review: nothing of it but its code and its measures. */
export interface ReviewQueueItem {
  ordem: number
  codigo: string
  metricas: { nome: string; valor: string | number | null }[]
  atipicas: number | null
}

export interface ReviewQueue {
  itens: ReviewQueueItem[]
  /** Columns that might tell whose a row is: with any of them there are no items. */
  vazadas: string[]
}

/** The queues of a project's runs and of those without a project, the newest first. */
export function filasParaRevisar(jobs: readonly JobRecord[], projectId?: string | null): ReviewQueueRef[] {
  return jobs
    .filter((job) => !projectId || !job.projectId || job.projectId === projectId)
    .flatMap((job) => filaDaExecucao(job) ?? [])
    .sort((a, b) => (a.quando < b.quando ? 1 : a.quando > b.quando ? -1 : 0))
}

export function filaDaExecucao(job: JobRecord): ReviewQueueRef | null {
  if (job.scriptId !== CARTAO_DA_FILA || job.state !== 'succeeded') return null
  for (const { type, title, path, table } of job.artifacts) {
    if (type !== 'table' || !path || baseName(path) === ARQUIVO_DA_CHAVE || !table) continue
    const keys = table.columns.map(chaveDeColuna)
    const itens = table.totalRows ?? table.rows.length
    if (!keys.includes(ORDER) || !keys.includes(CODE) || itens === 0) continue
    const tabela = job.inputFiles[0] ?? ''
    const quando = job.finishedAt ?? job.startedAt
    return { jobId: job.id, caminho: path, titulo: title, tabela, quando, itens }
  }
  return null
}

export function lerFila({ columns, rows }: TableData): ReviewQueue {
  const keys = columns.map(chaveDeColuna)
  const [order, code, atypical] = [ORDER, CODE, ATYPICAL].map((key) => keys.indexOf(key)) as [
    number,
    number,
    number,
  ]
  if (order < 0 || code < 0) return { itens: [], vazadas: [] }
  const vazadas = columns.filter(colunaIdentificadora)
  if (vazadas.length > 0) return { itens: [], vazadas }

  const measures = columns.flatMap((nome, c) =>
    c === order || c === code || c === atypical ? [] : { nome, c },
  )
  const itens: ReviewQueueItem[] = []
  for (const row of rows) {
    const codigo = String(row[code] ?? '').trim()
    if (!codigo) continue
    itens.push({
      ordem: numeroOuNulo(row[order]) ?? itens.length + 1,
      codigo,
      metricas: measures.map(({ nome, c }) => ({ nome, valor: row[c] ?? null })),
      atipicas: numeroOuNulo(row[atypical]),
    })
  }
  return { itens, vazadas }
}

/** The number of a cell, also of a text with a decimal comma. */
export function numeroOuNulo(cell: unknown): number | null {
  const text = typeof cell === 'string' ? cell.trim().replace(',', '.') : ''
  const value = typeof cell === 'number' ? cell : text ? Number(text) : Number.NaN
  return Number.isFinite(value) ? value : null
}
