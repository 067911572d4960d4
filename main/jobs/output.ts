/*
 * Sorts each line of a running script into console text or a marker, and passes what it learns on
 * as events. Console text gathers in the job up to a limit, while events go out regardless of it.
 * Progress and artifacts also change the job's state in memory, which reaches the store at
 * intervals.
 */
import type { LogLevel } from '../../shared/jobs'
import { t } from '../app'
import { readMarkedLine } from '../r'
import type { ActiveJob } from './active-job'
import { announce, emitirEvento } from './events'
import { normalizeArtifact } from './records'
import { updateJob } from './store'

/** What a running script prints: marked lines for the back end, all others for its console. */

const LIMITE_CONSOLE = 4_000_000
const INTERVALO_PERSISTENCIA_MS = 2000

export function tratarLinhaSaida(job: ActiveJob, line: string): void {
  const marked = readMarkedLine(line)
  if (!marked) {
    acumularConsole(job, line)
    emitirEvento({ jobId: job.registro.id, type: 'stdout', text: line })
    return
  }
  const { before, marker } = marked
  // Text printed ahead of a marker on the same line goes first, as a line of its own, so the
  // console keeps the printed order.
  if (before.trim()) tratarLinhaSaida(job, before)
  if (marker?.kind === 'LOG') emitirLog(job, marker.level, marker.text)
  else if (marker?.kind === 'PROGRESS') receiveProgress(job, marker.percent, marker.message)
  else if (marker?.kind === 'ARTIFACT') receiveArtifact(job, marker.artifact)
  else if (marker?.kind === 'DONE') job.isDone = true
}

export function tratarLinhaErro(job: ActiveJob, line: string): void {
  if (!line) return
  acumularConsole(job, `[stderr] ${line}`)
  emitirEvento({ jobId: job.registro.id, type: 'stderr', text: line })
}

export function emitirLog(job: ActiveJob, level: LogLevel, text: string): void {
  acumularConsole(job, `[${level}] ${text}`)
  emitirEvento({ jobId: job.registro.id, type: 'log', level, text })
}

function receiveProgress(job: ActiveJob, progress: number, message?: string): void {
  // Without a message the key is left out, so the record keeps the previous one.
  const patch = { progress, ...(message && { progressMessage: message }) }
  Object.assign(job.registro, patch)
  emitirEvento({ jobId: job.registro.id, type: 'progress', progress, ...(message && { message }) })
  keepNowAndThen(job)
}

function receiveArtifact(job: ActiveJob, described: Record<string, unknown>): void {
  const artifact = normalizeArtifact(described)
  if (!artifact) return
  job.artefatos.push(artifact)
  announce(job.registro, artifact)
  keepNowAndThen(job)
}

/** What a run has said so far is there after a reload of the page, and when the application is killed. */
function keepNowAndThen(job: ActiveJob): void {
  const now = Date.now()
  // No timer makes up for a skipped write: it waits for the next progress or artifact after the
  // interval.
  if (now - job.ultimaPersistencia < INTERVALO_PERSISTENCIA_MS) return
  job.ultimaPersistencia = now
  const { id, progress, progressMessage } = job.registro
  updateJob(id, { progress, ...(progressMessage && { progressMessage }), artifacts: job.artefatos })
}

function acumularConsole(job: ActiveJob, line: string): void {
  if (job.consoleTruncado) return
  // With 3,999,990 counted, a line of 10 still fits; one of 11 closes the console for good, even
  // to shorter lines.
  if (job.consoleTamanho + line.length > LIMITE_CONSOLE) {
    job.consoleTruncado = true
    job.console.push(t('execucao_r.console_truncado'))
    return
  }
  job.console.push(line)
  job.consoleTamanho += line.length + 1
}
