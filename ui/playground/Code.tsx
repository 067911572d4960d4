import { useEffect, useState } from 'react'
import { REditor } from '../editor'
import {
  Alert,
  Button,
  duration,
  openSettings,
  Scroll,
  Spinner,
  Splitter,
  Switch,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'
import { BoasVindas } from './BoasVindas'
import { Console } from './Console'
import { EXEMPLO_BOAS_VINDAS } from './helpers'
import { moveThroughHistory } from './history'
import { changeCode, runFromEditor } from './run'
import { askSession, interromper, startSession } from './session'
import { editorArea, isAlive, usePlayground } from './state'

const ALTURA_EDITOR_MIN = 140
const CLOCK_MS = 200
const DEFAULT_EDITOR = { fontSize: 13, tabSize: 2, wordWrap: false, minimap: false }

/** The code over its console; before anything has happened, how to begin. */
export function Code() {
  const hasR = useStore((state) => state.rInfo?.available === true)
  const starting = usePlayground((state) => state.action === 'start')
  const nothingYet = usePlayground(
    (state) =>
      !state.checking &&
      !state.bridgeFailure &&
      !isAlive(state) &&
      state.lines.length === 0 &&
      state.code.trim() === '',
  )
  return (
    <>
      <NoR />
      <Unreachable />
      {nothingYet ? (
        <Scroll className="scroll welcome-area">
          <BoasVindas
            rDisponivel={hasR}
            iniciando={starting}
            onIniciar={startSession}
            onUsarExemplo={() => changeCode(EXEMPLO_BOAS_VINDAS)}
          />
        </Scroll>
      ) : (
        <EditorOverConsole />
      )}
    </>
  )
}

function EditorOverConsole() {
  const { t } = useI18n()
  const [height, setHeight] = useState(260)
  const code = usePlayground((state) => state.code)
  const editor = useStore((state) => state.settings?.editor) ?? DEFAULT_EDITOR
  return (
    <>
      <EditorBar />
      <div
        className="editor"
        ref={editorArea}
        style={{ height }}
        // Ahead of the editor, which would move its cursor.
        onKeyDownCapture={(event) => {
          const { key, ctrlKey, metaKey, altKey, shiftKey } = event
          if ((key !== 'ArrowUp' && key !== 'ArrowDown') || ctrlKey || metaKey || altKey || shiftKey) return
          if (!moveThroughHistory(key)) return
          event.preventDefault()
          event.stopPropagation()
        }}
      >
        <REditor {...editor} value={code} onChange={changeCode} onRun={runFromEditor} />
        <div className="keys">
          <kbd>Ctrl</kbd>
          <kbd>Enter</kbd>
          <span>{t('playground.editor.atalho_executar')}</span>
          <kbd>↑</kbd>
          <span>{t('playground.editor.atalho_historico')}</span>
        </div>
      </div>
      <Splitter
        direction="row"
        onResize={(pixels) => setHeight((before) => Math.max(ALTURA_EDITOR_MIN, before + pixels))}
      />
      <Console />
    </>
  )
}

function EditorBar() {
  const { t } = useI18n()
  const alive = usePlayground(isAlive)
  const blank = usePlayground((state) => state.code.trim() === '')
  const clearAfterRun = usePlayground((state) => state.clearAfterRun)
  const runningSince = usePlayground((state) => state.runningSince)
  return (
    <div className="toolbar">
      <Button
        variant="primary"
        icon="▶"
        disabled={!alive || runningSince !== null || blank}
        title={t('playground.editor.executar.dica')}
        onClick={runFromEditor}
      >
        {t('acao.executar')}
      </Button>
      {runningSince !== null && <Running since={runningSince} />}
      <span className="spacer" />
      <Switch
        checked={clearAfterRun}
        onChange={(chosen) => usePlayground.setState({ clearAfterRun: chosen })}
        label={t('playground.editor.limpar_apos')}
      />
      <Button
        size="sm"
        variant="subtle"
        disabled={blank}
        title={t('playground.editor.limpar.dica')}
        onClick={() => changeCode('')}
      >
        {t('playground.editor.limpar')}
      </Button>
    </div>
  )
}

function Running({ since }: { since: number }) {
  const { t } = useI18n()
  const interrupting = usePlayground((state) => state.action === 'interrupt')
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), CLOCK_MS)
    return () => clearInterval(timer)
  }, [])
  return (
    <span className="running">
      <Spinner />
      <span className="small">{duration(Math.max(1, now - since))}</span>
      <Button size="sm" variant="danger" loading={interrupting} onClick={interromper}>
        {t('playground.acao.interromper')}
      </Button>
    </span>
  )
}

function NoR() {
  const { t } = useI18n()
  const rInfo = useStore((state) => state.rInfo)
  const [searching, run] = useOneAtATime()
  if (rInfo?.available) return null
  return (
    <div className="notice">
      <Alert
        kind="warning"
        title={t('playground.r.ausente.titulo')}
        action={
          <>
            <Button
              size="sm"
              loading={searching}
              onClick={() => run(() => useStore.getState().refreshR(true))}
            >
              {t('playground.r.procurar')}
            </Button>
            <Button size="sm" variant="ghost" onClick={() => openSettings('r')}>
              {t('playground.r.configurar')}
            </Button>
          </>
        }
      >
        {rInfo?.error || t('playground.r.ausente.texto')}
      </Alert>
    </div>
  )
}

function Unreachable() {
  const { t } = useI18n()
  const failure = usePlayground((state) => state.bridgeFailure)
  if (!failure) return null
  return (
    <div className="notice">
      <Alert kind="error" title={t('playground.ponte.titulo')} onRetry={askSession}>
        {failure}
      </Alert>
    </div>
  )
}
