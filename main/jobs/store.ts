import { type FoundJobs, fitsQuery, type JobQuery, type JobRecord } from '../../shared/jobs'
import { log } from '../app'
import { jobDirFor, removerPasta } from './folders'
import { allJobs, dropJob, findJob, keepJob, writeList } from './history'
import { readRecord, removeRecord, writeRecord } from './record-file'
import { forList, isFinal, mayLackRows, normalizarRegistro } from './records'
import { forgetSizes, MAX_JOBS_DEFAULT, measureLater, pruneSoon } from './storage'

/**
 * The newest first, of which batches take half at most. Of each table they have the first rows only: `getJob` answers
 * the whole record.
 */
export function listJobs(limit = MAX_JOBS_DEFAULT): JobRecord[] {
  const places = limit >= 1 ? Math.floor(limit) : MAX_JOBS_DEFAULT
  let forBatches = Math.floor(places / 2)
  return allJobs()
    .filter(({ batchId }) => !batchId || forBatches-- > 0)
    .slice(0, places)
}

/** Among all runs of batches, of which the list has the newest only. */
export function findInBatches(query: JobQuery, limit: number): FoundJobs {
  const inBatches = allJobs().filter(({ batchId }) => batchId)
  const found = inBatches.filter((job) => fitsQuery(job, query))
  const analyses = new Map(inBatches.toReversed().map((job) => [job.scriptId, job]))
  return { jobs: found.slice(0, limit), total: found.length, analyses: [...analyses.values()] }
}

export function getJob(id: string): JobRecord | null {
  const listed = findJob(id)
  if (!listed || !mayLackRows(listed)) return listed
  const artifacts = readRecord(id)?.artifacts
  const isWhole = artifacts && (listed.batchId || artifacts.length === listed.artifacts.length)
  return isWhole ? { ...listed, artifacts } : listed
}

/**
 * Adds a job, or replaces the one with its id. It is on the disk afterwards; else the answer says why not, and
 * the job is known until the application ends.
 */
export function saveJob(value: JobRecord): Error | null {
  const record = normalizarRegistro(value)
  if (!record) {
    log.warn('[jobs] Registro de execução inválido descartado.')
    return null
  }
  // Asked for first: a history that is read later would take the new record for one of an earlier start.
  allJobs()
  const failed = writeRecord(record)
  keepJob(forList(record))
  pruneSoon()
  if (isFinal(record.state)) measureLater(record)
  return failed
}

/** Answers the whole record after the change; null for an id that is not stored. */
export function updateJob(id: string, patch: Partial<JobRecord>): JobRecord | null {
  const stored = getJob(id)
  if (!stored) return null
  // Artefacts that stay as they are were checked before, and their tables can be long.
  const { artifacts = [], ...rest } = patch
  const merged = normalizarRegistro({ ...stored, ...rest, id, artifacts })
  if (!merged) return null
  if (!patch.artifacts) merged.artifacts = stored.artifacts
  writeRecord(merged)
  keepJob(forList(merged))
  if (isFinal(merged.state) && !isFinal(stored.state)) measureLater(merged)
  return merged
}

/** Removes a job with its folder, or the folder alone when the record is gone. */
export async function removeJob(id: string): Promise<void> {
  if (typeof id !== 'string' || !id) return
  const listed = findJob(id)
  // While it has a record it comes back at the next start, so it stays in the list too.
  if (!removeRecord(id)) return
  const isListed = listed !== null && !dropJob(id)
  forgetSizes()
  await removerPasta(listed?.jobDir ?? jobDirFor(id))
  // On a full disk there was no room for the shorter list until now.
  if (isListed) writeList()
}
