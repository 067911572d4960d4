import { Fragment, memo, useMemo, useState } from 'react'
import type { JobRecord, JobState } from '../../shared/jobs'
import { PacoteProveniencia } from '../rigor'
import {
  CodeEdited,
  detailOf,
  ESTADO_JOB,
  isInProgress,
  labelOf,
  outputCount,
  reloadJobs,
  titleOf,
  useJobs,
} from '../runs'
import {
  Ago,
  Button,
  baseName,
  ConfirmDialog,
  classes,
  dateTime,
  duration,
  navigate,
  number,
  ProgressBar,
  ROUTES,
  Spinner,
  Tag,
  useI18n,
  useStore,
} from '../shell'
import { ComparisonRow } from './ComparisonRow'
import { LogList, TotalItem } from './LogList'
import { reexecutar, useReruns } from './reruns'

const FILTERS: Record<'todos' | 'andamento' | 'concluidas' | 'problemas', JobState[]> = {
  todos: ['pending', 'running', 'succeeded', 'failed', 'canceled'],
  andamento: ['running', 'pending'],
  concluidas: ['succeeded'],
  problemas: ['failed', 'canceled'],
}

/** The newest runs, and how they come out a second time. */
export function JobsTab() {
  const { t } = useI18n()
  const jobs = useJobs((state) => state.jobs)
  const reexecucoes = useReruns((state) => state.reexecucoes)
  const [confirmando, setConfirmando] = useState<JobRecord | null>(null)
  const sorted = useMemo(
    () => jobs.toSorted((a, b) => (a.startedAt < b.startedAt ? 1 : a.startedAt > b.startedAt ? -1 : 0)),
    [jobs],
  )
  return (
    <>
      <LogList
        family="execucoes"
        items={sorted}
        filters={FILTERS}
        totals={<Totals jobs={jobs} />}
        actions={
          <>
            <Button
              size="sm"
              variant="subtle"
              title={t('historico.execucoes.atualizar_dica')}
              onClick={reloadJobs}
            >
              {t('acao.atualizar')}
            </Button>
            <Button
              size="sm"
              variant="subtle"
              title={t('historico.execucoes.abrir_resultados_dica')}
              onClick={() => navigate(ROUTES.results)}
            >
              {t('historico.execucoes.abrir_resultados')}
            </Button>
          </>
        }
        icon="📈"
        onBegin={() => navigate(ROUTES.library)}
        head={
          <tr>
            <th>{t('historico.execucoes.col.analise')}</th>
            <th>{t('historico.execucoes.col.estado')}</th>
            <th>{t('historico.execucoes.col.inicio')}</th>
            <th className="right">{t('historico.execucoes.col.duracao')}</th>
            <th className="right">{t('historico.execucoes.col.entradas')}</th>
            <th className="right">{t('historico.execucoes.col.resultados')}</th>
            <th>{t('historico.execucoes.col.acoes')}</th>
          </tr>
        }
        row={(job) => {
          const reexecucao = reexecucoes.get(job.id)
          return (
            <Fragment key={job.id}>
              <JobRow
                job={job}
                compared={reexecucao !== undefined}
                rerunning={reexecucao?.fase === 'rodando'}
                onReexecutar={setConfirmando}
              />
              {reexecucao && <ComparisonRow id={job.id} estado={reexecucao} />}
            </Fragment>
          )
        }}
      />
      <ConfirmDialog
        open={confirmando !== null}
        title={t('historico.reexecucao.confirmar.titulo')}
        message={
          <>
            <p>
              {t('historico.reexecucao.confirmar.texto', {
                analise: confirmando ? titleOf(t, confirmando) : '',
              })}
            </p>
            <p>{t('historico.reexecucao.confirmar.custo')}</p>
            <p>{t('historico.reexecucao.confirmar.mesma_maquina')}</p>
          </>
        }
        confirmLabel={t('historico.reexecucao.confirmar.acao')}
        onConfirm={() => {
          if (confirmando) reexecutar(confirmando.id)
          setConfirmando(null)
        }}
        onCancel={() => setConfirmando(null)}
      />
    </>
  )
}

/** Of the whole list, whatever the filter. */
const Totals = memo(function Totals({ jobs }: { jobs: JobRecord[] }) {
  const { t } = useI18n()
  const inState = (state: JobState) => jobs.filter((job) => job.state === state).length
  const item = (name: 'registradas' | 'andamento' | 'concluidas' | 'falha', value: number) => (
    <TotalItem label={t(`historico.execucoes.total.${name}`)} value={number(value)} />
  )
  return (
    <div className="totals">
      {item('registradas', jobs.length)}
      {item('andamento', jobs.filter(isInProgress).length)}
      {item('concluidas', inState('succeeded'))}
      {item('falha', inState('failed'))}
    </div>
  )
})

interface JobRowProps {
  job: JobRecord
  /** A comparison stands below. */
  compared: boolean
  rerunning: boolean
  onReexecutar: (job: JobRecord) => void
}

const JobRow = memo(function JobRow({ job, compared, rerunning, onReexecutar }: JobRowProps) {
  const { t } = useI18n()
  const { id, state, error, startedAt, durationMs, inputFiles, progress, progressMessage } = job
  const title = titleOf(t, job)
  const label = labelOf(t, job)
  const inProgress = isInProgress(job)
  // An installation has none.
  const card = useStore(({ scripts }) => scripts.find(({ id }) => id === job.scriptId))
  const known = label === title ? detailOf(t, job, card) : label
  return (
    <tr className={classes(compared && 'compared')}>
      <td title={known ? `${title} — ${known}` : title}>
        <div>
          <b>{title}</b>
        </div>
        {known && <div className="dim">{known}</div>}
        {state === 'failed' && error && (
          <div className="error" title={error}>
            {error}
          </div>
        )}
      </td>
      <td>
        <div className="state">
          {state === 'running' && <Spinner />}
          <Tag variant={ESTADO_JOB[state].variant} title={t(`historico.execucao.estado.${state}_dica`)}>
            {t(`historico.execucao.estado.${state}`)}
          </Tag>
          <CodeEdited job={job} />
        </div>
        {state === 'running' && (
          <div title={progressMessage || t('historico.execucoes.progresso_dica')}>
            <ProgressBar thin value={progress} label={label} />
          </div>
        )}
      </td>
      <td title={dateTime(startedAt)}>
        <div>
          <Ago iso={startedAt} />
        </div>
        <div className="faint">{dateTime(startedAt)}</div>
      </td>
      <td className="right">
        {inProgress ? (
          <span className="faint">{t('historico.execucoes.em_andamento')}</span>
        ) : (
          duration(durationMs)
        )}
      </td>
      <td
        className="right"
        title={inputFiles.map(baseName).join('\n') || t('historico.execucoes.sem_entradas')}
      >
        {number(inputFiles.length)}
      </td>
      <td className="right" title={t('historico.execucoes.resultados_dica')}>
        {number(outputCount(job))}
      </td>
      <td>
        <Button
          size="sm"
          variant="subtle"
          title={t('historico.execucoes.ver_dica')}
          onClick={() => navigate(ROUTES.results, { job: id })}
        >
          {t('historico.execucoes.ver')}
        </Button>
        <PacoteProveniencia
          escopo="job"
          id={id}
          rotulo={label}
          size="sm"
          variant="subtle"
          disabled={inProgress}
        />
        {card && (
          <Button
            size="sm"
            variant="subtle"
            title={t(
              inProgress ? 'historico.reexecucao.acao_em_curso_dica' : 'historico.reexecucao.acao_dica',
            )}
            loading={rerunning}
            disabled={inProgress}
            onClick={() => onReexecutar(job)}
          >
            {t('historico.reexecucao.acao')}
          </Button>
        )}
      </td>
    </tr>
  )
})
