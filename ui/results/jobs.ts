import type { JobRecord, JobState } from '../../shared/jobs'
import { titleOf } from '../runs'
import { baseName, type Translate } from '../shell'

export const STATE_FILTERS = [
  { value: '', key: 'resultados.filtro.estado.todos' },
  { value: 'running', key: 'resultados.filtro.estado.running' },
  { value: 'succeeded', key: 'resultados.filtro.estado.succeeded' },
  { value: 'failed', key: 'resultados.filtro.estado.failed' },
  { value: 'canceled', key: 'resultados.filtro.estado.canceled' },
  { value: 'pending', key: 'resultados.filtro.estado.pending' },
] as const satisfies { value: JobState | ''; key: string }[]

export interface JobFilters {
  text: string
  /** '' for any. */
  state: JobState | ''
  /** A card's id; '' for any. */
  scriptId: string
}

export const NO_FILTERS: JobFilters = { text: '', state: '', scriptId: '' }

export function hasFilters({ text, state, scriptId }: JobFilters): boolean {
  return text.trim() !== '' || state !== '' || scriptId !== ''
}

/** What is running first, then what waits, then the rest; the newest first in each. */
export function shownJobs(
  t: Translate,
  jobs: JobRecord[],
  { text, state, scriptId }: JobFilters,
): JobRecord[] {
  const term = text.trim().toLowerCase()
  const matches = (job: JobRecord) =>
    known(job).text.includes(term) || titleOf(t, job).toLowerCase().includes(term)
  return jobs
    .filter(
      (job) =>
        (!state || job.state === state) &&
        (!scriptId || job.scriptId === scriptId) &&
        (!term || matches(job)),
    )
    .sort((a, b) => rank(a) - rank(b) || known(b).time - known(a).time)
}

/** Each analysis that was ever run, by the title of its newest run. */
export function scriptOptions(t: Translate, jobs: JobRecord[]): { value: string; label: string }[] {
  const titles = new Map<string, string>()
  for (const job of jobs) if (!titles.has(job.scriptId)) titles.set(job.scriptId, titleOf(t, job))
  return Array.from(titles, ([value, label]) => ({ value, label })).sort((a, b) =>
    byTitle.compare(a.label, b.label),
  )
}

export interface Selection {
  jobId: string | null
  /** The run that the address last asked for and got. */
  applied: string | null
}

/**
 * What is selected once the address and the list have had their say: the run that the address asks for, as
 * soon as the list has it and only once; else the selected one; else the active or the first.
 */
export function followSelection(
  selection: Selection,
  requested: string | undefined,
  jobs: JobRecord[],
  activeJobId: string | null,
  shown: JobRecord[],
): Selection {
  const listed = (id: string | null | undefined) => jobs.some((job) => job.id === id)
  if (requested && requested !== selection.applied && listed(requested))
    return { jobId: requested, applied: requested }
  if (listed(selection.jobId)) return selection
  const jobId = listed(activeJobId) ? activeJobId : (shown[0]?.id ?? null)
  return jobId === selection.jobId ? selection : { ...selection, jobId }
}

const byTitle = new Intl.Collator('pt-BR')
/** Worked out once for each record: a run that reports its progress brings a new one, the others stay. */
const knownOf = new WeakMap<JobRecord, { text: string; time: number }>()

function known(job: JobRecord) {
  let facts = knownOf.get(job)
  if (!facts) {
    const { label, scriptTitle, scriptId, id, inputFiles, startedAt } = job
    const text = [label, scriptTitle, scriptId, id, ...inputFiles.map(baseName)].join(' ').toLowerCase()
    facts = { text, time: Date.parse(startedAt) || 0 }
    knownOf.set(job, facts)
  }
  return facts
}

function rank({ state }: JobRecord): number {
  return state === 'running' ? 0 : state === 'pending' ? 1 : 2
}
