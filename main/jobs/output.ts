import { isRecord } from '../../shared/is-record'
import type { LogLevel } from '../../shared/jobs'
import { t } from '../app'
import type { ActiveJob } from './active-job'
import { emitirEvento } from './events'
import { normalizeArtifact, percent } from './records'
import { updateJob } from './store'

/**
 * What a running script prints. A line may carry a marker of the support library, with JSON behind it:
 * `[[TV:PROGRESS]]{"progress":40}`. All other lines are its console.
 */

const MARKER = /\[\[TV:(LOG|PROGRESS|ARTIFACT|DONE)\]\]/
const LIMITE_CONSOLE = 4_000_000
const INTERVALO_PERSISTENCIA_MS = 2000

export function tratarLinhaSaida(job: ActiveJob, line: string): void {
  // Most lines of long outputs carry no marker, and this test is the fastest.
  const marker = line.includes('[[TV:') ? MARKER.exec(line) : null
  if (!marker) {
    acumularConsole(job, line)
    emitirEvento({ jobId: job.registro.id, type: 'stdout', text: line })
    return
  }
  const before = line.slice(0, marker.index)
  if (before.trim()) tratarLinhaSaida(job, before)
  const payload = parsePayload(line.slice(marker.index + marker[0].length))
  if (!payload) return
  if (marker[1] === 'LOG') receiveLog(job, payload)
  else if (marker[1] === 'PROGRESS') receiveProgress(job, payload)
  else if (marker[1] === 'ARTIFACT') receiveArtifact(job, payload)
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

function parsePayload(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

function receiveLog(job: ActiveJob, { level, text }: Record<string, unknown>): void {
  if (typeof text === 'string' && text)
    emitirLog(job, level === 'warn' || level === 'error' ? level : 'info', text)
}

function receiveProgress(job: ActiveJob, payload: Record<string, unknown>): void {
  const progress = Number.isFinite(payload.progress) ? percent(payload.progress as number) : 0
  const message = typeof payload.message === 'string' && payload.message.trim() ? payload.message : undefined
  const patch = { progress, ...(message && { progressMessage: message }) }
  Object.assign(job.registro, patch)
  emitirEvento({ jobId: job.registro.id, type: 'progress', progress, ...(message && { message }) })
  const now = Date.now()
  if (now - job.ultimaPersistencia < INTERVALO_PERSISTENCIA_MS) return
  job.ultimaPersistencia = now
  updateJob(job.registro.id, patch)
}

function receiveArtifact(job: ActiveJob, payload: Record<string, unknown>): void {
  const artifact = normalizeArtifact(payload)
  if (!artifact) return
  job.artefatos.push(artifact)
  emitirEvento({ jobId: job.registro.id, type: 'artifact', artifact })
}

function acumularConsole(job: ActiveJob, line: string): void {
  if (job.consoleTruncado) return
  if (job.consoleTamanho + line.length > LIMITE_CONSOLE) {
    job.consoleTruncado = true
    job.console.push(t('execucao_r.console_truncado'))
    return
  }
  job.console.push(line)
  job.consoleTamanho += line.length + 1
}
