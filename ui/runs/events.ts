import type { Artifact, JobEvent, JobRecord, LogLevel } from '../../shared/jobs'
import { isInProgress } from './states'

export interface ConsoleLine {
  /** "cmd" is what a person had run, "sys" what the application says of it. */
  kind: 'stdout' | 'stderr' | LogLevel | 'sys' | 'cmd'
  text: string
}

const MAX_CONSOLE_LINES = 4000
/** Ended ones: a batch has thousands. */
export const MAX_BATCH_RUNS = 200

interface JobSlices {
  jobs: JobRecord[]
  consoleLines: Record<string, ConsoleLine[]>
}

/** Written into the console when a run ends; the same in every language, like the rest of the console. */
const CLOSING_LINES = { succeeded: '— execução concluída —', failed: '— execução falhou —' } as const

/**
 * Applies events in their order. However many there are, a list that changes is copied once: a run may
 * print thousands of lines between two frames.
 */
export function applyJobEvents({ jobs, consoleLines }: JobSlices, events: JobEvent[]): Partial<JobSlices> {
  const lines = new Map<string, ConsoleLine[]>()
  const say = (jobId: string, line: ConsoleLine) => {
    const added = lines.get(jobId)
    if (added) added.push(line)
    else lines.set(jobId, [line])
  }

  let changed: JobRecord[] | undefined
  const update = (jobId: string, change: (job: JobRecord) => JobRecord) => {
    const at = (changed ?? jobs).findIndex((job) => job.id === jobId)
    if (at < 0) return
    changed ??= [...jobs]
    changed[at] = change(changed[at]!)
  }

  /** Lists of outputs that were copied here, so that nobody else has them yet. */
  const growing = new Set<Artifact[]>()
  for (const event of events) {
    const { jobId } = event
    switch (event.type) {
      case 'state':
        changed = [event.record, ...(changed ?? jobs).filter((job) => job.id !== jobId)]
        if (event.state === 'succeeded' || event.state === 'failed')
          say(jobId, { kind: 'sys', text: CLOSING_LINES[event.state] })
        break
      case 'progress':
        update(jobId, (job) => ({ ...job, progress: event.progress, progressMessage: event.message }))
        break
      case 'artifact':
        update(jobId, (job) => {
          const artifacts = growing.has(job.artifacts) ? job.artifacts : [...job.artifacts]
          growing.add(artifacts)
          artifacts.push(event.artifact)
          return { ...job, artifacts }
        })
        break
      case 'log':
        say(jobId, { kind: event.level, text: event.text })
        break
      default:
        say(jobId, { kind: event.type, text: event.text })
    }
  }

  const { kept, dropped } = withoutOldBatchRuns(changed ?? jobs)
  const printed = lines.size > 0 ? { ...consoleLines, ...withNewLines(consoleLines, lines) } : consoleLines
  return {
    ...(changed && { jobs: kept }),
    ...((lines.size > 0 || dropped.size > 0) && {
      consoleLines: Object.fromEntries(Object.entries(printed).filter(([id]) => !dropped.has(id))),
    }),
  }
}

export function withoutOldBatchRuns(jobs: JobRecord[]): { kept: JobRecord[]; dropped: Set<string> } {
  const ended = jobs.filter((job) => job.batchId && !isInProgress(job))
  const dropped = new Set(ended.slice(MAX_BATCH_RUNS).map(({ id }) => id))
  return { kept: dropped.size > 0 ? jobs.filter(({ id }) => !dropped.has(id)) : jobs, dropped }
}

function withNewLines(consoleLines: JobSlices['consoleLines'], added: Map<string, ConsoleLine[]>) {
  return Object.fromEntries(
    Array.from(added, ([jobId, lines]) => {
      const kept = Math.max(0, MAX_CONSOLE_LINES - lines.length)
      const old = kept > 0 ? (consoleLines[jobId] ?? []).slice(-kept) : []
      return [jobId, old.concat(lines.slice(-MAX_CONSOLE_LINES))]
    }),
  )
}
