/*
 * Starts and cancels runs and tells in one line how things stand. That line has three forms, in
 * this order: the download that a starting run waits for, the followed job, or advice on what to
 * do next. All of it is read from the Lab, job and model stores through hooks, and the buttons
 * call the run functions directly. A separate notice covers the case in which R isn't available.
 */
import type { JobRecord } from '../../shared/jobs'
import type { ModelCatalogEntry } from '../../shared/models'
import { modelosDeEtiquetas, porcentagem, useModelos, useModelStatus, useModelStatuses } from '../models'
import { detailOf, ESTADO_JOB, isInProgress, titleOf, useElapsed } from '../runs'
import { Alert, Button, duration, navigate, ProgressBar, ROUTES, Tag, useI18n, useStore } from '../shell'
import { accepts, kindsText } from './inputs'
import { textoDaFaixa } from './params'
import { cancelar, executar, procurarR, useBlockingReason, useFollowedJob } from './run'
import { useLab } from './state'

/** Starting, stopping and the state of the followed run. */
export function RunBar() {
  const { t, tn } = useI18n()
  const job = useFollowedJob()
  // null is what enables the run button; a text locks it and becomes its tooltip.
  const reason = useBlockingReason(t, tn)
  const iniciando = useLab((state) => state.iniciando)
  const cancelando = useLab((state) => state.cancelando)
  // Shown only while iniciando is set, since a model may also be downloading with no run about to
  // start.
  const coming = useModelOnItsWay()
  // Below, advice on files comes before the blocking reason, and advice on weights after it. With
  // both a misfit file and a reason, the line shows the file advice while the button's tooltip
  // keeps the reason.
  const advice = useAdvice()

  return (
    <div className="run">
      <div>
        <Button
          variant="primary"
          icon="▶"
          disabled={reason !== null}
          loading={iniciando}
          title={reason ?? t('laboratorio.executar.dica')}
          onClick={executar}
        >
          {t('acao.executar')}
        </Button>
        {job && isInProgress(job) && (
          <Button
            variant="danger"
            icon="⏹"
            loading={cancelando}
            title={t('laboratorio.cancelar.dica')}
            onClick={cancelar}
          >
            {t('acao.cancelar')}
          </Button>
        )}
        <span className="spacer" />
        <Button variant="subtle" icon="📁" disabled title={t('laboratorio.ia.pasta_dica')}>
          {t('laboratorio.ia.pasta')}
        </Button>
      </div>
      {iniciando && coming ? (
        <Waiting entry={coming} />
      ) : job ? (
        <JobState job={job} />
      ) : (
        <div className="state dim">
          <span className="cut" title={reason ?? undefined}>
            {advice.file ?? reason ?? advice.weights ?? t('laboratorio.pronto')}
          </span>
        </div>
      )}
    </div>
  )
}

/** What is to be done before a run makes sense, though nothing forbids it. */
function useAdvice(): { file?: string; weights?: string } {
  const { t, tn } = useI18n()
  const { porId } = useModelos()
  const meta = useLab((state) => state.meta)
  const isMisfit = useLab(({ entradas, infoArquivos }) =>
    entradas.some((path) => {
      // null and undefined differ here: null counts as a misfit, while a path without an entry is
      // not judged yet and raises no advice.
      const file = infoArquivos[path]
      return file === null || (file && meta && !accepts(meta.inputs, file.kind))
    }),
  )
  // True only if the card has models and none of them is ready or on its way. Of two models, one
  // being downloaded is enough to make it false; a card without models never lacks weights.
  const lacksWeights = useModelStatuses((estadoDe) => {
    const models = modelosDeEtiquetas(meta?.tags ?? [], porId)
    return (
      models.length > 0 && !models.some((entry) => ['pronto', 'baixando'].includes(estadoDe(entry).state))
    )
  })
  // Has to stay below the hooks, which must run on each render even with no card chosen.
  if (!meta) return {}
  // Files go first: at most one of the two fields is ever set.
  if (isMisfit) {
    const faixa = textoDaFaixa(t, tn, meta.inputs.min, meta.inputs.max)
    // Its columns can't be filled in before.
    return { file: t('laboratorio.escolha', { faixa: `${faixa}: ${kindsText(t, meta.inputs)}` }) }
  }
  return lacksWeights ? { weights: t('aplicar_ia.acao.sem_pesos') } : {}
}

/** The first of the card's models that is being downloaded. */
function useModelOnItsWay(): ModelCatalogEntry | undefined {
  const { porId } = useModelos()
  const meta = useLab((state) => state.meta)
  // The tags may name several models; the first match in the order of modelosDeEtiquetas wins, and
  // undefined means that none is being downloaded.
  return useModelStatuses((estadoDe) =>
    modelosDeEtiquetas(meta?.tags ?? [], porId).find((entry) => estadoDe(entry).state === 'baixando'),
  )
}

/** A run starts when its models are here. */
function Waiting({ entry }: { entry: ModelCatalogEntry }) {
  const { t } = useI18n()
  const status = useModelStatus(entry)
  return (
    <>
      <div className="state dim">
        <span className="cut">{t('laboratorio.ia.estado.baixando', { modelos: entry.titulo })}</span>
      </div>
      <ProgressBar thin value={porcentagem(status)} label={entry.titulo} />
    </>
  )
}

function JobState({ job }: { job: JobRecord }) {
  const { t } = useI18n()
  const elapsed = useElapsed(job)
  const { label, variant } = ESTADO_JOB[job.state]
  // Undefined when the store holds no script with that id any more; detailOf is then called
  // without a card.
  const card = useStore(({ scripts }) => scripts.find(({ id }) => id === job.scriptId))
  // Of a run that has ended, the last step says nothing any more.
  const step = isInProgress(job) && job.progressMessage
  // Each || also skips an empty text. A running job with progressMessage 'Step 2' shows just that;
  // once it has ended, step is false and the detail follows, or the title if there is no detail.
  const message = step || detailOf(t, job, card) || titleOf(t, job)
  return (
    <>
      <div className="state">
        <Tag variant={variant}>{t(label)}</Tag>
        <span className="cut dim" title={message}>
          {message}
        </span>
        <span className="spacer" />
        <span className="time">{duration(elapsed)}</span>
      </div>
      <ProgressBar thin value={job.progress} />
    </>
  )
}

export function NoR() {
  const { t } = useI18n()
  const rInfo = useStore((state) => state.rInfo)
  const isDetectingR = useLab((state) => state.isDetectingR)
  // A null rInfo counts as unavailable too, so the notice also shows before anything is known of
  // R, then with the general text instead of an error.
  if (rInfo?.available) return null
  return (
    <div className="notice">
      <Alert
        kind="warning"
        title={t('laboratorio.r.ausente.titulo')}
        action={
          <>
            <Button size="sm" loading={isDetectingR} onClick={procurarR}>
              {t('laboratorio.r.procurar')}
            </Button>
            <Button size="sm" variant="ghost" onClick={() => navigate(ROUTES.setup)}>
              {t('preparo.acao.abrir')}
            </Button>
          </>
        }
      >
        {rInfo?.error || t('laboratorio.r.ausente.texto')}
      </Alert>
    </div>
  )
}
