import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { tipoDoCaminho } from '../../shared/files'
import type { JobBelongings, JobRecord } from '../../shared/jobs'
import type { RScriptMeta } from '../../shared/scripts'
import {
  Artifacts,
  CodeEdited,
  cancelJob,
  detailOf,
  ESTADO_JOB,
  exportReport,
  formatParamValue,
  isInProgress,
  labelOf,
  mayHaveComponents,
  openRunFolder,
  outputCount,
  type Picture,
  RunProgress,
  removeJob,
  runAgain,
  showOutput,
  useShownOutputs,
  useWatched,
  useWholeRun,
} from '../runs'
import {
  Alert,
  api,
  Button,
  baseName,
  ConfirmDialog,
  DataTable,
  Dot,
  dateTime,
  dirName,
  duration,
  forgetParams,
  Icon,
  IconButton,
  kindIcon,
  Modal,
  number,
  openViewer,
  part,
  type Route,
  rotuloDoParam,
  ShowPart,
  shortPath,
  Tag,
  t as translate,
  useI18n,
  useOneAtATime,
  useRoute,
  useStore,
} from '../shell'
import { useModelCard } from './ficha'
import { ModelCard } from './ModelCard'

const TABLE_MAX_HEIGHT = 340
/** In the question before a run is deleted. */
const NAMED_FILES = 3
const COMPONENTS = part(async () => (await import('../ica')).SecaoComponentesICA)

export interface JobDetailProps {
  job: JobRecord
  /** Missing when the run is none of an analysis, like an installation, or its analysis is no longer in the library. */
  card: RScriptMeta | undefined
  onRemoved: (jobId: string) => void
}

/** Everything about one run. A new one is made for each run that is selected. */
export function JobDetail({ job, card, onRemoved }: JobDetailProps) {
  const { t } = useI18n()
  const [picture, setPicture] = useState<Picture | null>(null)
  useWatched(job.id)
  const whole = useWholeRun(job)
  const [artifacts, more] = useShownOutputs(whole.artifacts)
  const model = useModelCard(job)
  return (
    <section className="detail">
      <div className="top">
        <Title job={whole} card={card} />
        {model && <ModelCard job={job} card={model} />}
      </div>
      <Actions job={job} card={card} onRemoved={onRemoved} />
      {isInProgress(job) && <RunProgress job={job} />}
      <Outcome job={job} />
      {mayHaveComponents(whole) && (
        <ShowPart
          part={COMPONENTS}
          props={{ job: whole, rotulador: model?.modelId ?? null, onReexecutar: () => runAgain(job) }}
        />
      )}
      <div className="columns">
        <Parameters params={job.params} card={card} />
        <Inputs files={job.inputFiles} />
      </div>
      <Artifacts
        artifacts={artifacts}
        inputFiles={job.inputFiles}
        inProgress={isInProgress(job)}
        onZoom={setPicture}
      />
      {more}
      <p className="faint small">
        {t('resultados.pasta_resultado')} <span className="mono">{job.jobDir}</span>
      </p>
      <Modal
        open={picture !== null}
        width="wide"
        title={picture?.title}
        onClose={() => setPicture(null)}
        footer={<Button onClick={() => setPicture(null)}>{t('acao.fechar')}</Button>}
      >
        {picture && <img className="enlarged-plot" src={picture.dataUrl} alt={picture.title} />}
      </Modal>
    </section>
  )
}

function Title({ job, card }: Pick<JobDetailProps, 'job' | 'card'>) {
  const { t, tn } = useI18n()
  const detail = detailOf(t, job, card)
  const { label, listVariant, dot } = ESTADO_JOB[job.state]
  const outputs = outputCount(job)
  return (
    <header className="title">
      <Icon>{job.state === 'failed' ? '⛔' : isInProgress(job) ? '⏳' : '🧪'}</Icon>
      <h1>{labelOf(t, job)}</h1>
      <p className="dim">
        {detail} <span className="mono faint">({job.scriptId})</span>
      </p>
      <div className="tags">
        <Tag variant={listVariant} title={t('resultados.detalhe.estado_dica')}>
          <Dot state={dot} />
          {t(label)}
        </Tag>
        <CodeEdited job={job} />
        <Tag title={t('resultados.detalhe.inicio_dica')}>
          {t('resultados.detalhe.inicio', { data: dateTime(job.startedAt) })}
        </Tag>
        <Tag title={t('resultados.detalhe.duracao_dica')}>
          {t('resultados.detalhe.duracao', { tempo: duration(job.durationMs) })}
        </Tag>
        <Tag title={t('resultados.detalhe.saida_dica')}>
          {t('resultados.detalhe.saida', { codigo: number(job.exitCode) })}
        </Tag>
        {outputs !== null && (
          <Tag title={t('resultados.item.artefatos_dica')}>{tn('resultados.artefatos', outputs)}</Tag>
        )}
      </div>
    </header>
  )
}

function Actions({ job, card, onRemoved }: JobDetailProps) {
  const { t } = useI18n()
  const [exporting, runExport] = useOneAtATime()
  const [removing, runRemoval] = useOneAtATime()
  const [asking, setAsking] = useState(false)
  const [belongings, setBelongings] = useState<JobBelongings | null>(null)
  const inProgress = isInProgress(job)
  const startExport = () => runExport(() => exportReport(job.id))
  useMenuExport(() =>
    inProgress
      ? useStore.getState().toast({ kind: 'info', title: translate('resultados.toast.relatorio_cedo') })
      : startExport(),
  )

  const askToRemove = async () => {
    const answer = await api.jobs.belongings(job.id)
    setBelongings(answer.ok ? answer.data : null)
    setAsking(true)
  }
  const remove = () =>
    runRemoval(async () => {
      if (!(await removeJob(job.id))) return
      setAsking(false)
      onRemoved(job.id)
    })

  return (
    <div className="actions">
      <Button
        variant="primary"
        title={t('resultados.acao.exportar_dica')}
        loading={exporting}
        disabled={inProgress}
        onClick={startExport}
      >
        {t('resultados.acao.exportar')}
      </Button>
      <Button icon="📁" title={job.jobDir} onClick={() => openRunFolder(job)}>
        {t('resultados.acao.abrir_pasta')}
      </Button>
      {card && (
        <Button icon="🔁" title={t('resultados.acao.reexecutar_dica')} onClick={() => runAgain(job)}>
          {t('resultados.acao.reexecutar')}
        </Button>
      )}
      {inProgress && (
        <Button variant="danger" title={t('resultados.acao.cancelar_dica')} onClick={() => cancelJob(job.id)}>
          {t('acao.cancelar')}
        </Button>
      )}
      <span className="spacer" />
      <Button
        variant="danger"
        title={t('resultados.acao.excluir_dica')}
        disabled={inProgress}
        onClick={askToRemove}
      >
        {t('resultados.acao.excluir')}
      </Button>
      <ConfirmDialog
        danger
        open={asking}
        title={t('resultados.excluir.titulo')}
        message={
          <>
            {t('resultados.excluir.mensagem_antes')}
            <p className="mono">{job.jobDir}</p>
            {belongings && <Lost {...belongings} />}
            <p>{t('resultados.excluir.mensagem_depois')}</p>
          </>
        }
        confirmLabel={t(removing ? 'resultados.excluir.excluindo' : 'resultados.excluir.confirmar')}
        onConfirm={remove}
        onCancel={() => removing || setAsking(false)}
      />
    </div>
  )
}

/** What only this folder holds, or others need. */
function Lost({ byHand, usedBy }: JobBelongings) {
  const { tn } = useI18n()
  const names = byHand.slice(0, NAMED_FILES).join(', ') + (byHand.length > NAMED_FILES ? ', …' : '')
  return (
    <>
      {byHand.length > 0 && (
        <p>{tn('resultados.excluir.feitos_a_mao', byHand.length, { arquivos: names })}</p>
      )}
      {usedBy > 0 && <p>{tn('resultados.excluir.usada', usedBy)}</p>}
    </>
  )
}

let handled: Route | null = null

/** Stands where no run is on screen, whose report the application menu could export. */
export function NothingToExport() {
  useMenuExport(() =>
    useStore.getState().toast({ kind: 'info', title: translate('resultados.toast.relatorio_sem_execucao') }),
  )
  return null
}

/** The application menu's item that exports the report of the run on screen. */
function useMenuExport(startExport: () => void) {
  const route = useRoute()
  useEffect(() => {
    if (route.params.acao !== 'exportar-relatorio' || handled === route) return
    handled = route
    forgetParams()
    startExport()
  })
}

function Outcome({ job: { state, error } }: { job: JobRecord }) {
  const { t } = useI18n()
  if (state === 'failed')
    return (
      <Alert kind="error" title={t('resultados.falhou.titulo')}>
        <p className="run-error">{error || t('resultados.falhou.sem_mensagem')}</p>
        <p className="run-note">{t('resultados.falhou.nota')}</p>
      </Alert>
    )
  if (state === 'canceled')
    return (
      <Alert kind="warning" title={t('resultados.cancelada.titulo')}>
        {t('resultados.cancelada.texto')}
      </Alert>
    )
  return null
}

function Parameters({ params, card }: { params: JobRecord['params']; card: RScriptMeta | undefined }) {
  const { t } = useI18n()
  const rows = useMemo(() => {
    const known = new Map(card?.params.map((param) => [param.name, rotuloDoParam(t, card.id, param)]))
    return Object.entries(params)
      .sort(([a], [b]) => byName.compare(a, b))
      .map(([name, value]) => [known.get(name) ?? name, name, formatParamValue(t, value)])
  }, [t, params, card])
  return (
    <Part title={t('resultados.parametros.titulo')}>
      {rows.length === 0 ? (
        <p className="faint">{t('resultados.parametros.vazio')}</p>
      ) : (
        <div className="parameters">
          <DataTable
            columns={[
              t('resultados.tabela.parametro'),
              t('resultados.tabela.identificador'),
              t('resultados.tabela.valor'),
            ]}
            rows={rows}
            maxHeight={TABLE_MAX_HEIGHT}
          />
        </div>
      )}
    </Part>
  )
}

const byName = new Intl.Collator('pt-BR')

function Inputs({ files }: { files: string[] }) {
  const { t } = useI18n()
  return (
    <Part title={t('resultados.entradas.titulo')}>
      {files.length === 0 ? (
        <p className="faint">{t('resultados.entradas.vazio')}</p>
      ) : (
        <div className="rows files">
          {files.map((path, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same file may have been given twice
            <div key={index}>
              <Icon>{kindIcon(tipoDoCaminho(path))}</Icon>
              <span className="cut" title={path}>
                {baseName(path)}
              </span>
              <span className="faint small cut" title={dirName(path)}>
                {shortPath(dirName(path), 34)}
              </span>
              <span className="spacer" />
              <IconButton
                size="sm"
                title={t('resultados.acao.mostrar_pasta')}
                onClick={() => showOutput(path)}
              >
                📁
              </IconButton>
              <IconButton
                size="sm"
                title={t('resultados.acao.abrir_visualizador')}
                onClick={() => openViewer(path)}
              >
                👁
              </IconButton>
            </div>
          ))}
        </div>
      )}
    </Part>
  )
}

function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <div className="section-head">
        <h2>{title}</h2>
      </div>
      {children}
    </section>
  )
}
