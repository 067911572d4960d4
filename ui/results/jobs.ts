import { fitsQuery, type JobQuery, type JobRecord, type JobState } from '../../shared/jobs'
import type { RScriptMeta } from '../../shared/scripts'
import { titleOf } from '../runs'
import { normalizeText, type Translate, tituloDoScript } from '../shell'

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

/** What the filters ask for; a run is also found by its analysis' title, which the back end has in another language. */
export function queryOf(
  t: Translate,
  { text, state, scriptId }: JobFilters,
  cards: Pick<RScriptMeta, 'id' | 'title'>[],
): JobQuery {
  const term = normalizeText(text.trim())
  const holdsTerm = (card: (typeof cards)[number]) =>
    normalizeText(tituloDoScript(t, { ...card, summary: '' })).includes(term)
  return { text: term, state, scriptId, titled: term ? cards.filter(holdsTerm).map(({ id }) => id) : [] }
}

/** What is running first, then what waits, then the rest; the newest first in each. */
export function shownJobs(jobs: JobRecord[], query: JobQuery): JobRecord[] {
  const started = new Map(jobs.map((job) => [job, Date.parse(job.startedAt) || 0]))
  return jobs
    .filter((job) => fitsQuery(job, query))
    .sort((a, b) => rank(a) - rank(b) || started.get(b)! - started.get(a)!)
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

function rank({ state }: JobRecord): number {
  return state === 'running' ? 0 : state === 'pending' ? 1 : 2
}
