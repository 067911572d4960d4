import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react'
import { Button, Empty, useI18n } from '../../shell'
import { useCanvas } from '../kit'
import type { ViewerProps } from '../panel'
import { ajustarGanho, fitAll, gotoTime, setSelection } from './moves'
import { contentHeight, laneAt, paintTraces } from './paint'
import type { DisplayTrace } from './traces'
import { useMedida } from './useMedida'
import {
  DEFAULT_SELECTED_CHANNELS,
  maxStart,
  type SignalView,
  shownWindow,
  traceGain,
  useSignal,
  useSignalState,
} from './view'

/** The traces, and the keys that change how they are seen. */
export function Plot({ inUse }: Pick<ViewerProps, 'inUse'>) {
  const view = useSignal()
  const { t, idioma } = useI18n()
  const [scrolled, setScrolled] = useState(0)
  const area = useRef<HTMLDivElement>(null)
  const size = useMedida(area)
  const lane = useSignalState((state) => state.lane)
  const { tracos } = useSignalState(() => view.tracos())
  const focused = useSignalState(() => view.tracoFoco())
  const gains = useSignalState((state) => state.ganhoPorTipo)
  const annotations = useSignalState(() => view.annotations())
  const viewStart = useSignalState((state) => shownWindow(state).viewStart)
  const viewDuration = useSignalState((state) => shownWindow(state).viewDuration)
  const canvas = useCanvas(
    (context, width, height) => {
      const gainOf = (trace: DisplayTrace) => traceGain({ ganhoPorTipo: gains }, trace)
      const shown = { tracos, focused, lane, gainOf, annotations, viewStart, viewDuration, scrolled }
      paintTraces(context, width, height, shown)
    },
    [tracos, focused, lane, gains, annotations, viewStart, viewDuration, scrolled, idioma],
  )

  useEffect(() => {
    // Hidden, it has none, and would ask for other samples.
    if (size.height > 0) view.setState({ size })
  }, [view, size])
  const [fitted, setFitted] = useState(false)
  const canFit = size.height > 0 && tracos.length > 0
  useEffect(() => {
    if (fitted || !canFit) return
    fitAll(view)
    setFitted(true)
  }, [view, fitted, canFit])

  // So that the keys work at once, unless somebody is at work elsewhere.
  useEffect(() => {
    const active = document.activeElement
    // A button that opened the recording has done its work, and what was hidden just now still counts as active.
    const isFree = !active?.checkVisibility() || active.matches('body, a, button:not([role=tab])')
    if (inUse && isFree) area.current?.focus({ preventScroll: true })
  }, [inUse])

  const focus = (event: MouseEvent<HTMLElement>) => {
    const { top } = event.currentTarget.getBoundingClientRect()
    const trace = tracos[laneAt(event.clientY - top + event.currentTarget.scrollTop, lane)]
    if (trace) view.setState({ focoChave: trace.chave })
  }
  return (
    <div className="plot">
      {/* As wide as the area beside it: less its scroll bar. */}
      <canvas ref={canvas} style={{ width: size.width || undefined }} />
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div
        ref={area}
        className="lanes"
        role="group"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes keys
        tabIndex={0}
        aria-label={t('sinal.plot.aria')}
        onScroll={({ currentTarget }) => setScrolled(currentTarget.scrollTop)}
        onKeyDown={(event) => onPlotKeyDown(view, event)}
        onClick={focus}
      >
        <div style={{ height: contentHeight(tracos.length, lane) }} />
        <NoTraces />
      </div>
    </div>
  )
}

function onPlotKeyDown(view: SignalView, event: KeyboardEvent) {
  if (event.ctrlKey || event.metaKey || event.altKey) return
  const actions: Record<string, () => void> = {
    Home: () => gotoTime(view, 0),
    End: () => gotoTime(view, maxStart(view, view.getState())),
    '+': () => ajustarGanho(view, 0.5),
    '=': () => ajustarGanho(view, 0.5),
    '-': () => ajustarGanho(view, 2),
    _: () => ajustarGanho(view, 2),
  }
  const action = Object.hasOwn(actions, event.key) && actions[event.key]
  if (!action) return
  event.preventDefault()
  action()
}

/** In the place of traces, when there are none to wait for. */
function NoTraces() {
  const view = useSignal()
  const { t } = useI18n()
  const hasChannels = useSignalState(() => view.drawn().length > 0)
  const missing = useSignalState(({ traces }) => !traces.loading && view.tracos().tracos.length === 0)
  const n = Math.min(view.recording.channels.length, DEFAULT_SELECTED_CHANNELS)
  if (!hasChannels)
    return (
      <Empty
        icon="🎚"
        title={t('sinal.sem_canais.titulo')}
        action={
          n > 0 && (
            <Button
              variant="primary"
              onClick={() =>
                setSelection(
                  view,
                  Array.from({ length: n }, (_, i) => i),
                )
              }
            >
              {t('sinal.sem_canais.acao', { n })}
            </Button>
          )
        }
      >
        {t('sinal.sem_canais.mensagem')}
      </Empty>
    )
  return missing ? (
    <Empty icon="〰️" title={t('sinal.sem_tracos.titulo')}>
      {t('sinal.sem_tracos.mensagem')}
    </Empty>
  ) : null
}
