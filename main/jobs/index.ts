import type { JobRecord, JobRequest, JobStorageUsage, StartedJob } from '../../shared/jobs'
import type { IpcResult } from '../../shared/result'
import { indisponivel } from '../app'

export async function runJob(_request: JobRequest): Promise<IpcResult<JobRecord>> {
  return indisponivel()
}

/** Runs free R code as a job. */
export async function runRawR(_code: string, _label: string): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}

export async function cancelJob(_id: string): Promise<void> {}

/** The newest first, 200 unless a limit is given. */
export function listJobs(_limit?: number): JobRecord[] {
  return []
}

export function getJob(_id: string): JobRecord | null {
  return null
}

export async function removeJob(_id: string): Promise<void> {}

export async function exportReport(_id: string): Promise<IpcResult<{ path: string }>> {
  return indisponivel()
}

export async function jobsStorageUsage(): Promise<JobStorageUsage> {
  return { totalBytes: 0, jobCount: 0, maxBytes: 0, maxJobs: 0, pendingMeasurements: 0 }
}
