import { useEffect, useState } from 'react'
import type { ConversionResult } from '../../../shared/convert'
import { t as now, useI18n, useReading, useStore } from '../../shell'
import { AnalyseInR, NotOpened, Opening, ShowInFolder } from '../kit'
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
import { createSignalView, SignalProvider, useSignal, useSignalState } from './view'
import './signals.css'

/** A recording of electric, magnetic or optical signals, page by page. */
export function SignalViewer({ path, attachment, displayed, inUse }: ViewerProps) {
  const { t } = useI18n()
  const [step, setStep] = useState<OpeningStep>('abrindo')
  const [opening, again] = useReading(path, async (path, ended) => {
    const opened = await openRecording(path, (step) => {
      ended.throwIfAborted()
      setStep(step)
    })
    ended.throwIfAborted()
    if (opened.conversao) tellNotes(opened.conversao)
    return createSignalView(path, opened)
  })

  if (opening.state === 'read')
    return (
      <SignalProvider value={opening.data}>
        <Recording attachment={attachment} inUse={inUse} />
      </SignalProvider>
    )
  if (opening.state === 'failed')
    return (
      <NotOpened
        title={t('sinal.erro.abrir_titulo')}
        reason={opening.reason}
        path={path}
        onRetry={again}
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
  if (step === 'abrindo') return <Opening text={t('sinal.carregando')} />
  return <Converting path={path} done={step === 'lendo'} displayed={displayed} />
}

function tellNotes({ reader, notes: [message] }: ConversionResult) {
  const title = now('sinal.conversao.toast_titulo', { leitor: reader })
  if (message) useStore.getState().toast({ kind: 'info', title, message })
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
