import { useEffect, useState } from 'react'
import type { JobRecord, JobState } from '../../shared/jobs'
import type { RScriptMeta } from '../../shared/scripts'
import { baseName, type TagVariant, type Translate, tituloDoScript } from '../shell'
import { metricValue } from './outputs'

interface StateLook {
  label: `laboratorio.estado.${JobState}`
  /** The colour of a tag that stands alone. */
  variant?: TagVariant
  /** The colour of a tag in a list of runs, where only the two endings that matter have one. */
  listVariant?: TagVariant
  dot?: 'busy' | 'ok' | 'err'
}

/** How the state of a run is named and marked. */
export const ESTADO_JOB: Record<JobState, StateLook> = {
  pending: { label: 'laboratorio.estado.pending', variant: 'warn' },
  running: { label: 'laboratorio.estado.running', variant: 'violet', dot: 'busy' },
  succeeded: { label: 'laboratorio.estado.succeeded', variant: 'ok', listVariant: 'ok', dot: 'ok' },
  failed: { label: 'laboratorio.estado.failed', variant: 'err', listVariant: 'err', dot: 'err' },
  canceled: { label: 'laboratorio.estado.canceled' },
}

/** Waiting for its turn, or running. */
export function isInProgress({ state }: Pick<JobRecord, 'state'>): boolean {
  return state === 'pending' || state === 'running'
}

/** The analysis's title in the screen's language; the run itself only knows the one it was started with. */
export function titleOf(
  t: Translate,
  { scriptId, scriptTitle }: Pick<JobRecord, 'scriptId' | 'scriptTitle'>,
): string {
  return tituloDoScript(t, { id: scriptId, title: scriptTitle, summary: '' })
}

/** A run without a label of its own is called by its analysis. */
export function labelOf(t: Translate, job: JobRecord): string {
  const again = (rotulo: string) => t('rigor.rerun.rotulo', { rotulo })
  if (job.label === again(job.scriptTitle)) return again(titleOf(t, job))
  // A batch writes the participant before the title.
  if (job.batchId && job.label.endsWith(job.scriptTitle))
    return job.label.slice(0, -job.scriptTitle.length) + titleOf(t, job)
  return hasLabel(job) ? job.label : titleOf(t, job)
}

/**
 * What stands below a run's label: its analysis; or, where that is the label, what tells it from other runs of the
 * same analysis: its first file, the column that it is about, and what it found.
 */
export function detailOf(t: Translate, job: JobRecord, card: RScriptMeta | undefined): string {
  if (hasLabel(job)) return titleOf(t, job)
  const column = card?.params.find(({ type }) => type === 'column')?.name
  const measure = job.artifacts.find(({ type }) => type === 'metric')
  return [
    baseName(job.inputFiles[0]),
    column && job.params[column],
    measure && `${measure.title} ${metricValue(measure)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/** Null when nobody knows: the list of all runs lacks the outputs of batches. */
export function outputCount({ artifacts, batchId }: JobRecord): number | null {
  return batchId && artifacts.length === 0 ? null : artifacts.length
}

function hasLabel({ label, scriptTitle }: JobRecord): boolean {
  return label !== scriptTitle
}

const CLOCK_MS = 500

/**
 * How long a run has taken, in milliseconds; while it goes on, the answer grows twice a second. Nobody knows it of one
 * that the application's own end broke off.
 */
export function useElapsed(job: JobRecord | null): number | null {
  const running = job !== null && isInProgress(job)
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!running) return
    const tick = () => setNow(Date.now())
    tick()
    const timer = setInterval(tick, CLOCK_MS)
    return () => clearInterval(timer)
  }, [running])
  if (!job) return null
  if (job.durationMs !== undefined) return job.durationMs
  const start = Date.parse(job.startedAt)
  if (Number.isNaN(start) || (!running && !job.finishedAt)) return null
  return Math.max(0, (job.finishedAt ? Date.parse(job.finishedAt) : now) - start)
}
