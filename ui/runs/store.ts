import { create } from 'zustand'
import type { JobEvent, JobRecord } from '../../shared/jobs'
import { api, errorMessage, perFrame, setStake, t, tn, whileSignedIn } from '../shell'
import { applyJobEvents, type ConsoleLine, MAX_BATCH_RUNS, withoutOldBatchRuns } from './events'
import { isInProgress, labelOf } from './states'

export interface Jobs {
  /** The newest runs, the last one started or changed first. */
  jobs: JobRecord[]
  /** What each run has printed since this window opened, by the run's id. */
  consoleLines: Record<string, ConsoleLine[]>
  /** The run last started from the interface. */
  activeJobId: string | null
  /** Why the list could not be read when it was last asked for. */
  problem: string | null
}

/** Half of them may be of batches, of which no more are kept here; the others are more than the back end usually has. */
const JOBS_LOADED = 2 * MAX_BATCH_RUNS + 50
/** Old ones with somebody's work stay beyond its limit. */
const MOST_JOBS = 2000
const NONE: Jobs = { jobs: [], consoleLines: {}, activeJobId: null, problem: null }

/** Every run that the back end tells of, as it stands now. Subscribe only to what you show. */
export const useJobs = create<Jobs>()(() => NONE)

const events = perFrame<JobEvent>((news) => useJobs.setState((state) => applyJobEvents(state, news)))

/** The application takes them along when it ends, also those of a person who has signed out. */
const inProgress = new Map<string, JobRecord>()
let hearsOfStates = false

useJobs.subscribe(({ jobs }) => noteInProgress(jobs))

whileSignedIn(() => {
  if (!hearsOfStates) api.jobs.onEvent((event) => event.type === 'state' && noteInProgress([event.record]))
  hearsOfStates = true
  const unsubscribe = api.jobs.onEvent(events.push)
  reloadJobs()
  return () => {
    unsubscribe()
    events.flush()
    useJobs.setState(NONE)
  }
})

function noteInProgress(jobs: JobRecord[]) {
  for (const job of jobs) {
    if (isInProgress(job)) inProgress.set(job.id, job)
    else inProgress.delete(job.id)
  }
  setStake('runs', inProgress.size > 0 ? { sentence: whatIsCutShort, endings: ['close', 'quit'] } : null)
}

function whatIsCutShort(): string {
  const [job] = inProgress.values()
  if (!job || inProgress.size > 1) return tn('saida.execucoes', inProgress.size)
  return t('saida.execucao', { nome: labelOf(t, job) })
}

/** Asks for the list anew; a failure leaves the one that is there. */
export async function reloadJobs() {
  try {
    for (const limit of [JOBS_LOADED, MOST_JOBS]) {
      const jobs = await api.jobs.list(limit)
      events.flush() // what came before the answer is older than it
      useJobs.setState({ jobs: withoutOldBatchRuns(jobs).kept, problem: null })
      if (jobs.length < limit) return
    }
  } catch (error) {
    useJobs.setState({ problem: errorMessage(error) })
  }
}

/** Empties a run's console on the screen. */
export function clearConsole(jobId: string) {
  events.flush()
  useJobs.setState(({ consoleLines: { [jobId]: _, ...others } }) => ({ consoleLines: others }))
}
