import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Artifact, Scalar } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { log, readJson, safeResolve } from '../app'
import { JOB_RESULTS_FILE } from './folders'
import { normalizeArtifacts, valorSimples } from './records'

const LIMITE_RESULTS_BYTES = 64 * 1024 * 1024

/** What the support library wrote down at the end of a card. */
export interface ResultsFile {
  /** "failed" marks a script that failed, whatever its exit code. */
  status: string
  jobId?: string
  scriptId?: string
  durationSec?: number
  rVersion?: string
  metrics: Map<string, Scalar>
  artifacts: Artifact[]
  error?: string
}

/** Null when there is no usable file. One that is too large is as good as empty. */
export async function readJobResults(jobDir: string): Promise<ResultsFile | null> {
  const folder = safeResolve(jobDir)
  if (!folder) return null
  const path = join(folder, JOB_RESULTS_FILE)
  try {
    const file = await stat(path)
    if (!file.isFile() || file.size === 0) return null
    if (file.size > LIMITE_RESULTS_BYTES) {
      log.warn('[jobs] results.json grande demais e ignorado:', path)
      return parseResults({})
    }
    const value: unknown = await readJson(path)
    return isRecord(value) ? parseResults(value) : null
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      log.warn('[jobs] Não foi possível ler results.json:', messageOf(error))
    }
    return null
  }
}

function parseResults(file: Record<string, unknown>): ResultsFile {
  const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
  const metrics = new Map<string, Scalar>()
  for (const [name, value] of Object.entries(isRecord(file.metrics) ? file.metrics : {})) {
    const simple = valorSimples(value)
    if (simple !== null) metrics.set(name, simple)
  }
  return {
    status: text(file.status) ?? 'succeeded',
    jobId: text(file.job_id),
    scriptId: text(file.script_id),
    durationSec: Number.isFinite(file.duration_sec) ? (file.duration_sec as number) : undefined,
    rVersion: text(file.r_version),
    metrics,
    artifacts: normalizeArtifacts(file.artifacts),
    error: text(file.error),
  }
}
