import { useEffect, useMemo, useRef, useState } from 'react'
import type { ModelCatalogEntry } from '../../shared/models'
import type { LocalValidationRecord } from '../../shared/rigor'
import { isInProgress, RunProgress, useJobs, useWatched } from '../runs'
import {
  Alert,
  api,
  Button,
  errorMessage,
  Field,
  Modal,
  Tag,
  type Translate,
  useI18n,
  useOneAtATime,
  useReading,
  useStore,
} from '../shell'
import { bringIntoSight, useKeptFocus } from './attention'
import { Cases, type ChosenCases, NO_CASES } from './Cases'
import { arnesDoModelo, type ValidationHarness } from './harness'
import { countByOrder, emparelhar } from './pairs'
import { LIMITE_DE_REVISOES, lerProcedencia, lerReferencia, type ReferenceOrigin } from './provenance'
import { References } from './References'
import { Result } from './Result'
import { lerResultado, startValidation, type ValidationRunSettings } from './run'
import type { ValidationSummary } from './summary'
import './validation.css'

interface ValidarModeloProps {
  /** null: the dialog is closed. */
  entry: ModelCatalogEntry | null
  onFechar: () => void
  /** Gets all that people have measured of the model. */
  aoGravar: (records: LocalValidationRecord[]) => void
}

/** Measures a model on the person's own cases, and keeps the result with it. */
export function ValidarModelo({ entry, ...rest }: ValidarModeloProps) {
  return entry && <Validation key={entry.id} entry={entry} {...rest} />
}

type Phase =
  | { step: 'form'; error?: string }
  | { step: 'running'; settings: ValidationRunSettings; jobId: string }
  | { step: 'done'; settings: ValidationRunSettings; jobId: string; summary: ValidationSummary | null }

function Validation({ entry, onFechar, aoGravar }: ValidarModeloProps & { entry: ModelCatalogEntry }) {
  const { t } = useI18n()
  const harness = arnesDoModelo(entry)
  const scripts = useStore((state) => state.scripts)
  const [cases, setCases] = useState<ChosenCases>(NO_CASES)
  const [declared, setDeclared] = useState<ReferenceOrigin>('manual')
  const [criterio, setCriterio] = useState('')
  const [phase, setPhase] = useState<Phase>({ step: 'form' })
  const [starting, start] = useOneAtATime()
  useFinishedRun(phase, setPhase)
  const content = useRef<HTMLDivElement>(null)
  useKeptFocus(content)

  const { predictions, tabela, colunas } = cases
  const references = useMemo(() => (tabela ? [tabela.path] : cases.references), [tabela, cases.references])
  const pairing = useMemo(() => emparelhar(predictions, cases.references), [predictions, cases.references])
  const [reading] = useReading(references.length > 0 ? references.join('\n') : null, () =>
    lerProcedencia(references),
  )
  // A person's own copy of a model's card makes that model's output, too.
  const cartoes = [
    ...(entry.cartoes ?? []),
    ...scripts.filter(({ tags }) => tags.includes(entry.id)).map(({ id }) => id),
  ]
  const found = reading.state === 'read' ? reading.data.itens : []
  const verdict = lerReferencia(entry.id, cartoes, declared, found, references, predictions)

  const known = harness !== null && scripts.some(({ id }) => id === harness.cardId)
  const busy = starting || phase.step === 'running'
  const reason = !harness
    ? t('validar.sem_arnes')
    : !known
      ? t('validar.sem_cartao', { cartao: harness.cardId })
      : busy
        ? t('validar.bloqueio.executando')
        : (lacking(harness, cases, pairing.pares.length, t) ??
          (references.length > LIMITE_DE_REVISOES
            ? t('validar.bloqueio.referencias_demais', { limite: LIMITE_DE_REVISOES })
            : reading.state === 'reading'
              ? t('validar.bloqueio.conferindo')
              : verdict.circular
                ? t('validar.bloqueio.circular')
                : null))

  /** A result belongs to the cases and the origin with which it was measured. */
  function change(apply: () => void) {
    apply()
    if (phase.step !== 'running') setPhase({ step: 'form' })
  }

  const expected =
    harness?.entrada === 'duas-tabelas' ? undefined : tabela ? tabela.rows : pairing.pares.length

  async function run() {
    if (!harness || verdict.origem === 'saida-do-modelo') return
    const pelaOrdem = harness.entrada === 'pares-de-arquivo' ? countByOrder(pairing.pares) : 0
    const settings = { origem: verdict.origem, n: expected, pelaOrdem, criterio: criterio.trim() }
    setPhase({ step: 'form' })
    try {
      const { pares, predicoesSozinhas, referenciasSozinhas } = pairing
      const alone = [
        ...predicoesSozinhas.map((predicao) => ({ predicao })),
        ...referenciasSozinhas.map((referencia) => ({ referencia })),
      ]
      const given = { pares, alone, tabela: tabela?.path, colunas }
      const jobId = await startValidation(entry, harness, given, settings)
      setPhase({ step: 'running', settings, jobId })
    } catch (error) {
      setPhase({ step: 'form', error: errorMessage(error) })
    }
  }

  const n = phase.step === 'done' ? (phase.summary?.n ?? phase.settings.n) : expected
  return (
    <Modal
      open
      width="wide"
      title={t('validar.titulo', { modelo: entry.titulo })}
      onClose={onFechar}
      footer={
        <>
          <span className="reason" role="status">
            {phase.step === 'form' && reason}
          </span>
          <Button variant="ghost" onClick={onFechar}>
            {t('acao.fechar')}
          </Button>
          {phase.step === 'running' ? (
            <Button variant="danger" onClick={() => api.jobs.cancel(phase.jobId)}>
              {t('acao.cancelar')}
            </Button>
          ) : (
            <Button
              variant={phase.step === 'done' ? 'default' : 'primary'}
              title={reason ?? t('validar.acao.executar_dica')}
              loading={starting}
              disabled={reason !== null}
              onClick={() => start(run)}
            >
              {t('validar.acao.executar')}
            </Button>
          )}
        </>
      }
    >
      <div className="parts validation" ref={content}>
        <p className="dim">{t('validar.explicacao')}</p>
        <section>
          <h3>{t('validar.secao.modelo')}</h3>
          <div className="marks">
            <Tag variant="mod exact">{entry.titulo}</Tag>
            {harness && (
              <>
                <Tag>{t(`galeria.validacao.tipo.${harness.tipo}`)}</Tag>
                <Tag title={harness.cardId}>
                  <span className="mono">{harness.cardId}</span>
                </Tag>
              </>
            )}
          </div>
          {!harness && <Alert>{t('validar.sem_arnes')}</Alert>}
          {harness && !known && (
            <Alert kind="warning">{t('validar.sem_cartao', { cartao: harness.cardId })}</Alert>
          )}
        </section>
        {harness && (
          <>
            <Cases
              entrada={harness.entrada}
              cases={cases}
              pairing={pairing}
              n={n}
              disabled={busy}
              onChange={(next) => change(() => setCases(next))}
            />
            <References
              declared={declared}
              onDeclare={(origin) => change(() => setDeclared(origin))}
              disabled={busy}
              count={references.length}
              reading={reading}
              verdict={verdict}
            />
            <section>
              <Field
                label={t('validar.criterio.rotulo')}
                hint={t(phase.step === 'form' ? 'validar.criterio.ajuda' : 'validar.criterio.travado')}
              >
                <textarea
                  className="input"
                  rows={3}
                  value={phase.step === 'form' ? criterio : phase.settings.criterio}
                  readOnly={phase.step !== 'form'}
                  placeholder={t('validar.criterio.placeholder')}
                  onChange={({ target }) => setCriterio(target.value)}
                />
              </Field>
              <p className="faint small">{t('validar.sem_selo')}</p>
            </section>
          </>
        )}
        {phase.step === 'running' && <Progress jobId={phase.jobId} />}
        {phase.step === 'form' && phase.error !== undefined && (
          <div ref={bringIntoSight}>
            <Alert kind="error" title={t('validar.erro.execucao')}>
              {phase.error}
            </Alert>
          </div>
        )}
        {phase.step === 'done' && harness && (
          <Result key={phase.jobId} entry={entry} tipo={harness.tipo} {...phase} aoGravar={aoGravar} />
        )}
      </div>
    </Modal>
  )
}

/** What is still to be chosen before anything can be measured. */
function lacking(
  { entrada }: ValidationHarness,
  { tabela, colunas }: ChosenCases,
  pairs: number,
  t: Translate,
): string | null {
  if (entrada !== 'uma-tabela') {
    if (pairs === 0) return t('validar.bloqueio.sem_par')
    return entrada === 'duas-tabelas' && pairs > 1 ? t('validar.bloqueio.um_par_so') : null
  }
  if (!tabela) return t('validar.bloqueio.sem_tabela')
  if (!colunas.predicao || !colunas.referencia) return t('validar.bloqueio.sem_coluna')
  return colunas.predicao === colunas.referencia ? t('validar.bloqueio.coluna_repetida') : null
}

/** Goes on when the run that the dialog waits for has ended. */
function useFinishedRun(phase: Phase, setPhase: (phase: Phase) => void) {
  const { t } = useI18n()
  const running = phase.step === 'running' ? phase : null
  useWatched(running?.jobId)
  const job = useJobs(({ jobs }) => running && jobs.find(({ id }) => id === running.jobId))
  const ended = job && !isInProgress(job) ? job : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each end
  useEffect(() => {
    if (!running || !ended) return
    let wanted = true
    if (ended.state !== 'succeeded')
      setPhase({ step: 'form', error: ended.error || t('validar.erro.execucao') })
    else
      lerResultado(ended).then((summary) => {
        if (wanted) setPhase({ ...running, step: 'done', summary })
      })
    return () => {
      wanted = false
    }
  }, [ended?.id])
}

function Progress({ jobId }: { jobId: string }) {
  const { t } = useI18n()
  const job = useJobs(({ jobs }) => jobs.find(({ id }) => id === jobId))
  return (
    <section ref={bringIntoSight}>
      <h3>{t('validar.secao.execucao')}</h3>
      {job ? <RunProgress job={job} /> : t('estado.carregando')}
    </section>
  )
}
