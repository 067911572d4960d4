import type { JobRecord } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import { log } from '../app'
import { gravarAmbienteDaExecucao, recordLoadedPackages } from '../jobs'
import { inputMarks, recordInputs } from './inputs'
import { recordOrigins } from './origins'
import { recordModelCards, weightMarks } from './run-models'

/** What a run leaves of itself: what it read, with which software and which models, as they were when it ran. */

const writing = new Map<string, Promise<void>>()

/**
 * Called as R starts, with nothing read yet. Files are read when R has ended and left them in memory: what has another
 * size or time by then isn't what the run began with.
 */
export function followRun(job: JobRecord, modelIds: string[]): () => void {
  const software = gravarAmbienteDaExecucao(job.jobDir)
  const inputs = inputMarks(job)
  const weights = weightMarks(modelIds)
  const write = async () => {
    const changed = await recordModelCards(job, modelIds, await weights)
    await recordInputs(job, await inputs, changed)
    await recordOrigins(job)
    await software
    await recordLoadedPackages(job.jobDir)
  }
  return () => {
    const written = write()
      .catch((error) => log.warn(`[rigor] registro da execução ${job.id} incompleto:`, messageOf(error)))
      .finally(() => writing.delete(job.id))
    writing.set(job.id, written)
  }
}

/** Answers when a run that has ended has left all of it. */
export async function recordWritten(jobId: string): Promise<void> {
  await writing.get(jobId)
}
