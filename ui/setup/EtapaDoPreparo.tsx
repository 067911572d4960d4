/*
 * Draws one set-up step as a list item, with the symbol, tag, text and buttons that fit how it
 * stands. It keeps no state of its own: the step, the putting off and the unanswered request come
 * in as props, and the buttons call back to the parent. A few flags worked out first decide what
 * is drawn, above all whether the step counts as put off, has failed or must be installed by hand.
 */
import type { TextKey } from '../../shared/i18n'
import type { SetupStep } from '../../shared/runtimes'
import { Alert, Button, CodeBlock, classes, Icon, ProgressBar, Tag, useI18n } from '../shell'
import { isWorking } from './overview'
import type { Busy } from './useSetup'

/**
 * 'pulado' also serves a step that was put off in this screen, whatever state the back end gives
 * it.
 */
const SIMBOLO = {
  pendente: '·',
  conferindo: '🔎',
  instalando: '⬇️',
  ok: '✓',
  erro: '⛔',
  pulado: '⤼',
} as const

export interface ManualDownload {
  address: string
  label: TextKey
}

interface StepProps {
  passo: SetupStep
  /** The person has put it off in this screen. */
  adiado: boolean
  /**
   * The request that is still unanswered. This step's own id sets its buttons to loading; another
   * value only disables them.
   */
  ocupada: Busy
  /** A run is under way. */
  bloqueado: boolean
  /** The page from which it is installed by hand. */
  download: ManualDownload | null
  onExecutar: () => void
  onAdiar: () => void
  onRetomar: () => void
  onAbrirDownload: (address: string) => void
}

/** One step: how it stands, why, and what can be done about it. */
export function EtapaDoPreparo({ passo, adiado, ocupada, bloqueado, download, ...props }: StepProps) {
  const { t } = useI18n()
  const { id, state, detalhe, erro, byHand, automatica, obrigatoria } = passo
  const titulo = t(`preparo.passo.${id}.titulo`)
  // A step skipped by the back end and one put off here look the same, and both offer to be
  // resumed.
  const adiada = adiado || state === 'pulado'
  // Putting off wins over failure: with state 'erro' and adiado true this is false, so the alert
  // and the retry button give way to the resume button.
  const falhou = state === 'erro' && !adiado
  // This can be true together with falhou. The byHand code then stands inside the alert and
  // otherwise below it, never in both places.
  const isByHand = !automatica && state !== 'ok'
  // Shared by the buttons that ask for a run. A run under way or any unanswered request disables
  // them, so a second one can't be asked for meanwhile. 'todas' and 'concluir' match no step's id,
  // so they don't set loading here.
  const request = {
    size: 'sm',
    loading: ocupada === id,
    disabled: bloqueado || ocupada !== null,
  } as const

  // Symbol and tag test adiada before state, so a failed step that was put off reads as skipped. A
  // failed step offers a retry, but can be put off only if it isn't required.
  return (
    <li className={classes('step', state === 'ok' && 'ok', falhou && 'error')}>
      <Icon>{SIMBOLO[adiada ? 'pulado' : state]}</Icon>
      <h3>
        {titulo}{' '}
        <span className="small faint">
          {t(
            `preparo.passo.${id === 'pacotes-r' ? 'recomendada' : obrigatoria ? 'obrigatoria' : 'opcional'}`,
          )}
        </span>{' '}
        {!automatica && <span className="small by-hand">{t('preparo.passo.manual')}</span>}
      </h3>
      <Tag variant={adiada ? 'warn' : state === 'ok' ? 'ok' : falhou ? 'err' : undefined}>
        {t(adiada ? 'preparo.estado.pulado' : `preparo.estado.${state}`)}
      </Tag>
      <p className="small dim">
        {detalhe || t(state === 'ok' ? `preparo.passo.${id}.ok` : `preparo.passo.${id}.descricao`)}
      </p>
      {isWorking(passo) && <ProgressBar thin value={passo.progresso} label={titulo} />}
      {falhou && (
        <Alert kind="error" title={t('preparo.erro.titulo')}>
          {erro || t('preparo.erro.sem_detalhe')}
          {byHand && <CodeBlock code={byHand} />}
        </Alert>
      )}
      {isByHand && !falhou && byHand && <CodeBlock code={byHand} />}
      {isByHand && <p className="small dim">{t('preparo.passo.manual_texto')}</p>}
      <div className="actions">
        {falhou && (
          <Button {...request} onClick={props.onExecutar}>
            {t('preparo.acao.tentar_passo')}
          </Button>
        )}
        {adiada && (
          <Button {...request} onClick={props.onRetomar}>
            {t('preparo.acao.retomar')}
          </Button>
        )}
        {state === 'pendente' && !bloqueado && !adiada && (
          <Button {...request} variant="subtle" onClick={props.onExecutar}>
            {t(automatica ? 'preparo.acao.instalar' : 'preparo.acao.conferir')}
          </Button>
        )}
        {download && (falhou || isByHand) && (
          <Button
            variant="ghost"
            size="sm"
            title={download.address}
            onClick={() => props.onAbrirDownload(download.address)}
          >
            {t(download.label)} <span aria-hidden="true">↗</span>
          </Button>
        )}
        {falhou && !obrigatoria && (
          <Button variant="ghost" size="sm" disabled={bloqueado} onClick={props.onAdiar}>
            {t('preparo.acao.pular')}
          </Button>
        )}
      </div>
    </li>
  )
}
