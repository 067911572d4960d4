/*
 * Draws the panel of the R session: its state and figures, the buttons that start, restart,
 * interrupt or end it, its objects, the files to load and a quick help. SessionPanel reads the
 * stores and passes plain values and callbacks to the lists, while Facts and Actions select their
 * own state. The buttons call functions of the session module, and the panel draws itself again
 * when the store changes.
 */
import { useState } from 'react'
import type { RSessionState } from '../../shared/session'
import {
  Alert,
  Button,
  ConfirmDialog,
  Dot,
  dateTime,
  fileSize,
  IconButton,
  Loading,
  number,
  Scroll,
  useI18n,
  useStore,
} from '../shell'
import { AjudaRapida } from './AjudaRapida'
import { ListaObjetos } from './ListaObjetos'
import { enfileirar, escolherArquivos } from './load'
import { PainelCarga } from './PainelCarga'
import { executar, inserir, putAtCursor } from './run'
import { askSession, endSession, interromper, restartSession, startSession } from './session'
import { isAlive, isBusy, usePlayground } from './state'

/**
 * The Record type covers the whole status union, so a status added there does not compile until it
 * has an entry here. Starting and working share the busy dot, and a stopped session passes no
 * state at all.
 */
const DOTS: Record<RSessionState['status'], 'busy' | 'ok' | 'err' | undefined> = {
  parada: undefined,
  iniciando: 'busy',
  pronta: 'ok',
  ocupada: 'busy',
  erro: 'err',
}

export function SessionPanel() {
  const { t } = useI18n()
  const { status, objects } = usePlayground((state) => state.session)
  // While this is true, everything below the toolbar is unmounted, so a confirmation left open in
  // Actions is gone when the check ends. The refresh button is disabled meanwhile, which keeps a
  // second check from being started here.
  const checking = usePlayground((state) => state.checking)
  const alive = usePlayground(isAlive)
  // Summarising an object runs an R call, `pg_resumo(dados)` for an object called `dados`, so the
  // list gets this flag to hold that button back while the session works.
  const busy = usePlayground(isBusy)
  // The open documents belong to the application's store, not to the playground's.
  const docs = useStore((state) => state.openDocs)
  return (
    <>
      <div className="toolbar">
        <Dot state={DOTS[status]} />
        <h2 className="cut">
          {t('playground.sessao.titulo', { estado: t(`playground.sessao.${status}.rotulo`) })}
        </h2>
        <span className="spacer" />
        <IconButton
          size="sm"
          title={t('playground.sessao.atualizar')}
          disabled={checking}
          onClick={askSession}
        >
          ⟳
        </IconButton>
      </div>
      {checking ? (
        <div className="block">
          <Loading text={t('playground.sessao.consultando')} />
        </div>
      ) : (
        <Scroll className="scroll">
          <Facts />
          <ListaObjetos
            objetos={objects}
            sessaoViva={alive}
            ocupada={busy}
            onInserir={inserir}
            onResumir={(name) => executar(`pg_resumo(${name})`)}
          />
          <PainelCarga
            docs={docs}
            sessaoViva={alive}
            onEscolher={escolherArquivos}
            onCarregarDoc={(path) => enfileirar([path])}
          />
          <AjudaRapida onInserir={putAtCursor} />
        </Scroll>
      )}
    </>
  )
}

/** How the session is, and what can be done with it. */
function Facts() {
  const { t } = useI18n()
  // The session's error is shown only in the states `erro` and `parada`; in the others a message
  // still held in the store stays hidden.
  const session = usePlayground((state) => state.session)
  const detected = useStore((state) => state.rInfo?.version)
  // What the session itself reports wins over the R detected on the machine. The pattern then
  // needs digits with at least one dot, so it takes 4.2.2 out of the full name and passes over
  // 83330. Text without such a number is shown whole, and a missing version becomes a dash.
  const version = session.rVersion ?? detected
  return (
    <div className="block">
      <p className="small dim">{t(`playground.sessao.${session.status}.descricao`)}</p>
      {session.error && (session.status === 'erro' || session.status === 'parada') && (
        <Alert kind="error" title={t('playground.sessao.parou')}>
          {session.error}
        </Alert>
      )}
      <dl className="facts">
        <dt>R</dt>
        {/* A detected R gives its whole name: "R version 4.2.2 Patched (2022-11-10 r83330)". */}
        <dd title={version ?? undefined}>{version?.match(/\d+(\.\d+)+/)?.[0] ?? version ?? '—'}</dd>
        <dt>{t('playground.info.memoria')}</dt>
        <dd>{fileSize(session.memoryBytes)}</dd>
        <dt>{t('playground.info.ativa_desde')}</dt>
        <dd>{dateTime(session.startedAt)}</dd>
        <dt>{t('playground.info.objetos')}</dt>
        <dd>{number(session.objects.length)}</dd>
      </dl>
      <Actions />
    </div>
  )
}

function Actions() {
  const { t } = useI18n()
  // Names the request under way and so decides which button shows its spinner.
  const action = usePlayground((state) => state.action)
  const alive = usePlayground(isAlive)
  const busy = usePlayground(isBusy)
  // A recorded bridge failure disables the start button just as a missing R does.
  const unreachable = usePlayground((state) => state.bridgeFailure !== null)
  // Compared with true, so that `rInfo` still being absent counts as having no R.
  const hasR = useStore((state) => state.rInfo?.available === true)
  // Holds the question being asked, or null when no dialog is open. Its two values also complete
  // the translation keys of the title, message and confirm button, so renaming one means renaming
  // those texts too.
  const [asked, setAsked] = useState<'encerrar' | 'reiniciar' | null>(null)

  // During a restart the session may not be alive for a while. The exception keeps the full row of
  // buttons then, with the spinner on restart, instead of swapping in the start button.
  if (!alive && action !== 'restart')
    return (
      <div>
        <Button
          size="sm"
          icon="▶"
          disabled={!hasR || unreachable}
          loading={action === 'start'}
          title={t(hasR ? 'playground.acao.iniciar.dica' : 'playground.acao.iniciar.sem_r')}
          onClick={startSession}
        >
          {t('playground.acao.iniciar')}
        </Button>
      </div>
    )
  return (
    <div className="acts">
      <Button
        size="sm"
        variant="subtle"
        loading={action === 'restart'}
        title={t('playground.acao.reiniciar.dica')}
        onClick={() => setAsked('reiniciar')}
      >
        {t('playground.acao.reiniciar')}
      </Button>
      <Button
        size="sm"
        variant="subtle"
        disabled={!busy}
        loading={action === 'interrupt'}
        title={t('playground.acao.interromper.dica')}
        onClick={interromper}
      >
        {t('playground.acao.interromper')}
      </Button>
      <Button
        size="sm"
        variant="subtle"
        loading={action === 'stop'}
        title={t('playground.acao.encerrar.dica')}
        onClick={() => setAsked('encerrar')}
      >
        {t('playground.acao.encerrar')}
      </Button>
      {asked && (
        <ConfirmDialog
          open
          danger
          title={t(`playground.confirmar.${asked}.titulo`)}
          message={t(`playground.confirmar.${asked}.mensagem`)}
          confirmLabel={t(`playground.acao.${asked}`)}
          onConfirm={() => {
            // Closes the dialog before the action begins. `asked` still holds the value of this
            // render, so the test that follows sees the choice and not null.
            setAsked(null)
            if (asked === 'encerrar') endSession()
            else restartSession()
          }}
          onCancel={() => setAsked(null)}
        />
      )}
    </div>
  )
}
