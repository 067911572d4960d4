import { useEffect, useState } from 'react'
import { errorMessage, Loading, t as now, useI18n, useStore } from '../../shell'
import { AnalyseInR, NotOpened, ShowInFolder } from '../kit'
import type { ViewerProps } from '../panel'
import { Alerts } from './Alerts'
import { Controls } from './Controls'
import { Converting } from './Converting'
import type { CsvOptions } from './csv'
import { CsvDialog, RDialog } from './dialogs'
import { Header } from './Header'
import { Hints } from './Hints'
import { followKeys } from './keys'
import { type OpeningStep, openRecording } from './opening'
import { Plot } from './Plot'
import { carregarMarcacoes, followWindows } from './readings'
import { SidePanel } from './SidePanel'
import { PainelEspectro } from './SpectrumPanel'
import { createSignalView, SignalProvider, type SignalView, useSignal, useSignalState } from './view'
import './signals.css'

type Opening =
  { state: OpeningStep } | { state: 'falhou'; reason: string } | { state: 'aberta'; view: SignalView }

/** A recording of electric, magnetic or optical signals, page by page. */
export function SignalViewer({ path, attachment, displayed, inUse }: ViewerProps) {
  const { t } = useI18n()
  const [opening, setOpening] = useState<Opening>({ state: 'abrindo' })
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt opens the recording again
  useEffect(() => {
    let wanted = true
    const show = (next: Opening) => wanted && setOpening(next)
    show({ state: 'abrindo' })
    openRecording(path, (state) => show({ state })).then(
      (opened) => {
        show({ state: 'aberta', view: createSignalView(path, opened) })
        const [message] = opened.conversao?.notes ?? []
        if (!wanted || !message) return
        const title = now('sinal.conversao.toast_titulo', { leitor: opened.conversao!.reader })
        useStore.getState().toast({ kind: 'info', title, message })
      },
      (error) => show({ state: 'falhou', reason: errorMessage(error) }),
    )
    return () => {
      wanted = false
    }
  }, [path, attempt])

  switch (opening.state) {
    case 'abrindo':
      return <Loading text={t('sinal.carregando')} />
    case 'falhou':
      return (
        <NotOpened
          title={t('sinal.erro.abrir_titulo')}
          reason={opening.reason}
          path={path}
          onRetry={() => setAttempt((count) => count + 1)}
          actions={
            <>
              <AnalyseInR path={path} />
              <ShowInFolder path={path} />
            </>
          }
        >
          <p>
            <b>{t('sinal.ajuda.titulo')}</b>
            <br />
            {t('sinal.ajuda.texto')}
          </p>
        </NotOpened>
      )
    case 'aberta':
      return (
        <SignalProvider value={opening.view}>
          <Recording attachment={attachment} inUse={inUse} />
        </SignalProvider>
      )
    default:
      return <Converting path={path} done={opening.state === 'lendo'} displayed={displayed} />
  }
}

function Recording({ attachment, inUse }: Pick<ViewerProps, 'attachment' | 'inUse'>) {
  const view = useSignal()
  const [dialog, setDialog] = useState<'csv' | 'r' | null>(null)
  const [csvOptions, setCsvOptions] = useState<CsvOptions>({ decimalVirgula: false, incluirTempo: true })
  const hasSpectrum = useSignalState((state) => state.mostrarEspectro)
  useEffect(() => followWindows(view), [view])
  useEffect(() => (inUse ? followKeys(view) : undefined), [view, inUse])
  useEffect(() => {
    // Another request brings the markers back that somebody took off, though it names the same table.
    if (attachment?.annotations) carregarMarcacoes(view, attachment.annotations)
  }, [view, attachment])

  const close = () => setDialog(null)
  return (
    <div className="signals">
      <Header onExport={() => setDialog('csv')} onAnalyse={() => setDialog('r')} />
      <Controls />
      <Alerts />
      <div className="recording">
        <div className="traces">
          <Plot inUse={inUse} />
          {hasSpectrum && <PainelEspectro />}
        </div>
        <SidePanel />
      </div>
      <Hints />
      {dialog === 'csv' && <CsvDialog options={csvOptions} onOptions={setCsvOptions} onClose={close} />}
      {dialog === 'r' && <RDialog onClose={close} />}
    </div>
  )
}
