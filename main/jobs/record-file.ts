import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import { codeOf, isPathInside, log, paths, writeFileAtomic } from '../app'
import { jobDirFor } from './folders'
import { asItLiesNow } from './moved'
import { normalizarRegistro } from './records'

/** A job's whole record, in its folder: what the history's list lacks or has lost is found here. */
export const JOB_RECORD_FILE = 'record.json'

/**
 * Answers why it couldn't be written. It isn't flushed, like everything that the job's script writes beside
 * it: it outlives a killed application, and after a power cut the list is there.
 */
export function writeRecord(record: JobRecord): Error | null {
  try {
    writeFileAtomic(recordPath(record.id), JSON.stringify(record), { flush: false })
    return null
  } catch (error) {
    log.error('[jobs] Não foi possível gravar o registro da execução:', messageOf(error))
    return error as Error
  }
}

/** Null when there is none that can be read. */
export function readRecord(id: string): JobRecord | null {
  try {
    const record = normalizarRegistro(JSON.parse(readFileSync(recordPath(id), 'utf8')))
    return record?.id === id ? asItLiesNow(record) : null
  } catch (error) {
    const isAbsent = ['ENOENT', 'ENOTDIR'].includes(codeOf(error) ?? '')
    if (!isAbsent) log.warn(`[jobs] Registro da execução ${id} ilegível:`, messageOf(error))
    return null
  }
}

export function hasRecord(id: string): boolean {
  return existsSync(join(jobDirFor(id), JOB_RECORD_FILE))
}

/** In milliseconds since 1970; 0 for a job without a record. */
export function lastWritten(id: string): number {
  return statSync(recordPath(id), { throwIfNoEntry: false })?.mtimeMs ?? 0
}

/** The ids of all jobs that have a folder. */
export function jobFolders(): string[] {
  try {
    return readdirSync(paths.jobsDir())
  } catch {
    return [] // no job has run yet
  }
}

/** Answers whether the job is without a record now. */
export function removeRecord(id: string): boolean {
  try {
    rmSync(recordPath(id), { force: true })
    return true
  } catch (error) {
    log.error('[jobs] Não foi possível apagar o registro da execução:', messageOf(error))
    return false
  }
}

function recordPath(id: string): string {
  const folder = jobDirFor(id)
  if (isPathInside(folder, paths.jobsDir())) return join(folder, JOB_RECORD_FILE)
  throw new Error(`A job outside the jobs folder: ${id}`)
}
