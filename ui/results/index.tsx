/*
 * Draws the results screen: a toolbar, and below it either the runs beside the selected one or a
 * placeholder while the shared list is empty. A refresh reloads that list, and the counter that
 * goes up afterwards makes the storage figures and the older runs be asked for again. The pane
 * joins the shared jobs with the older ones, filters and sorts them, and derives the selection
 * from the result, the address and the last choice. Filters, width and choice live in that pane,
 * so they start over if the shared list empties and fills again.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import type { JobStorageUsage } from '../../shared/jobs'
import { isInProgress, reloadJobs, useJobs } from '../runs'
import {
  api,
  Button,
  Empty,
  Loading,
  navigate,
  PageHead,
  ROUTES,
  Splitter,
  useI18n,
  useRoute,
  useStore,
} from '../shell'
import { JobDetail, NothingToExport } from './JobDetail'
import { JobList } from './JobList'
import { followSelection, type JobFilters, NO_FILTERS, queryOf, type Selection, shownJobs } from './jobs'
import { useOlderRuns } from './olderRuns'
import './results.css'

/**
 * Pixels. Each move of the splitter is added to the current width and clamped: at 540, a move of
 * 50 stops at 560.
 */
const DEFAULT_LIST_WIDTH = 320
const MIN_LIST_WIDTH = 260
const MAX_LIST_WIDTH = 560

/** Every run that the back end keeps, and one of them in full. */
export function ResultsView() {
  const listed = useJobs(({ jobs }) => jobs.length)
  // Only a signal that the list has changed at its head. Removing a run further down leaves this
  // id as it is, which is why the storage figures also depend on the refresh counter.
  const newest = useJobs(({ jobs }) => jobs[0]?.id)
  const [refreshing, refresh, refreshed] = useRefresh()
  const usage = useStorageUsage(newest, refreshed)
  // The shared list may hold fewer runs than the back end counts, and the count may be missing or
  // lag behind the list, so the larger wins: 50 listed and 120 counted give 120, and 50 until the
  // figures arrive.
  const total = Math.max(listed, usage?.jobCount ?? 0)
  return (
    <>
      <Bar total={total} refreshing={refreshing} onRefresh={refresh} />
      {listed > 0 ? (
        <Runs total={total} usage={usage} refreshed={refreshed} onRefresh={refresh} />
      ) : (
        <NoRuns loading={refreshing} />
      )}
    </>
  )
}

/** What stays and what goes, before anybody misses it. Asked anew when there are other runs. */
function useStorageUsage(newest: string | undefined, refreshed: number): JobStorageUsage | null {
  const [usage, setUsage] = useState<JobStorageUsage | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked anew when there are others
  useEffect(() => {
    // A failed request is swallowed, so the last figures stay, or null if there were none yet.
    api.jobs.storage().then(setUsage, () => {})
  }, [newest, refreshed])
  return usage
}

interface RunsProps {
  total: number
  usage: JobStorageUsage | null
  refreshed: number
  onRefresh: () => void
}

function Runs({ total, usage, refreshed, onRefresh }: RunsProps) {
  const { t } = useI18n()
  const { params } = useRoute()
  const listed = useJobs((state) => state.jobs)
  const scripts = useStore((state) => state.scripts)
  const activeJobId = useJobs((state) => state.activeJobId)
  const [filters, setFilters] = useState<JobFilters>(NO_FILTERS)
  const [width, setWidth] = useState(DEFAULT_LIST_WIDTH)
  // The identity of this object matters, not just its content: `useOlderRuns` compares queries by
  // reference and asks the back end again for a new one, so building it on each render would
  // repeat the request and reset the paging.
  const query = useMemo(() => queryOf(t, filters, scripts), [t, filters, scripts])
  const [chosen, setChosen] = useState<Selection>({ jobId: null, applied: null })
  // True until the run in the address has been selected or the user has chosen another. Meanwhile
  // that run is the one `useOlderRuns` must fetch even if no list holds it; afterwards it is the
  // chosen one.
  const isAskedFor = params.job !== undefined && params.job !== chosen.applied
  const older = useOlderRuns(listed, query, isAskedFor ? params.job! : chosen.jobId, refreshed)
  // No id comes twice, because `older.jobs` leaves out the runs that `listed` already has.
  const jobs = useMemo(() => [...listed, ...older.jobs], [listed, older.jobs])
  const shown = useMemo(() => shownJobs(jobs, query), [jobs, query])

  const selection = followSelection(chosen, params.job, jobs, activeJobId, shown)
  // Setting state while rendering ends after one more pass: `followSelection` returns the very
  // same object when nothing changes, so this comparison by reference must stay.
  if (selection !== chosen) setChosen(selection)
  // A choice of one's own settles what the address asked for, even if that run turns up later.
  const select = useCallback(
    (jobId: string | null) => setChosen({ jobId, applied: params.job ?? null }),
    [params.job],
  )

  // Looked up in `jobs`, not in `shown`, so the open run stays open when a filter hides it from
  // the list.
  const job = jobs.find(({ id }) => id === selection.jobId)
  return (
    <div className="results-screen" style={{ gridTemplateColumns: `${width}px 5px minmax(0, 1fr)` }}>
      <JobList
        jobs={jobs}
        shown={shown}
        total={total}
        older={older}
        usage={usage}
        filters={filters}
        onFilter={setFilters}
        selectedId={selection.jobId}
        onSelect={select}
      />
      <Splitter
        direction="col"
        onResize={(pixels) =>
          setWidth((before) => Math.min(MAX_LIST_WIDTH, Math.max(MIN_LIST_WIDTH, before + pixels)))
        }
      />
      {job ? (
        <JobDetail
          key={job.id}
          job={job}
          card={scripts.find(({ id }) => id === job.scriptId)}
          onRemoved={(id) => {
            // Cleared only if the removed run is still the selected one, as another may have been
            // picked meanwhile. `applied` is kept, so an address that was already served doesn't
            // ask for the run again.
            setChosen((now) => (now.jobId === id ? { ...now, jobId: null } : now))
            onRefresh()
          }}
        />
      ) : (
        <Empty icon="👈" title={t('resultados.selecione.titulo')}>
          {t('resultados.selecione.texto')}
          <NothingToExport />
        </Empty>
      )}
    </div>
  )
}

interface BarProps {
  /** All runs there are. */
  total: number
  refreshing: boolean
  onRefresh: () => void
}

function Bar({ total, refreshing, onRefresh }: BarProps) {
  const { t, tn } = useI18n()
  const hasJobs = total > 0
  // Counts the shared list only; older runs fetched for the pane are not part of it.
  const inProgress = useJobs(({ jobs }) => jobs.filter(isInProgress).length)
  // The second entry is `false` when nothing is in progress and is filtered out before joining, so
  // no separator is left dangling.
  const counts = [tn('resultados.contagem', total), inProgress > 0 && tn('resultados.andamento', inProgress)]
  return (
    <div className="toolbar">
      <h2>{t('resultados.titulo')}</h2>
      <span className="faint small">
        {hasJobs ? counts.filter(Boolean).join(' · ') : t('resultados.barra.subtitulo')}
      </span>
      <span className="spacer" />
      {hasJobs && (
        <Button
          size="sm"
          variant="subtle"
          title={t('resultados.acao.laboratorio_dica')}
          onClick={() => navigate(ROUTES.lab)}
        >
          {t('resultados.acao.laboratorio')}
        </Button>
      )}
      <Button
        size="sm"
        variant="subtle"
        icon="⟳"
        title={t('resultados.acao.atualizar_dica')}
        loading={refreshing}
        onClick={onRefresh}
      >
        {t('acao.atualizar')}
      </Button>
    </div>
  )
}

function NoRuns({ loading }: { loading: boolean }) {
  const { t } = useI18n()
  return (
    <div className="no-runs">
      <PageHead title={t('resultados.titulo')} subtitle={t('resultados.subtitulo')} />
      {loading ? (
        <Loading text={t('resultados.carregando')} />
      ) : (
        <Empty
          icon="🧪"
          title={t('resultados.vazio.titulo')}
          action={
            <>
              <Button variant="primary" onClick={() => navigate(ROUTES.lab)}>
                {t('resultados.vazio.acao')}
              </Button>
              <Button variant="subtle" onClick={() => navigate(ROUTES.library)}>
                {t('resultados.vazio.biblioteca')}
              </Button>
            </>
          }
        >
          {t('resultados.vazio.texto')}
          <NothingToExport />
        </Empty>
      )}
    </div>
  )
}

/** Asks for a fresh list when the screen opens and at each call. */
function useRefresh(): [refreshing: boolean, refresh: () => void, refreshed: number] {
  // Starts as true because the effect below loads at once; otherwise the empty placeholder would
  // flash before the first answer.
  const [refreshing, setRefreshing] = useState(true)
  const [refreshed, setRefreshed] = useState(0)
  const load = useCallback(
    () =>
      reloadJobs().then(() => {
        setRefreshing(false)
        // Goes up only once the reload has resolved, so whatever depends on it asks after the list
        // did.
        setRefreshed((times) => times + 1)
      }),
    [],
  )
  useEffect(() => {
    load()
  }, [load])
  return [
    refreshing,
    () => {
      setRefreshing(true)
      load()
    },
    refreshed,
  ]
}
