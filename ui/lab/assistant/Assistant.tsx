/*
 * Lets the user describe an analysis in words, pick a folder as context and send the request, with
 * the outgoing data and the returned card in view. All shared state sits in the useAssistente
 * store: the sections read single fields of it, and the imported actions are called from here to
 * change it. The first query for the assistant's status starts by itself; folder scans and
 * generation wait for the user. The prompt stands outside the scrolled part and so stays visible.
 */
import { type KeyboardEvent, useEffect, useState } from 'react'
import {
  Alert,
  Button,
  Field,
  Icon,
  IconButton,
  Loading,
  number,
  Scroll,
  Spinner,
  shortPath,
  Tag,
  useI18n,
} from '../../shell'
import { mostrarNaPasta } from '../paths'
import './assistant.css'
import { Outgoing } from './Outgoing'
import { Proposal } from './Proposal'
import {
  consultarAssistente,
  escolherPastaIA,
  examinarPasta,
  gerarComIA,
  motivoIA,
  useAssistente,
} from './state'

/** Asking for a new analysis in plain words, with sight of everything that leaves the machine. */
export function Assistant() {
  const contexto = useAssistente((state) => state.contexto)
  const cartao = useAssistente((state) => state.cartao)
  // True only when there is neither an answer, nor an error, nor a query under way. An error
  // counts as an answer here, so a failed query is not repeated in a loop; it takes a click.
  const unasked = useAssistente(
    ({ status, erroStatus, verificandoStatus }) => !status && !erroStatus && !verificandoStatus,
  )
  // Runs on mount and again whenever unasked turns true, for example after useArrival has set
  // status and erroStatus back to null.
  useEffect(() => {
    if (unasked) consultarAssistente()
  }, [unasked])
  return (
    <>
      <Scroll className="scroll">
        <div className="form assistant">
          <Status />
          {cartao && <Proposal resposta={cartao} />}
          <Folder />
          {contexto && <Outgoing contexto={contexto} />}
          <Examples />
        </div>
      </Scroll>
      <div className="form assistant ask">
        <Prompt />
      </div>
    </>
  )
}

/**
 * The tag has three cases: no answer and no error yet, available, and everything else. An error
 * without a status therefore shows as unavailable, with the error's own text below.
 */
function Status() {
  const { t } = useI18n()
  const status = useAssistente((state) => state.status)
  const erro = useAssistente((state) => state.erroStatus)
  // Only spins the button. During a repeated check the tag goes on showing the last status, if
  // that is still in the store.
  const verificando = useAssistente((state) => state.verificandoStatus)
  return (
    <section>
      <div className="section-head">
        <h2>{t('laboratorio.assistente.titulo')}</h2>
        <span className="spacer" />
        {!status && !erro ? (
          <Tag>{t('laboratorio.assistente.status.verificando')}</Tag>
        ) : status?.available ? (
          <>
            <Tag variant="ok">{t('laboratorio.assistente.status.pronto')}</Tag>
            {status.provider && <Tag variant="violet">{status.provider}</Tag>}
            {status.model && <Tag title={t('laboratorio.assistente.status.modelo')}>{status.model}</Tag>}
          </>
        ) : (
          <Tag variant="warn">{t('laboratorio.assistente.status.indisponivel.titulo')}</Tag>
        )}
        <Button size="sm" variant="subtle" icon="⟳" loading={verificando} onClick={consultarAssistente}>
          {t('laboratorio.assistente.status.reverificar')}
        </Button>
      </div>
      <p className="dim">{t('laboratorio.assistente.subtitulo')}</p>
      {erro && (
        <Alert kind="error" title={t('laboratorio.assistente.status.erro')} onRetry={consultarAssistente}>
          {erro}
        </Alert>
      )}
      {status?.available === false && (
        <Alert kind="warning" title={t('laboratorio.assistente.status.indisponivel.titulo')}>
          {status.reason || t('laboratorio.assistente.status.indisponivel.texto')}
        </Alert>
      )}
    </section>
  )
}

/**
 * Choosing and scanning are separate actions: the main button opens the choice, while the other
 * one scans the folder already chosen again and so appears only when there is one.
 */
function Folder() {
  const { t } = useI18n()
  const pasta = useAssistente((state) => state.pasta)
  const isScanning = useAssistente((state) => state.escaneando)
  // Shown next to the folder, not instead of it, so the path stays in view and can be scanned
  // again.
  const erro = useAssistente((state) => state.erroPasta)
  return (
    <section>
      <div className="section-head">
        <h2>{t('laboratorio.assistente.pasta.titulo')}</h2>
        <span className="spacer" />
        {pasta && (
          <Button
            size="sm"
            variant="subtle"
            icon="⟳"
            disabled={isScanning}
            onClick={() => examinarPasta(pasta)}
          >
            {t('laboratorio.assistente.pasta.reexaminar')}
          </Button>
        )}
        <Button size="sm" icon="📂" loading={isScanning} onClick={escolherPastaIA}>
          {t(pasta ? 'laboratorio.assistente.pasta.trocar' : 'laboratorio.assistente.pasta.escolher')}
        </Button>
      </div>
      <p className="small dim">{t('laboratorio.assistente.pasta.leitura')}</p>
      {pasta ? (
        <div className="file" title={pasta}>
          <Icon>📁</Icon>
          <span className="cut">{shortPath(pasta, 64)}</span>
          <span className="spacer" />
          <IconButton
            size="sm"
            title={t('laboratorio.acao.mostrar_pasta')}
            onClick={() => mostrarNaPasta(pasta)}
          >
            📂
          </IconButton>
        </div>
      ) : (
        <p className="file faint">{t('laboratorio.assistente.pasta.vazio')}</p>
      )}
      {isScanning && <Loading text={t('laboratorio.assistente.pasta.examinando')} />}
      {erro && (
        <Alert kind="error" title={t('laboratorio.assistente.pasta.erro')}>
          {erro}
        </Alert>
      )}
    </section>
  )
}

/**
 * Translation keys, not texts. as const keeps them as literal types, and their order is the order
 * of the buttons.
 */
const EXAMPLES = [
  'laboratorio.assistente.pedido.exemplo1',
  'laboratorio.assistente.pedido.exemplo2',
  'laboratorio.assistente.pedido.exemplo3',
] as const

function Examples() {
  const { t } = useI18n()
  // gerando is null when idle; comparing with null keeps any other value, even an empty one,
  // counting as busy.
  const generating = useAssistente((state) => state.gerando !== null)
  return (
    <section>
      <h3>{t('laboratorio.assistente.pedido.exemplos')}</h3>
      <div className="samples">
        {EXAMPLES.map((key) => (
          <button
            key={key}
            type="button"
            className="button ghost"
            disabled={generating}
            onClick={() => useAssistente.setState({ pedido: t(key) })}
          >
            {t(key)}
          </button>
        ))}
      </div>
    </section>
  )
}

/** Always in sight, at the foot. */
function Prompt() {
  // The text is kept in the store rather than in the component, so the examples can replace it
  // from outside and it outlasts an unmount.
  const { t } = useI18n()
  const pedido = useAssistente((state) => state.pedido)
  const generating = useAssistente((state) => state.gerando !== null)
  const erro = useAssistente((state) => state.erro)
  // Hands over the whole state, as the reason may rest on several fields. null means that nothing
  // stands in the way and enables the button.
  const reason = useAssistente((state) => motivoIA(t, state))
  const write = (text: string) => useAssistente.setState({ pedido: text })

  function handleKey(event: KeyboardEvent) {
    // Plain Enter still breaks the line; only Ctrl+Enter or Cmd+Enter sends.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault() // or the Lab runs its card
    gerarComIA()
  }

  return (
    <section>
      <div className="section-head">
        <h2>{t('laboratorio.assistente.pedido.titulo')}</h2>
      </div>
      <Field
        label={t('laboratorio.assistente.pedido.rotulo')}
        hint={t('laboratorio.assistente.pedido.ajuda')}
      >
        <textarea
          className="input"
          rows={4}
          value={pedido}
          placeholder={t('laboratorio.assistente.pedido.placeholder')}
          disabled={generating}
          onChange={(event) => write(event.target.value)}
          onKeyDown={handleKey}
        />
      </Field>
      <div className="actions">
        <Button
          variant="primary"
          icon="✨"
          loading={generating}
          disabled={reason !== null}
          title={reason ?? t('laboratorio.assistente.pedido.gerar.dica')}
          onClick={gerarComIA}
        >
          {t('laboratorio.assistente.pedido.gerar')}
        </Button>
        <Button variant="subtle" disabled={generating || pedido === ''} onClick={() => write('')}>
          {t('laboratorio.assistente.pedido.limpar')}
        </Button>
        {!generating && reason && <span className="small faint">{reason}</span>}
      </div>
      {generating && <Waiting />}
      {erro && (
        <Alert kind="error" title={t('laboratorio.assistente.pedido.erro')}>
          {erro}
        </Alert>
      )}
    </section>
  )
}

/**
 * Mounted only while a request is running, so its timer lives exactly as long as the wait.
 */
function Waiting() {
  const { t } = useI18n()
  const askedAt = useAssistente((state) => state.askedAt)
  // Date.now is passed uncalled: React calls it once for the initial state and not on later
  // renders.
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    // Ticks twice a second, because a one-second timer that runs slightly late could make the
    // count skip a number.
    const timer = setInterval(() => setNow(Date.now()), 500)
    // Without this the interval would go on after the answer has arrived.
    return () => clearInterval(timer)
  }, [])
  // Milliseconds become whole seconds: askedAt 10000 and now 12600 give 2.6, shown as 3. Math.max
  // keeps the count at 0 if now lies before askedAt, as after a change of the system clock.
  const segundos = number(Math.max(0, Math.round((now - askedAt) / 1000)))
  return (
    <div className="loading">
      <Spinner />
      <span>
        {t('laboratorio.assistente.pedido.gerando', { segundos })}
        <br />
        <span className="small faint">{t('laboratorio.assistente.pedido.demora')}</span>
      </span>
    </div>
  )
}
