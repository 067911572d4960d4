import { memo, useMemo } from 'react'
import type { JobRecord, JobStorageUsage } from '../../shared/jobs'
import { CodeEdited, detailOf, ESTADO_JOB, isInProgress, labelOf, outputCount } from '../runs'
import {
  Button,
  classes,
  Dot,
  duration,
  Empty,
  fileSize,
  number,
  ProgressBar,
  relativeTime,
  SearchInput,
  Select,
  Tag,
  useI18n,
  useMinute,
  useStore,
} from '../shell'
import { hasFilters, type JobFilters, NO_FILTERS, STATE_FILTERS, scriptOptions } from './jobs'
import type { OlderRuns } from './olderRuns'

export interface JobListProps {
  jobs: JobRecord[]
  /** Those that pass the filters, in the order to show. */
  shown: JobRecord[]
  /** How many runs there are in all. */
  total: number
  older: OlderRuns
  usage: JobStorageUsage | null
  filters: JobFilters
  onFilter: (filters: JobFilters) => void
  selectedId: string | null
  /** Keeps its identity, or every item is drawn again. */
  onSelect: (jobId: string) => void
}

export function JobList(props: JobListProps) {
  const { jobs, shown, total, older, usage, filters, onFilter, selectedId, onSelect } = props
  const { t, tn } = useI18n()
  useMinute()
  return (
    <section className="list">
      <Filters jobs={[...jobs, ...older.analyses]} filters={filters} onFilter={onFilter} />
      {shown.length === 0 && !older.isAsking ? (
        <Empty
          icon="🔎"
          title={t('resultados.vazio.filtros.titulo')}
          action={
            <Button size="sm" onClick={() => onFilter(NO_FILTERS)}>
              {t('resultados.filtro.limpar')}
            </Button>
          }
        >
          {t('resultados.vazio.filtros.texto')}
        </Empty>
      ) : (
        <div className="jobs">
          {shown.map((job) => (
            <JobListItem
              key={job.id}
              job={job}
              started={relativeTime(job.startedAt)}
              selected={job.id === selectedId}
              onSelect={onSelect}
            />
          ))}
          {older.left > 0 && (
            <Button size="sm" variant="subtle" onClick={older.showMore}>
              {t('resultados.artefatos.mais', { n: number(older.left) })}
            </Button>
          )}
          {hasFilters(filters) && (
            <p className="faint small">{tn('resultados.exibidas', shown.length, { total: number(total) })}</p>
          )}
        </div>
      )}
      <Kept usage={usage} />
    </section>
  )
}

function Kept({ usage }: { usage: JobStorageUsage | null }) {
  const { t } = useI18n()
  if (!usage?.maxJobs) return null
  const values = {
    tamanho: fileSize(usage.totalBytes),
    limite: number(usage.maxJobs),
    teto: fileSize(usage.maxBytes),
  }
  return <p className="kept faint small">{t('resultados.guardadas', values)}</p>
}

function Filters({ jobs, filters, onFilter }: Pick<JobListProps, 'jobs' | 'filters' | 'onFilter'>) {
  const { t } = useI18n()
  const scripts = useMemo(() => scriptOptions(t, jobs), [t, jobs])
  return (
    <div className="filters">
      <SearchInput
        value={filters.text}
        placeholder={t('resultados.busca.placeholder')}
        onChange={(text) => onFilter({ ...filters, text })}
      />
      <Select
        label={t('resultados.filtro.estado_aria')}
        title={t('resultados.filtro.estado_dica')}
        value={filters.state}
        options={STATE_FILTERS.map(({ value, key }) => [value, t(key)])}
        onChange={(state) => onFilter({ ...filters, state })}
      />
      <Select
        label={t('resultados.filtro.script_aria')}
        title={t('resultados.filtro.script_dica')}
        value={filters.scriptId}
        options={[
          ['', t('resultados.filtro.todos_scripts')],
          ...scripts.map(({ value, label }) => [value, label] as const),
        ]}
        onChange={(scriptId) => onFilter({ ...filters, scriptId })}
      />
    </div>
  )
}

interface JobListItemProps {
  job: JobRecord
  started: string
  selected: boolean
  onSelect: (jobId: string) => void
}

const JobListItem = memo(function JobListItem({ job, started, selected, onSelect }: JobListItemProps) {
  const { t, tn } = useI18n()
  const { label: stateLabel, listVariant, dot } = ESTADO_JOB[job.state]
  const state = t(stateLabel)
  const label = labelOf(t, job)
  const card = useStore(({ scripts }) => scripts.find(({ id }) => id === job.scriptId))
  const detail = detailOf(t, job, card)
  const outputs = outputCount(job)
  return (
    <button
      type="button"
      className={classes('item job', selected && 'active')}
      aria-current={selected || undefined}
      title={t('resultados.item.dica', { rotulo: label, estado: state })}
      onClick={() => onSelect(job.id)}
    >
      <Dot state={dot} />
      <b className="cut">{label}</b>
      <span className="faint small">{started}</span>
      <span className="dim small">{detail}</span>
      <span className="tags">
        <Tag variant={listVariant}>{state}</Tag>
        <CodeEdited job={job} />
        {job.durationMs ? (
          <Tag title={t('resultados.item.duracao_dica')}>{duration(job.durationMs)}</Tag>
        ) : null}
        {outputs !== null && (
          <Tag title={t('resultados.item.artefatos_dica')}>{tn('resultados.artefatos', outputs)}</Tag>
        )}
      </span>
      {isInProgress(job) && (
        <>
          <ProgressBar thin value={job.progress} label={label} />
          <span className="faint small cut">
            {job.progressMessage ||
              t(job.state === 'pending' ? 'resultados.progresso.fila' : 'resultados.progresso.executando')}
          </span>
        </>
      )}
    </button>
  )
})
