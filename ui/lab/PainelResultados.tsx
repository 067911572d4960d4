/*
 * Shows what one run has produced: its state, a notice on how it stands, its metrics, its other
 * outputs and its times. The job comes in as a prop, and so do the actions on folders and images,
 * while exporting a report is started from here. `useShownOutputs` decides which artifacts are
 * drawn and gives an element to place after them. The metrics are gathered in a block above the
 * rest.
 */
import type { Artifact, JobRecord } from '../../shared/jobs'
import {
  CodeEdited,
  descricaoVisivel,
  ESTADO_JOB,
  exportReport,
  InPortuguese,
  isInProgress,
  labelOf,
  metricValue,
  useShownOutputs,
} from '../runs'
import { Alert, Button, dateTime, duration, Empty, number, Tag, useI18n, useOneAtATime } from '../shell'
import { Artefato } from './Artefato'

/**
 * A constant, so that the hook receives the same array at each render without a job.
 */
const NONE: Artifact[] = []

export interface PainelResultadosProps {
  /**
   * Null when there is no run to show; an empty panel is drawn then.
   */
  job: JobRecord | null
  /**
   * Also given to each `Artefato` as its `onAbrir`, so it has to cope with the paths that those
   * pass as well as with the run's folder.
   */
  onAbrirPasta: (path: string) => void
  onMostrarNaPasta: (path: string) => void
  onAmpliar: (artefato: Artifact) => void
}

/** What the followed run has brought out; it grows while the run goes on. */
export function PainelResultados({ job, ...actions }: PainelResultadosProps) {
  const { t } = useI18n()
  // `exporting` shows the button as busy while an export started through `runExport` is under way.
  const [exporting, runExport] = useOneAtATime()
  // Called before the early return because it is a hook, hence the fallback for a missing job. The
  // tests for an empty run below use `job.artifacts`, the full list, and not this shown part.
  const [artifacts, more] = useShownOutputs(job?.artifacts ?? NONE)
  if (!job)
    return (
      <Empty icon="📈" title={t('laboratorio.resultados.vazio.titulo')}>
        {t('laboratorio.resultados.vazio.texto')}
      </Empty>
    )

  const { label, variant } = ESTADO_JOB[job.state]
  // Filtering keeps the order within each group. Because outputs are added at the end, an item
  // keeps its index in its own group, and the index keys stay with the same item.
  const metrics = artifacts.filter(({ type }) => type === 'metric')
  const others = artifacts.filter(({ type }) => type !== 'metric')
  return (
    <>
      <div className="toolbar">
        <Tag variant={variant}>{t(label)}</Tag>
        <CodeEdited job={job} />
        <span className="cut" title={job.jobDir}>
          {labelOf(t, job)}
        </span>
        <span className="spacer" />
        <Button
          size="sm"
          icon="📄"
          title={t('laboratorio.resultados.exportar.dica')}
          loading={exporting}
          disabled={job.artifacts.length === 0}
          onClick={() => runExport(() => exportReport(job.id))}
        >
          {t('laboratorio.resultados.exportar')}
        </Button>
        <Button
          size="sm"
          variant="subtle"
          icon="📁"
          title={job.jobDir}
          onClick={() => actions.onAbrirPasta(job.jobDir)}
        >
          {t('laboratorio.resultados.abrir_pasta')}
        </Button>
      </div>
      <div className="scroll results">
        <Notice job={job} />
        <InPortuguese />
        {job.artifacts.length === 0 && (
          <Empty icon="🗂" title={t('laboratorio.resultados.sem_artefatos.titulo')}>
            {t('laboratorio.resultados.sem_artefatos.texto')}
          </Empty>
        )}
        {metrics.length > 0 && (
          <div className="metrics">
            {metrics.map((metric, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows, and titles repeat
              <Metric key={index} metric={metric} />
            ))}
          </div>
        )}
        {others.map((artefato, index) => (
          <Artefato
            // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows, and titles repeat
            key={index}
            artefato={artefato}
            onAbrir={actions.onAbrirPasta}
            onMostrarNaPasta={actions.onMostrarNaPasta}
            onAmpliar={actions.onAmpliar}
          />
        ))}
        {more}
        <Times job={job} />
      </div>
    </>
  )
}

/**
 * At most one notice is shown, and the first match wins. A failed run without an error text does
 * not match the first test, so the red notice is never empty.
 */
function Notice({ job }: { job: JobRecord }) {
  const { t } = useI18n()
  if (job.state === 'failed' && job.error)
    return (
      <Alert kind="error" title={t('laboratorio.resultados.falhou')}>
        <p className="run-error">{job.error}</p>
      </Alert>
    )
  if (job.state === 'canceled')
    return (
      <Alert kind="warning" title={t('laboratorio.resultados.cancelada.titulo')}>
        {t('laboratorio.resultados.cancelada.texto')}
      </Alert>
    )
  if (isInProgress(job))
    return (
      <Alert title={t('laboratorio.resultados.andamento.titulo')}>
        {t('laboratorio.resultados.andamento.texto')}
      </Alert>
    )
  return null
}

function Metric({ metric }: { metric: Artifact }) {
  const { title } = metric
  // May come out empty, in which case the third line of the figure is left out.
  const description = descricaoVisivel(metric.description)
  return (
    <div className="figure" title={title}>
      <b>{metricValue(metric)}</b>
      <span>{title}</span>
      {description && <span className="faint">{description}</span>}
    </div>
  )
}

function Times({ job }: { job: JobRecord }) {
  const { t } = useI18n()
  // Duration and exit code are tested against undefined rather than for truth, because 0 is a real
  // value: an exit code of 0 is still shown.
  const parts = [
    t('laboratorio.resultados.iniciada', { quando: dateTime(job.startedAt) }),
    job.finishedAt && t('laboratorio.resultados.concluida', { quando: dateTime(job.finishedAt) }),
    job.durationMs !== undefined && duration(job.durationMs),
    job.exitCode !== undefined && t('laboratorio.resultados.codigo_saida', { codigo: number(job.exitCode) }),
  ]
  // Parts that are missing are undefined or false and are dropped before joining, so no stray dots
  // appear. A run with no end, duration or code yet shows just its start.
  return <p className="small faint">{parts.filter(Boolean).join(' · ')}</p>
}
