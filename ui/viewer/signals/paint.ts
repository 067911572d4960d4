import type { SignalAnnotation } from '../../../shared/signals'
import { sci, t } from '../../shell'
import { pixelRatio } from '../kit'
import { curtoTipo, type Quantity } from './kinds'
import { clock, tickStep, ticks, truncateToWidth } from './scale'
import { type DisplayTrace, reach } from './traces'

/** Where the traces begin; their labels stand before. */
const LABEL_W = 116
export const PAD_TOP = 12
const PAD_RIGHT = 16
export const AXIS_H = 32
export const MONO_FONT = '11px "JetBrains Mono", ui-monospace, monospace'

/** All that the plot shows. */
export interface Plotted {
  tracos: readonly DisplayTrace[]
  focused: DisplayTrace | null
  lane: number
  /** The amplitude that fills half of a trace's lane, in the trace's unit. */
  gainOf(trace: DisplayTrace): number
  annotations: readonly SignalAnnotation[]
  viewStart: number
  viewDuration: number
  /** Pixels of the first lanes that are scrolled out of sight. */
  scrolled: number
}

type Context = CanvasRenderingContext2D

/** Where things lie on the canvas. */
interface Place {
  width: number
  plotWidth: number
  /** Where the lanes end and the time axis begins: it stays in sight however many traces there are. */
  bottom: number
  x(seconds: number): number
  top(lane: number): number
}

export function contentHeight(traces: number, lane: number): number {
  return PAD_TOP + traces * lane + AXIS_H
}

/** The lanes in sight, each with one trace, under the markers and over the time. */
export function paintTraces(context: Context, width: number, height: number, plotted: Plotted) {
  const { tracos, lane, viewStart, viewDuration, scrolled } = plotted
  const plotWidth = Math.max(40, width - LABEL_W - PAD_RIGHT)
  const place: Place = {
    width,
    plotWidth,
    bottom: Math.min(PAD_TOP + tracos.length * lane - scrolled, height - AXIS_H),
    x: (seconds) => LABEL_W + ((seconds - viewStart) / viewDuration) * plotWidth,
    top: (i) => PAD_TOP + i * lane - scrolled,
  }
  const color = colours(context)
  context.font = MONO_FONT
  const marks = ticks(viewStart, viewStart + viewDuration, tickStep(viewDuration))

  const first = Math.floor(scrolled / lane)
  const end = Math.min(tracos.length, Math.ceil((scrolled + place.bottom - PAD_TOP) / lane))

  context.save()
  context.beginPath()
  context.rect(0, PAD_TOP, width, place.bottom - PAD_TOP)
  context.clip()
  context.fillStyle = color('--plot-grid')
  for (const time of marks) context.fillRect(Math.round(place.x(time)), PAD_TOP, 1, place.bottom - PAD_TOP)
  for (let i = first; i < end; i++) paintLane(context, i, plotted, place, color)
  // A lane that is half out of sight doesn't show how high it is.
  paintCalibration(context, Math.ceil(scrolled / lane), end, plotted, place, color)
  context.restore()

  if (tracos.length > 0) paintMarkers(context, plotted, place, color)
  paintTime(context, marks, place, color)
}

function paintLane(context: Context, i: number, plotted: Plotted, place: Place, color: Colours) {
  const { tracos, focused, lane, gainOf } = plotted
  const trace = tracos[i]!
  const top = place.top(i)
  const middle = top + lane / 2
  if (trace === focused) {
    context.fillStyle = color('--plot-focus')
    context.fillRect(0, top, place.width, lane)
  }
  if (i > 0 && !belongTogether(tracos[i - 1]!, trace)) {
    context.fillStyle = color('--plot-axis')
    context.fillRect(0, Math.round(top), place.width, 1)
  }
  context.fillStyle = color('--plot-baseline')
  context.fillRect(LABEL_W, Math.round(middle), place.plotWidth, 1)

  const gain = gainOf(trace)
  const hasRange = lane >= 30
  context.fillStyle = trace.cor
  context.fillText(truncateToWidth(context, trace.rotulo, 90), 8, hasRange ? middle - 1 : middle + 4)
  if (hasRange) {
    const range = `${sci(trace.min, 3)}…${sci(trace.max, 3)}`
    context.fillStyle = color('--faint')
    context.fillText(truncateToWidth(context, range, 102), 8, middle + 12)
  }
  if (reach(trace) > 1.02 * gain) {
    context.fillStyle = color('--event')
    context.fillText('▲', LABEL_W - 12, middle + 4)
  }

  context.save()
  context.beginPath()
  context.rect(LABEL_W, top, place.plotWidth, lane)
  context.clip()
  context.strokeStyle = trace.cor
  const scale = -lane / 2 / gain
  const left = place.x(trace.inicio)
  const step = place.plotWidth / (trace.taxa * plotted.viewDuration)
  // Lines of one display pixel side by side: the browser strokes a jagged line twenty times as fast as one that is
  // wider (0.15 ms instead of 3 for 1,600 samples).
  const pixel = 1 / pixelRatio()
  const strokes = Math.round((trace === focused ? 1.6 : 1) / pixel)
  context.lineWidth = pixel
  for (let i = 0; i < strokes; i++) {
    const aside = (i - (strokes - 1) / 2) * pixel
    context.beginPath()
    drawSamples(context, trace.dados, left + aside, step, middle + aside, trace.centro, scale)
    context.stroke()
  }
  context.restore()
}

/** Traces of one kind, and both haemoglobins of two optodes. */
function belongTogether(above: DisplayTrace, below: DisplayTrace): boolean {
  return above.tipo === below.tipo || (above.tipo === 'NIRS_HBO' && below.tipo === 'NIRS_HBR')
}

/**
 * A line through all samples, of which the last one holds until the next would come; of more than the display can tell
 * apart, through each pixel's lowest and highest.
 */
function drawSamples(
  context: Context,
  data: Float32Array,
  left: number,
  step: number,
  middle: number,
  centre: number,
  scale: number,
) {
  const { length } = data
  const columns = Math.ceil(length * step * pixelRatio())
  const y = (value: number) => (Number.isFinite(value) ? middle + (value - centre) * scale : middle)
  if (length <= 2 * columns) {
    for (let i = 0; i < length; i++) context.lineTo(left + i * step, y(data[i]!))
    context.lineTo(left + length * step, y(data[length - 1]!))
    return
  }
  for (let column = 0, i = 0; column < columns; column++) {
    const end = Math.floor(((column + 1) * length) / columns)
    let lowest = i
    let highest = i
    for (; i < end; i++) {
      if (data[i]! < data[lowest]!) lowest = i
      if (data[i]! > data[highest]!) highest = i
    }
    context.lineTo(left + Math.min(lowest, highest) * step, y(data[Math.min(lowest, highest)]!))
    if (lowest !== highest)
      context.lineTo(left + Math.max(lowest, highest) * step, y(data[Math.max(lowest, highest)]!))
  }
}

const MOST_LABEL_WIDTH = 120

function paintMarkers(context: Context, plotted: Plotted, place: Place, color: Colours) {
  const { annotations, viewStart, viewDuration } = plotted
  const end = viewStart + viewDuration
  const seen = annotations.filter(({ onset, duration }) => onset + duration >= viewStart && onset <= end)
  const height = place.bottom - PAD_TOP
  context.save()
  context.beginPath()
  context.rect(LABEL_W, 0, place.plotWidth, place.bottom)
  context.clip()
  context.fillStyle = 'rgb(244 114 182 / 0.07)'
  for (const { onset, duration } of seen) {
    if (duration <= 0) continue
    const x = Math.max(place.x(onset), LABEL_W - 1)
    context.fillRect(x, PAD_TOP, Math.max(1, Math.min(place.x(onset + duration), place.width) - x), height)
  }
  context.strokeStyle = color('--event')
  context.fillStyle = color('--event')
  context.lineWidth = 1
  context.setLineDash([4, 3])
  context.beginPath()
  seen.forEach(({ onset, label }, i) => {
    if (onset < viewStart) return
    const x = Math.round(place.x(onset)) + 0.5
    context.moveTo(x, PAD_TOP)
    context.lineTo(x, place.bottom)
    // A label ends where the next one begins.
    const room = Math.min(MOST_LABEL_WIDTH, place.x(seen[i + 1]?.onset ?? end) - x - 6)
    if (room < 10) return
    const text = label || t('sinal.evento.rotulo_padrao')
    context.fillText(truncateToWidth(context, text, room), x + 3, PAD_TOP - 1)
  })
  context.stroke()
  context.restore()
}

function paintTime(context: Context, marks: number[], place: Place, color: Colours) {
  const { bottom, width, plotWidth } = place
  context.fillStyle = color('--plot-axis')
  context.fillRect(LABEL_W, bottom, plotWidth, 1)
  for (const time of marks) context.fillRect(Math.round(place.x(time)), bottom, 1, 5)
  context.fillStyle = color('--faint')
  context.fillText(truncateToWidth(context, t('sinal.eixo.tempo'), LABEL_W - 40), 8, bottom + 17)
  context.fillStyle = color('--dim')
  writeTimes(context, marks, place.x, bottom + 17, width - 4)
}

/**
 * The last one moves in from the edge, and none is written over another. The clock shows tenths: a mark between them
 * stands without a text, which would be that of another moment.
 */
export function writeTimes(
  context: Context,
  marks: number[],
  xOf: (seconds: number) => number,
  baseline: number,
  edge: number,
) {
  context.textAlign = 'left'
  let free = 0
  for (const time of marks) {
    const text = clock(time)
    const textWidth = context.measureText(text).width
    const x = Math.min(xOf(time) - textWidth / 2, edge - textWidth)
    const isBetweenTenths = Math.abs(10 * time - Math.round(10 * time)) > 1e-6
    if (x < free || isBetweenTenths) continue
    context.fillText(text, x, baseline)
    free = x + textWidth + 8
  }
}

/** For each scale, beside the first of its traces in sight, how high its amplitude stands. */
function paintCalibration(
  context: Context,
  first: number,
  end: number,
  { tracos, lane, gainOf }: Plotted,
  place: Place,
  color: Colours,
) {
  const x = LABEL_W + place.plotWidth - 10
  const told = new Set<Quantity>()
  context.textAlign = 'right'
  for (let i = first; i < end; i++) {
    const trace = tracos[i]!
    const { tipo, medida, unidade, cor } = trace
    if (told.has(medida)) continue
    told.add(medida)
    const top = Math.round(place.top(i)) + 1
    const bottom = top + lane - 2
    context.strokeStyle = cor
    context.lineWidth = 1
    context.beginPath()
    for (const y of [top, bottom]) {
      context.moveTo(x - 4, y + 0.5)
      context.lineTo(x + 4, y + 0.5)
    }
    context.moveTo(x + 0.5, top)
    context.lineTo(x + 0.5, bottom)
    // Which way is up: readers of clinical EEG are used to negative.
    if (lane >= 24) {
      context.moveTo(x - 11, top + 5.5)
      context.lineTo(x - 4, top + 5.5)
      context.moveTo(x - 7.5, top + 2)
      context.lineTo(x - 7.5, top + 9)
    }
    context.stroke()

    const text = `${curtoTipo(t, tipo)} ±${sci(gainOf(trace), 3)} ${unidade}`
    const middle = top - 1 + lane / 2
    const { width } = context.measureText(text)
    context.fillStyle = color('--well')
    context.fillRect(x - 9 - width, middle - 7, width + 4, 14)
    context.fillStyle = color('--dim')
    context.fillText(text, x - 7, middle + 4)
  }
  context.textAlign = 'left'
}

export type Colours = (token: string) => string

/** The interface's own colours, by their names. */
export function colours(context: Context): Colours {
  const style = getComputedStyle(context.canvas)
  const known = new Map<string, string>()
  return (token) => {
    if (!known.has(token)) known.set(token, style.getPropertyValue(token))
    return known.get(token)!
  }
}

/** The lane under a height of the plot. */
export function laneAt(y: number, lane: number): number {
  return Math.floor((y - PAD_TOP) / lane)
}
