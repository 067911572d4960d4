import type { JobRecord } from '../../shared/jobs'
import { createStore, encodeRecords, log, perHost, t } from '../app'
import { clearJobTempDir } from './folders'
import { recordInterrupted } from './left'
import { asItLiesNow } from './moved'
import { hasRecord, jobFolders, lastWritten, readRecord, writeRecord } from './record-file'
import { forList, isFinal, normalizarRegistro } from './records'

export const JOBS_FILE = 'jobs.json'
/** A job that the file doesn't know yet is found by its own record. */
const PACE = { writeEveryMs: 500, bytesPerMs: 250 }

/**
 * The list of every job of the application, newest first, in memory and in its file. Records are never
 * changed in place: whoever gets one may keep it, and must not change its lists and tables. Of long tables the
 * list has the first rows; each job's whole record stands in its folder.
 */

const file = createStore<unknown[]>(JOBS_FILE, [], { encode: encodeRecords, ...PACE })

const history = perHost(() => {
  const stored = file.get().flatMap((value) => {
    const record = normalizarRegistro(value)
    return record ? asItLiesNow(record) : []
  })
  const folders = new Set(jobFolders())
  const known = stored.map((record) => (folders.delete(record.id) ? compared(record) : record))
  const found = Array.from(folders).flatMap((id) => readRecord(id) ?? [])
  if (found.length > 0) log.info(`[jobs] ${found.length} execução(ões) recuperada(s) pelas suas pastas.`)
  const records = newestFirst([...found, ...known].map(ended).map(forList))
  if (records.length !== stored.length || records.some((record, i) => record !== stored[i])) file.set(records)
  return { records, byId: new Map(records.map((record) => [record.id, record])) }
})

export function allJobs(): readonly JobRecord[] {
  return history().records
}

/** As the list has it. */
export function findJob(id: string): JobRecord | null {
  return history().byId.get(id) ?? null
}

/** Adds a job, or replaces the one with its id. Takes the record in the form for the list. */
export function keepJob(record: JobRecord): void {
  const { records, byId } = history()
  const before = byId.get(record.id)
  byId.set(record.id, record)
  if (before?.startedAt === record.startedAt) {
    takeList(records.with(records.indexOf(before), record))
    return
  }
  const others = before ? records.filter((other) => other !== before) : records
  const time = timeOf(record)
  const place = others.findIndex((other) => timeOf(other) <= time)
  takeList(others.toSpliced(place < 0 ? others.length : place, 0, record))
}

export function dropJobs(ids: ReadonlySet<string>): void {
  takeList(without(ids))
}

/** Takes a job out of the list, in the file too. Answers whether that could be written. */
export function dropJob(id: string): boolean {
  const records = without(new Set([id]))
  const failed = file.trySet(records)
  takeList(records, failed !== null)
  return failed === null
}

/** For a list that the disk had no room for. */
export function writeList(): void {
  file.set(history().records)
}

function without(ids: ReadonlySet<string>): JobRecord[] {
  const { records, byId } = history()
  for (const id of ids) byId.delete(id)
  return records.filter(({ id }) => !ids.has(id))
}

function takeList(records: JobRecord[], isToWrite = true): void {
  history().records = records
  if (isToWrite) writeList()
  for (const listener of listeners) listener()
}

const listeners = new Set<() => void>()

/** Calls back after every change of the list. */
export function onHistoryChange(listener: () => void): void {
  listeners.add(listener)
}

/**
 * The list's file may be older than the job's own record; and before there were such records it held all. Looking into
 * thousands of folders takes a while, so only what the list is about to lose is written at once.
 */
function compared(record: JobRecord): JobRecord {
  if (!isFinal(record.state)) return readRecord(record.id) ?? record
  if (forList(record) !== record && !hasRecord(record.id)) writeRecord(record)
  return record
}

/** Gives a job its own record, if it ended before there were any. */
export function completeRecord(id: string): void {
  const record = findJob(id)
  if (record && isFinal(record.state) && !hasRecord(id)) writeRecord(record)
}

function newestFirst(records: readonly JobRecord[]): JobRecord[] {
  const dated = records.map((record) => ({ record, time: timeOf(record) }))
  return dated.sort((a, b) => b.time - a.time).map(({ record }) => record)
}

function timeOf({ startedAt }: JobRecord): number {
  return Date.parse(startedAt) || 0
}

/** No process of an earlier start is left to finish a job. When it ended nobody knows. */
function ended(record: JobRecord): JobRecord {
  if (isFinal(record.state)) return record
  log.warn(`[jobs] Execução ${record.id}, pendente do encerramento anterior, marcada como falha.`)
  const error = t('erro.execucao.interrompida_pelo_app')
  recordInterrupted(record, lastWritten(record.id))
  const interrupted: JobRecord = { ...record, state: 'failed', error }
  writeRecord(interrupted)
  void clearJobTempDir(record.id)
  return interrupted
}
