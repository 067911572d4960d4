import type { JobRecord } from '../../shared/jobs'
import { log } from '../app'
import { jobDirFor, removerPasta } from './folders'
import { allJobs, findJob, keepJobs } from './history'
import { isFinal, normalizarRegistro } from './records'
import { forgetSizes, MAX_JOBS_DEFAULT, measureLater, pruneJobs } from './storage'

/** The newest first. */
export function listJobs(limit = MAX_JOBS_DEFAULT): JobRecord[] {
  return allJobs().slice(0, limit >= 1 ? limit : MAX_JOBS_DEFAULT)
}

export function getJob(id: string): JobRecord | null {
  return findJob(id)
}

/** Adds a job, or replaces the one with its id. */
export function saveJob(value: JobRecord): void {
  const record = normalizarRegistro(value)
  if (!record) {
    log.warn('[jobs] Registro de execução inválido descartado.')
    return
  }
  keepJobs([record, ...allJobs().filter(({ id }) => id !== record.id)])
  pruneJobs()
  if (isFinal(record.state)) measureLater(record)
}

/** Answers the whole record after the change; null for an id that is not stored. */
export function updateJob(id: string, patch: Partial<JobRecord>): JobRecord | null {
  const stored = findJob(id)
  if (!stored) return null
  // Artefacts that stay as they are were checked before, and their tables can be long.
  const { artifacts = [], ...rest } = patch
  const merged = normalizarRegistro({ ...stored, ...rest, id, artifacts })
  if (!merged) return null
  if (!patch.artifacts) merged.artifacts = stored.artifacts
  keepJobs(allJobs().map((record) => (record === stored ? merged : record)))
  if (isFinal(merged.state) && !isFinal(stored.state)) measureLater(merged)
  return merged
}

/** Removes a job with its folder, or the folder alone when the record is gone. */
export async function removeJob(id: string): Promise<void> {
  if (typeof id !== 'string' || !id) return
  const record = findJob(id)
  if (record) keepJobs(allJobs().filter((other) => other !== record))
  forgetSizes()
  await removerPasta(record?.jobDir ?? jobDirFor(id))
}
