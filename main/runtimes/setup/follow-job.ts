import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { JobRecord, StartedJob } from '../../../shared/jobs'
import type { IpcResult } from '../../../shared/result'
import type { SetupStepId } from '../../../shared/runtimes'
import { dataOf, Refusal, t } from '../../app'
import { cancelJob, getJob, JOB_CONSOLE_FILE } from '../../jobs'
import { cauda } from './installer'
import { definir } from './state'

const INTERVAL_MS = 600
const LIMIT_MS = 90 * 60_000

/**
 * Waits for a job to end, and shows meanwhile how far it is, between two places of the step's progress. Refuses with
 * the job's own reason when it fails.
 */
export async function acompanharJob(
  step: SetupStepId,
  started: IpcResult<StartedJob>,
  /** What is said until the job itself tells more. */
  sentence: string,
  [from, to]: [number, number],
  signal: AbortSignal,
): Promise<void> {
  const { jobId } = dataOf(started)
  const cancel = () => void cancelJob(jobId)
  signal.addEventListener('abort', cancel)
  if (signal.aborted) cancel()
  const limit = Date.now() + LIMIT_MS
  let told = ''
  try {
    for (;;) {
      const job = getJob(jobId)
      const far = Math.min(100, Math.max(0, job?.progress ?? 0))
      const detalhe = job?.progressMessage?.trim() || sentence
      const news = `${far} ${detalhe}`
      if (job && news !== told) {
        definir(step, { state: 'instalando', progresso: from + ((to - from) * far) / 100, detalhe })
      }
      told = news
      if (job?.state === 'succeeded') return
      // Also after a cancellation it is awaited: the next run would find its place taken.
      if (!job || job.state === 'failed' || job.state === 'canceled') {
        throw new Refusal('job-falhou', await reasonOf(job))
      }
      if (Date.now() > limit) throw new Refusal('job-tempo', t('preparo.job_tempo_esgotado'))
      await delay(INTERVAL_MS)
    }
  } finally {
    signal.removeEventListener('abort', cancel)
  }
}

/** The setup shows no console: where the reason points to it, what the installer said last stands instead. */
async function reasonOf(job: JobRecord | null | undefined): Promise<string> {
  if (!job?.error) return t('preparo.job_sem_motivo')
  const pointer = t('pacotes.instalacao.motivo_no_console')
  if (!job.error.endsWith(pointer)) return job.error
  const console = await readFile(join(job.jobDir, JOB_CONSOLE_FILE), 'utf8').catch(() => '')
  return `${job.error.slice(0, -pointer.length).trim()}\n${lastWords(console)}`.trim()
}

/**
 * R ends what it says of a package that fails with a line "ERROR: …", and goes on with others. Those that fail later may
 * only have missed the first.
 */
function lastWords(console: string): string {
  const lines = console
    .split('\n')
    .map((line) => line.replace(/^\[stderr\] /, ''))
    .filter((line) => !/^(make\b|\[error\] )/.test(line))
  const end = lines.findIndex((line) => line.startsWith('ERROR: '))
  return cauda({ output: lines.slice(0, end < 0 ? undefined : end + 1).join('\n') })
}
