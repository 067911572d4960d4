/*
 * Lets the user describe a task in plain words, add a folder as context and take over the R code
 * that comes back. The sections read the useAssistente store and call its actions; only the reply
 * is passed down, to Proposal and on to Details. Folder shows `pasta` and `contexto`, Privacy
 * tells what would be sent, and Prompt calls `gerar`, whose outcome the panel reads as `erro` or
 * `resposta`. The code in the editor belongs to the playground store and is read here only to
 * learn whether it is blank.
 */
import { type KeyboardEvent, useEffect } from 'react'
import type { AssistantReply } from '../../../shared/assistant'
import { nivelDoEnvio } from '../../assistant'
import {
  Alert,
  Button,
  Field,
  Loading,
  openSettings,
  Scroll,
  shortPath,
  Tag,
  useI18n,
  useStore,
} from '../../shell'
import { usePlayground } from '../state'
import './assistant.css'
import {
  bloqueado,
  consultarSePreciso,
  descartarPasta,
  descartarResposta,
  escolherPasta,
  gerar,
  inserirResposta,
  prepararCartao,
  substituirComResposta,
  useAssistente,
  verificarStatus,
} from './state'

/** Asking for R code in plain words, with sight of what leaves the machine. The request stays at the foot. */
export function PainelAssistente() {
  const { t } = useI18n()
  const erro = useAssistente((state) => state.erro)
  const resposta = useAssistente((state) => state.resposta)
  // False as well while there is no status yet. The introduction and the status make room only
  // when there is a reply and the assistant is available; if it stops being available, they return
  // above the reply.
  const available = useAssistente(({ status }) => status?.available === true)
  // The empty list runs this once per mount, and Outcome mounts the panel anew each time its tab
  // is opened, so the function must bear repeated calls. React takes what an effect returns as its
  // clean-up, so `consultarSePreciso` must not return a promise.
  useEffect(consultarSePreciso, [])
  return (
    <>
      <Scroll className="scroll">
        <div className="assistant">
          {!(resposta && available) && (
            <section>
              <p className="dim">{t('playground.assistente.subtitulo')}</p>
              <Status />
            </section>
          )}
          {erro && (
            <section>
              <Alert kind="error" title={t('playground.assistente.erro.titulo')}>
                {erro}
              </Alert>
            </section>
          )}
          {resposta && <Proposal resposta={resposta} />}
          <Folder />
          <Privacy />
          <Card />
        </div>
      </Scroll>
      <Prompt />
    </>
  )
}

/**
 * The order of the tests decides what is seen: a check under way hides an earlier error, an error
 * hides an earlier status, and the provider is named only when none of the warnings applies. Both
 * alerts offer `verificarStatus` as the retry.
 */
function Status() {
  const { t } = useI18n()
  const { status, verificandoStatus, erroStatus } = useAssistente()
  if (verificandoStatus) return <Loading text={t('playground.assistente.status.verificando')} />
  if (erroStatus) {
    return (
      <Alert kind="error" title={t('playground.assistente.status.falhou')} onRetry={verificarStatus}>
        {erroStatus}
      </Alert>
    )
  }
  // Only an explicit false brings the warning. A status that is still null goes on to the next
  // test and shows nothing.
  if (status?.available === false) {
    return (
      <Alert kind="warning" title={t('playground.assistente.status.indisponivel')} onRetry={verificarStatus}>
        {status.reason ?? t('playground.assistente.status.sem_motivo')}
      </Alert>
    )
  }
  // Without a provider there is nothing to name. A provider without a model is still shown, with a
  // dash in the model's place.
  if (!status?.provider) return null
  const values = { provedor: status.provider, modelo: status.model ?? '—' }
  return <p className="small faint">{t('playground.assistente.status.provedor', values)}</p>
}

/**
 * The path, the reading, the error and the context are shown independently of one another. A
 * chosen folder can thus appear with the loading text below it while `contexto` is still null, and
 * the file count follows once there is a context.
 */
function Folder() {
  const { t, tn } = useI18n()
  const { pasta, contexto, escaneando, erroPasta } = useAssistente()
  // Undefined when there is no context or when the context has no `bids`; the line then ends after
  // the file count. With modalities `anat` and `func`, the detail is the two counted texts
  // followed by "anat, func". An empty list of modalities joins to an empty string, which the
  // filter removes together with its separator.
  const bids = contexto?.bids
  return (
    <section>
      <div className="section-head">
        <h3>{t('playground.assistente.pasta.secao')}</h3>
        <span className="spacer" />
        {pasta && (
          <>
            <Button size="sm" variant="subtle" onClick={escolherPasta}>
              {t('playground.assistente.pasta.trocar')}
            </Button>
            <Button size="sm" variant="subtle" onClick={descartarPasta}>
              {t('playground.assistente.pasta.remover')}
            </Button>
          </>
        )}
      </div>
      {pasta ? (
        <div>
          <div className="cut" title={pasta}>
            {shortPath(pasta, 64)}
          </div>
          {contexto && (
            <div className="small dim">
              {tn('playground.assistente.pasta.arquivos', contexto.fileCount)}
              {bids &&
                ` · ${t('playground.assistente.pasta.bids', {
                  detalhe: [
                    tn('playground.assistente.pasta.bids_sujeitos', bids.subjects),
                    tn('playground.assistente.pasta.bids_sessoes', bids.sessions),
                    bids.modalities.join(', '),
                  ]
                    .filter(Boolean)
                    .join(' · '),
                })}`}
            </div>
          )}
        </div>
      ) : (
        <>
          <p className="small dim">{t('playground.assistente.pasta.texto')}</p>
          <Button size="sm" icon="📂" onClick={escolherPasta}>
            {t('playground.assistente.pasta.escolher')}
          </Button>
        </>
      )}
      {escaneando && <Loading text={t('playground.assistente.pasta.lendo')} />}
      {erroPasta && (
        <Alert kind="error" title={t('playground.assistente.pasta.erro')}>
          {erroPasta}
        </Alert>
      )}
      {contexto?.amostrado && <Alert>{t('playground.assistente.pasta.amostrado')}</Alert>}
    </section>
  )
}

/**
 * The button for the details only raises `verEnvio`; the dialog itself is drawn by
 * AssistantDialogs, which also requires a context. That is why the button appears only when there
 * is one.
 */
function Privacy() {
  const { t } = useI18n()
  const contexto = useAssistente((state) => state.contexto)
  // Undefined until the settings are there, so `nivelDoEnvio` has to cope with a missing
  // preference.
  const preferred = useStore(({ settings }) => settings?.assistantContextLevel)
  // Worked out from the context and the preference together. The result completes the translation
  // keys of the heading and of the first bullet, so a new level needs a text under both `nivel`
  // and `vai`.
  const nivel = nivelDoEnvio(contexto, preferred)
  return (
    <section>
      <div className="section-head">
        <h3>{t(`playground.assistente.privacidade.nivel.${nivel}`)}</h3>
        <span className="spacer" />
        <Button size="sm" variant="subtle" onClick={() => openSettings('aparencia')}>
          {t('playground.assistente.privacidade.trocar')}
        </Button>
        {contexto && (
          <Button size="sm" onClick={() => useAssistente.setState({ verEnvio: true })}>
            {t('playground.assistente.privacidade.ver')}
          </Button>
        )}
      </div>
      <ul className="small dim bullets">
        <li>{t(`playground.assistente.privacidade.vai.${nivel}`)}</li>
        <li>{t('playground.assistente.privacidade.nunca')}</li>
        <li>{t('playground.assistente.privacidade.engenharia')}</li>
        <li>{t('playground.assistente.privacidade.limites')}</li>
      </ul>
    </section>
  )
}

/**
 * The three actions are not given `resposta`; their buttons just call functions of the state
 * module. The reply shown here must therefore be the one in the store, which is where the panel
 * takes it from.
 */
function Proposal({ resposta }: { resposta: AssistantReply }) {
  const { t } = useI18n()
  // Spaces and line breaks alone count as empty, and then there is nothing to replace. Since the
  // selector gives a boolean, typing in the editor redraws this section only when the answer
  // changes.
  const isEditorEmpty = usePlayground((state) => state.code.trim() === '')
  // Provider and model fall back with `||`, so a blank one gets the dash just like a missing one.
  // Title, summary and explanation are optional, and their elements are left out when they have no
  // text.
  const { titulo, resumo, code, explicacao, provider, model } = resposta
  return (
    <section>
      <div className="section-head">
        <h3>{t('playground.assistente.resposta.secao')}</h3>
        <span className="spacer" />
        <span className="small faint">
          {t('playground.assistente.resposta.origem', { provedor: provider || '—', modelo: model || '—' })}
        </span>
      </div>
      {(titulo || resumo) && (
        <p>
          {titulo && <b>{titulo}</b>} {resumo && <span className="dim">{resumo}</span>}
        </p>
      )}
      <Code text={code} />
      <div className="acts">
        <Button
          size="sm"
          icon="↵"
          title={t('playground.assistente.acao.inserir.dica')}
          onClick={inserirResposta}
        >
          {t('playground.assistente.acao.inserir')}
        </Button>
        <Button
          size="sm"
          variant="ghost"
          disabled={isEditorEmpty}
          title={t('playground.assistente.acao.substituir.dica')}
          onClick={substituirComResposta}
        >
          {t('playground.assistente.acao.substituir')}
        </Button>
        <Button size="sm" variant="subtle" onClick={descartarResposta}>
          {t('playground.assistente.acao.descartar')}
        </Button>
      </div>
      <Alert kind="warning">{t('playground.assistente.resposta.revisar')}</Alert>
      {explicacao && (
        <div>
          <h4 className="small dim">{t('playground.assistente.resposta.explicacao')}</h4>
          <p className="small dim told">{explicacao}</p>
        </div>
      )}
      <Details resposta={resposta} />
    </section>
  )
}

/** Code or rows to be read, which no press changes. */
export function Code({ text }: { text: string }) {
  // The text is passed as a plain child, so markup inside it appears as characters, and the `pre`
  // keeps its line breaks and indentation.
  return (
    <div className="code">
      <div className="box">
        <Scroll as="pre">{text}</Scroll>
      </div>
    </div>
  )
}

/** The packages and warnings that come with a proposal. */
export function Details({ resposta: { pacotes, avisos } }: { resposta: AssistantReply }) {
  // Each package and each warning is its own React key, so neither list may hold duplicates. An
  // empty list leaves out its heading too, and with both empty nothing is drawn.
  const { t } = useI18n()
  return (
    <>
      {pacotes.length > 0 && (
        <div className="tags">
          <span className="small dim">{t('playground.assistente.resposta.pacotes')}</span>
          {pacotes.map((pacote) => (
            <Tag key={pacote}>{pacote}</Tag>
          ))}
        </div>
      )}
      {avisos.length > 0 && (
        <Alert kind="warning" title={t('playground.assistente.resposta.avisos')}>
          <ul className="bullets">
            {avisos.map((aviso) => (
              <li key={aviso}>{aviso}</li>
            ))}
          </ul>
        </Alert>
      )}
    </>
  )
}

function Card() {
  const { t } = useI18n()
  // Null when idle, otherwise the kind of request under way: 'novo', 'melhorar' or 'card'. Any of
  // them disables this button, but only 'card' makes it spin.
  const gerando = useAssistente((state) => state.gerando)
  const blocked = useAssistente(bloqueado)
  // A card needs code in the editor, whether or not a proposal is on show. The tooltip gives this
  // reason when the editor is blank.
  const isEditorEmpty = usePlayground((state) => state.code.trim() === '')
  return (
    <section>
      <div className="section-head">
        <h3>{t('playground.assistente.card.secao')}</h3>
      </div>
      <p className="small dim">{t('playground.assistente.card.texto')}</p>
      <Button
        size="sm"
        icon="🗂"
        loading={gerando === 'card'}
        disabled={gerando !== null || blocked || isEditorEmpty}
        title={t(
          isEditorEmpty
            ? 'playground.assistente.card.editor_vazio'
            : 'playground.assistente.card.salvar_card.dica',
        )}
        onClick={prepararCartao}
      >
        {t('playground.assistente.card.salvar_card')}
      </Button>
    </section>
  )
}

function Prompt() {
  const { t } = useI18n()
  // The request text is kept in the store and not in the component, so a half-written one survives
  // a change of tab, which unmounts the panel.
  const { pedido, gerando } = useAssistente()
  const blocked = useAssistente(bloqueado)
  // Improving starts from code that exists, so a blank editor disables that button and changes its
  // tooltip. Generating does not depend on it.
  const isEditorEmpty = usePlayground((state) => state.code.trim() === '')
  // True for a card request as well. It disables the text area along with both buttons, so the
  // request cannot be altered while one is running.
  const busy = gerando !== null

  function handleKey(event: KeyboardEvent) {
    // Enter alone passes through and makes a new line in the text area. Ctrl+Enter, or Cmd+Enter
    // on a Mac, sends the request.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    // Keeps the browser from also applying its own handling of the key to the text.
    event.preventDefault()
    gerar('novo')
  }

  return (
    <div className="ask">
      <Field label={t('playground.assistente.pedido.rotulo')} hint={t('playground.assistente.pedido.dica')}>
        <textarea
          className="input"
          rows={4}
          value={pedido}
          placeholder={t('playground.assistente.pedido.exemplo')}
          disabled={busy}
          onChange={(event) => useAssistente.setState({ pedido: event.target.value })}
          onKeyDown={handleKey}
        />
      </Field>
      <div className="acts">
        <Button
          icon="✨"
          loading={gerando === 'novo'}
          disabled={busy || blocked}
          title={t(
            blocked ? 'playground.assistente.acao.indisponivel' : 'playground.assistente.acao.gerar.dica',
          )}
          onClick={() => gerar('novo')}
        >
          {t('playground.assistente.acao.gerar')}
        </Button>
        <Button
          variant="ghost"
          loading={gerando === 'melhorar'}
          disabled={busy || blocked || isEditorEmpty}
          title={t(
            isEditorEmpty
              ? 'playground.assistente.acao.melhorar.sem_codigo'
              : 'playground.assistente.acao.melhorar.dica',
          )}
          onClick={() => gerar('melhorar')}
        >
          {t('playground.assistente.acao.melhorar')}
        </Button>
      </div>
    </div>
  )
}
