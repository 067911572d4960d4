/*
 * Draws three short lists of the dashboard: runs, downloads and suggested analyses. Each takes a
 * small selection from its store and draws a row for each item, or a sentence with a link when
 * there is none. Rows only format what they get and lead to another screen. Runs and downloads are
 * compared item by item and have memoised rows, so that a change to one item leaves the other rows
 * alone.
 */
import { memo, useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { JobRecord } from '../../shared/jobs'
import type { DownloadTask } from '../../shared/openneuro'
import type { RScriptMeta } from '../../shared/scripts'
import { useDownloads } from '../downloads'
import { ESTADO_JOB, labelOf, titleOf, useJobs } from '../runs'
import {
  Ago,
  baseName,
  duration,
  fileSize,
  Icon,
  navigate,
  openLab,
  openSettings,
  ROUTES,
  resumoDoScript,
  Section,
  scriptTime,
  Tag,
  type TagVariant,
  tituloDoScript,
  useI18n,
  useStore,
} from '../shell'
import { Link } from './Link'
import { ACTIVITY_ROWS, categoryOf, latestRuns, suggestedCards } from './summary'

/**
 * The type asks for an entry for each state, so a new download state doesn't compile until it is
 * given a look here. That is why "canceled" is written out although it has no variant.
 */
const DOWNLOAD_STATE_UI: Record<DownloadTask['state'], TagVariant | undefined> = {
  queued: 'warn',
  downloading: 'violet',
  done: 'ok',
  error: 'err',
  canceled: undefined,
}

export function LatestRuns() {
  const { t } = useI18n()
  // The chosen jobs are compared one by one, so a change to a job outside the selection doesn't
  // redraw the section.
  const jobs = useJobs(useShallow((state) => latestRuns(state.jobs)))
  return (
    <Section
      icon="📈"
      title={t('painel.execucoes.titulo')}
      aside={
        <Link title={t('painel.execucoes.ver_todas_titulo')} onFollow={() => navigate(ROUTES.results)}>
          {t('painel.execucoes.ver_todas')}
        </Link>
      }
    >
      {jobs.length > 0 ? (
        jobs.map((job) => <JobRow key={job.id} job={job} />)
      ) : (
        <p className="dim">
          {t('painel.execucoes.vazio_antes')}{' '}
          <Link onFollow={() => navigate(ROUTES.library)}>{t('painel.execucoes.vazio_link')}</Link>{' '}
          {t('painel.execucoes.vazio_depois')}
        </p>
      )}
    </Section>
  )
}

export function LatestDownloads() {
  const { t } = useI18n()
  // slice makes a new array on each call, which would count as a change at each update of the
  // store without useShallow. The order is that of the store: nothing is sorted here, so the
  // newest come first only if the store keeps them so.
  const tasks = useDownloads(useShallow(({ downloads }) => downloads.slice(0, ACTIVITY_ROWS)))
  return (
    <Section
      icon="⬇"
      title={t('painel.downloads.titulo')}
      aside={
        <Link
          title={t('painel.downloads.ver_todos_titulo')}
          onFollow={() => navigate(ROUTES.history, { aba: 'downloads' })}
        >
          {t('painel.downloads.ver_todos')}
        </Link>
      }
    >
      {tasks.length > 0 ? (
        tasks.map((task) => <DownloadRow key={task.id} task={task} />)
      ) : (
        <p className="dim">
          {t('painel.downloads.vazio_antes')}{' '}
          <Link onFollow={() => navigate(ROUTES.explore)}>{t('painel.downloads.vazio_link')}</Link>{' '}
          {t('painel.downloads.vazio_depois')}
        </p>
      )}
    </Section>
  )
}

/** Analyses to try. */
export function SuggestedCards() {
  const { t, local } = useI18n()
  const scripts = useStore((state) => state.scripts)
  // The language is an input because the cards are ordered by title, and that order depends on it.
  // Changing either the scripts or the language selects them again.
  const cards = useMemo(() => suggestedCards(scripts, local), [scripts, local])
  return (
    <Section
      icon="⚗️"
      title={t('painel.scripts.titulo')}
      aside={
        <Link title={t('painel.scripts.ver_todos_titulo')} onFollow={() => navigate(ROUTES.library)}>
          {t('painel.scripts.ver_todos')}
        </Link>
      }
    >
      {cards.length > 0 ? (
        cards.map((card) => <ScriptRow key={card.id} card={card} />)
      ) : (
        <p className="dim">
          {t('painel.scripts.vazio_antes')}{' '}
          <Link onFollow={() => openSettings()}>{t('painel.scripts.vazio_link')}</Link>.
        </p>
      )}
    </Section>
  )
}

/**
 * A redraw of the list reaches a row only when its job is another object. The row therefore relies
 * on the store replacing a changed job; one altered in place would keep showing its old state.
 */
const JobRow = memo(function JobRow({ job }: { job: JobRecord }) {
  const { t } = useI18n()
  const { id, state, startedAt, durationMs, progress } = job
  // The end of the small line depends on the state. A succeeded run adds its duration unless that
  // is missing or 0, and the null branch keeps a bare 0 from being drawn. A running one adds its
  // rounded progress: 41.6 shows as 42%.
  return (
    <button
      type="button"
      className="item entry"
      title={t('painel.job.ver_resultados', { titulo: titleOf(t, job) })}
      onClick={() => navigate(ROUTES.results, { job: id })}
    >
      <b className="cut">{labelOf(t, job)}</b>
      <Tag variant={ESTADO_JOB[state].variant}>{t(`painel.execucao.estado.${state}`)}</Tag>
      <span className="faint small cut">
        <Ago iso={startedAt} />
        {state === 'succeeded' && durationMs ? ` · ${duration(durationMs)}` : null}
        {state === 'running' && ` · ${Math.round(progress)}%`}
      </span>
    </button>
  )
})

/**
 * Memoised like JobRow and under the same condition, which matters most while received bytes keep
 * changing for one of the tasks.
 */
const DownloadRow = memo(function DownloadRow({ task }: { task: DownloadTask }) {
  const { t } = useI18n()
  const { datasetId, filename, state, startedAt, receivedBytes, totalBytes } = task
  // Bytes received appear during the download, even when they are 0. The total appears only when
  // the task is done and the total is known, so a finished download without one shows just its
  // dataset and time.
  return (
    <button
      type="button"
      className="item entry"
      title={t('painel.download.abrir_dataset', { id: datasetId })}
      onClick={() => navigate(ROUTES.dataset, { id: datasetId })}
    >
      <b className="cut">{baseName(filename)}</b>
      <Tag variant={DOWNLOAD_STATE_UI[state]}>{t(`painel.download.estado.${state}`)}</Tag>
      <span className="faint small cut">
        {datasetId} · <Ago iso={startedAt} />
        {state === 'downloading' && ` · ${fileSize(receivedBytes)}`}
        {state === 'done' && totalBytes ? ` · ${fileSize(totalBytes)}` : null}
      </span>
    </button>
  )
})

/**
 * Opens the lab with the id of the card alone, so the lab has to find the script by that id.
 */
function ScriptRow({ card }: { card: RScriptMeta }) {
  const { t } = useI18n()
  // The label is a translation key, not a text: it goes through t below.
  const { icon, label } = categoryOf(card)
  const titulo = tituloDoScript(t, card)
  return (
    <button
      type="button"
      className="item entry card"
      title={t('painel.script.abrir', { titulo })}
      onClick={() => openLab({ card: card.id })}
    >
      <b className="cut">
        <Icon>{icon}</Icon>
        {titulo}
      </b>
      <span className="faint small cut">{resumoDoScript(t, card)}</span>
      <span className="tags">
        <Tag variant="violet">{t(label)}</Tag>
        {card.estimatedTime && <Tag>{scriptTime(t, card)}</Tag>}
      </span>
    </button>
  )
}
