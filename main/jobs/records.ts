import { randomUUID } from 'node:crypto'
import {
  ARTIFACT_TYPES,
  type Artifact,
  type ArtifactTable,
  JOB_STATES,
  type JobRecord,
  type JobState,
  type Scalar,
} from '../../shared/jobs'
import { isRecord } from '../../shared/values'
import { jobDirFor } from './folders'

/** Job records, artefacts and tables as they come from files and from R, brought into their one form. */

const UNSAFE_NAMES = new Set(['__proto__', 'constructor', 'prototype'])

export type Fields = Record<string, unknown>

export function isFinal(state: JobState): boolean {
  return state !== 'pending' && state !== 'running'
}

/** Of a job that begins now; it waits unless the fields say otherwise. */
export function newRecord(
  fields: Pick<JobRecord, 'scriptId' | 'scriptTitle' | 'label'> & Partial<JobRecord>,
): JobRecord {
  const id = randomUUID()
  return {
    id,
    state: 'pending',
    startedAt: new Date().toISOString(),
    inputFiles: [],
    params: {},
    jobDir: jobDirFor(id),
    artifacts: [],
    progress: 0,
    ...fields,
  }
}

/** Null for what has no id. */
export function normalizarRegistro(value: unknown): JobRecord | null {
  if (!isRecord(value) || !isText(value.id)) return null
  const { scriptTitle, label, state } = value
  return {
    id: value.id,
    scriptId: textOr(value.scriptId, 'desconhecido'),
    scriptTitle: textOr(scriptTitle, 'Script sem título'),
    label: textOr(label, textOr(scriptTitle, 'Execução')),
    state: JOB_STATES.find((known) => known === state) ?? 'failed',
    startedAt: textOr(value.startedAt, () => new Date().toISOString()),
    inputFiles: Array.isArray(value.inputFiles) ? value.inputFiles.filter(isText) : [],
    params: safeFields(value.params),
    jobDir: textOr(value.jobDir, () => jobDirFor(value.id as string)),
    artifacts: normalizeArtifacts(value.artifacts),
    progress: isNumber(value.progress) ? percent(value.progress) : 0,
    ...optional('finishedAt', value.finishedAt, isText),
    ...(isNumber(value.durationMs) && value.durationMs >= 0 && { durationMs: Math.round(value.durationMs) }),
    ...(isNumber(value.exitCode) && { exitCode: Math.round(value.exitCode) }),
    ...optional('error', value.error, isText),
    ...optional('progressMessage', value.progressMessage, isText),
    ...optional('projectId', value.projectId, isText),
    ...optional('batchId', value.batchId, isText),
    ...(value.codeEdited === true && { codeEdited: true }),
  }
}

/** Rows that the list of all jobs keeps of each table: a glimpse until the whole record is there. */
const LISTED_ROWS = 5

/** A record as the list of all jobs keeps it; the same one when nothing is left out. */
export function forList(record: JobRecord): JobRecord {
  // Thousands of them would fill the file, and the page.
  if (record.batchId) return record.artifacts.length > 0 ? { ...record, artifacts: [] } : record
  if (!record.artifacts.some(({ table }) => table && table.rows.length > LISTED_ROWS)) return record
  const artifacts = record.artifacts.map((artifact) => {
    const { table } = artifact
    return table ? { ...artifact, table: { ...table, rows: table.rows.slice(0, LISTED_ROWS) } } : artifact
  })
  return { ...record, artifacts }
}

/** Whether a record from the list may lack rows or artefacts. */
export function mayLackRows({ artifacts, batchId }: JobRecord): boolean {
  return batchId !== undefined || artifacts.some(({ table }) => table && table.rows.length >= LISTED_ROWS)
}

export function normalizeArtifacts(value: unknown): Artifact[] {
  return Array.isArray(value) ? value.flatMap((one) => normalizeArtifact(one) ?? []) : []
}

/** Null for what is of no known type. */
export function normalizeArtifact(value: unknown): Artifact | null {
  if (!isRecord(value)) return null
  const type = ARTIFACT_TYPES.find((known) => known === value.type)
  if (!type) return null
  const simple = valorSimples(value.value)
  const table = normalizarTabela(value.table)
  return {
    type,
    title: textOr(value.title, 'Sem título'),
    ...optional('path', value.path, isText),
    ...(simple !== null && { value: simple }),
    ...(typeof value.content === 'string' && { content: value.content }),
    ...optional('format', value.format, isText),
    ...optional('description', value.description, isText),
    ...(table && { table }),
  }
}

/** A single value as it is kept and shown; null for anything else. */
export function valorSimples(value: unknown): Scalar | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : String(value)
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return typeof value === 'string' ? value : null
}

function percent(value: number): number {
  return Math.min(100, Math.max(0, Math.round(value)))
}

function normalizarTabela(value: unknown): ArtifactTable | null {
  if (!isRecord(value) || !Array.isArray(value.columns)) return null
  const rows = Array.isArray(value.rows) ? value.rows.filter(Array.isArray) : []
  return {
    columns: value.columns.map((name) => textOr(name, '')),
    rows: rows.map((row: unknown[]) => row.map(valorSimples)),
    totalRows: isNumber(value.totalRows) && value.totalRows >= 0 ? Math.floor(value.totalRows) : rows.length,
  }
}

function safeFields(value: unknown): Fields {
  if (!isRecord(value)) return {}
  return Object.fromEntries(Object.entries(value).filter(([name]) => !UNSAFE_NAMES.has(name)))
}

/** A function makes what is seldom needed: thousands of records are read at the start. */
function textOr(value: unknown, otherwise: string | (() => string)): string {
  if (typeof value === 'string') return value
  return typeof otherwise === 'string' ? otherwise : otherwise()
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

function isNumber(value: unknown): value is number {
  return Number.isFinite(value)
}

function optional<K extends string>(
  name: K,
  value: unknown,
  test: (value: unknown) => value is string,
): Partial<Record<K, string>> {
  return test(value) ? ({ [name]: value } as Record<K, string>) : {}
}
