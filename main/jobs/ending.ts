import type { JobRecord } from '../../shared/jobs'
import { findJob, onHistoryChange } from './history'
import { isFinal } from './records'

const waiting = new Map<string, (() => void)[]>()

onHistoryChange(() => {
  for (const [id, resolvers] of waiting) {
    if (!hasEnded(id)) continue
    waiting.delete(id)
    for (const resolve of resolvers) resolve()
  }
})

/** Resolves when a job has its final record, or is gone. */
export function jobEnd(id: JobRecord['id']): Promise<void> {
  if (hasEnded(id)) return Promise.resolve()
  return new Promise((resolve) => waiting.set(id, [...(waiting.get(id) ?? []), resolve]))
}

function hasEnded(id: string): boolean {
  const job = findJob(id)
  return !job || isFinal(job.state)
}
