import type { SignalAnnotation } from '../../../shared/signals'
import { t, useStore } from '../../shell'
import type { Quantity } from './kinds'
import { AXIS_H, PAD_TOP } from './paint'
import { clamp, niceValue } from './scale'
import { reach } from './traces'
import { ALL, currentScale, ganhoDe, maxStart, type SignalView } from './view'

// What the hand does to a view: through time, from marker to marker, and to the traces' size.

export type Direction = 1 | -1

export function gotoTime(view: SignalView, seconds: number) {
  view.setState((state) => ({ start: clamp(seconds, 0, maxStart(view, state)) }))
}

export function stepWindow(view: SignalView, direction: Direction) {
  const { start, windowSeconds } = view.getState()
  gotoTime(view, start + direction * windowSeconds)
}

/**
 * Brings a marker into the middle. One that lasts about as long as the window, such as a scored epoch, begins at its
 * left edge, so that it is on one page, and so are those that follow.
 */
export function goToMarker(view: SignalView, marker: SignalAnnotation) {
  const { windowSeconds } = view.getState()
  gotoTime(view, marker.onset - (fillsWindow(marker, windowSeconds) ? 0 : windowSeconds / 2))
}

function fillsWindow({ duration }: SignalAnnotation, windowSeconds: number): boolean {
  return duration > windowSeconds / 2 && duration < 2 * windowSeconds
}

export function setWindowSeconds(view: SignalView, windowSeconds: number) {
  view.setState({ windowSeconds })
  gotoTime(view, view.getState().start)
}

/** Markers closer than this to where one is are the same one. */
const SAME_INSTANT_SECONDS = 0.02

/** The next marker of the chosen type on either side of the window's centre, or of the one that fills the window. */
export function neighbouringEvent(view: SignalView, direction: Direction): SignalAnnotation | undefined {
  const { start, windowSeconds, visited } = view.getState()
  const events = view.eventosFiltrados()
  const page = events.find(
    (event) => Math.abs(event.onset - start) < SAME_INSTANT_SECONDS && fillsWindow(event, windowSeconds),
  )
  // Near the ends a marker can't stand in the centre: there it is the last one gone to that counts.
  const here = visited?.start === start ? visited.onset : (page?.onset ?? start + windowSeconds / 2)
  return direction > 0
    ? events.find(({ onset }) => onset > here + SAME_INSTANT_SECONDS)
    : events.findLast(({ onset }) => onset < here - SAME_INSTANT_SECONDS)
}

export function irParaEvento(view: SignalView, direction: Direction) {
  const event = neighbouringEvent(view, direction)
  if (event) {
    goToMarker(view, event)
    return view.setState(({ start }) => ({ visited: { start, onset: event.onset } }))
  }
  const { eventoTipo } = view.getState()
  tell(
    t(direction > 0 ? 'sinal.eventos.nenhum_depois' : 'sinal.eventos.nenhum_antes'),
    eventoTipo === ALL ? t('sinal.eventos.fim_lista') : t('sinal.eventos.fim_tipo', { tipo: eventoTipo }),
  )
}

const MIN_GAIN = 1e-16
const MAX_GAIN = 1e9
const LEAST_PERCENT = 2

/** 0.5 makes the traces whose scale is in hand twice as high. */
export function ajustarGanho(view: SignalView, factor: number) {
  const medida = currentScale(view)
  if (medida) setGains(view, new Map([[medida, ganhoDe(view.getState(), medida) * factor]]))
}

/** Fits each scale to the middle one of its traces. */
export function autoGain(view: SignalView) {
  const gains = fittingGains(view)
  if (gains.size > 0) return setGains(view, gains)
  tell(
    t('sinal.autoescala.indisponivel_titulo'),
    t(view.tracos().tracos.length === 0 ? 'sinal.autoescala.aguarde' : 'sinal.autoescala.constante'),
  )
}

/** Breathing without a unit would be a flat line, like none, on a scale that is anybody's guess. */
export function fitWithoutUnit(view: SignalView) {
  const gain = fittingGains(view).get('MISC')
  if (gain && view.getState().ganhoPorTipo.MISC === undefined) setGains(view, new Map([['MISC', gain]]))
}

function fittingGains(view: SignalView): Map<Quantity, number> {
  const halves = new Map<Quantity, number[]>()
  for (const trace of view.tracos().tracos) {
    const { medida, escala } = trace
    const half = escala * reach(trace)
    if (half > 0 && Number.isFinite(half)) halves.set(medida, [...(halves.get(medida) ?? []), half])
  }
  return new Map(
    Array.from(halves, ([medida, values]) => {
      const middle = values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!
      const gain = niceValue(middle * 1.15)
      // Else the rounding of a steady oximeter would look like a fall.
      return [medida, medida.endsWith(' %') ? Math.max(LEAST_PERCENT, gain) : gain]
    }),
  )
}

function setGains(view: SignalView, gains: Map<Quantity, number>) {
  const chosen = Array.from(gains, ([medida, gain]) => [medida, clamp(gain, MIN_GAIN, MAX_GAIN)])
  view.setState(({ ganhoPorTipo }) => ({
    ganhoPorTipo: { ...ganhoPorTipo, ...Object.fromEntries(chosen) },
  }))
}

const MIN_LANE = 14
const MAX_LANE = 180

export function setLane(view: SignalView, pixels: number) {
  view.setState({ lane: clamp(pixels, MIN_LANE, MAX_LANE) })
}

/** Gives the traces the height that the plot has for them. */
export function fitAll(view: SignalView) {
  const { height } = view.getState().size
  const count = view.tracos().tracos.length
  if (height > 0 && count > 0) setLane(view, Math.floor((height - PAD_TOP - AXIS_H) / count))
}

export function toggleChannel(view: SignalView, index: number) {
  const { selected } = view.getState()
  const others = selected.filter((one) => one !== index)
  setSelection(view, others.length < selected.length ? others : [...selected, index])
}

export function setSelection(view: SignalView, indices: readonly number[]) {
  view.setState({ selected: indices.toSorted((a, b) => a - b) })
}

function tell(title: string, message: string) {
  useStore.getState().toast({ kind: 'info', title, message })
}
