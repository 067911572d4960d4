/*
 * Paints two views of a signal's frequencies onto a canvas: a curve of power density, and a
 * coloured map of frequency over time. Each painter first takes a plot rectangle out of the given
 * size, then builds functions that turn values into pixels, and draws from back to front, since
 * later strokes cover earlier ones. The map is coloured beforehand into a small canvas, which its
 * painter only stretches into place. Both steps take their lower limit from the same function, so
 * the numbers beside the colour bar match the picture.
 */
import { decimalDaTela, getColormap, sci, t } from '../../shell'
import { createLayer, sliceToImageData } from '../kit'
import { type Colours, colours, MONO_FONT, writeTimes } from './paint'
import { niceValue, tickStep, ticks } from './scale'
import { BANDAS, type Spectrogram, type WelchSpectrum } from './spectrum'
import type { DisplayTrace } from './traces'

type Context = CanvasRenderingContext2D

interface Plot {
  left: number
  top: number
  width: number
  height: number
}

const MOST_DECADES = 8
const FREQUENCY_TICKS = [0.5, 1, 2, 5, 10, 20, 50, 100, 200, 500]

/** Density over frequency, both in powers of ten, with the bands of the EEG behind. */
export function paintSpectrum(
  context: Context,
  width: number,
  height: number,
  { freqs, psd, picoFreq, picoValor, taxa }: WelchSpectrum,
  fMax: number,
  trace: DisplayTrace | null,
) {
  const color = colours(context)
  // Leaves 56 pixels on the left and 10 on the right, 12 above and 24 below for labels. The least
  // size of 20 keeps the scales from turning over on a tiny canvas.
  const plot = { left: 56, top: 12, width: Math.max(20, width - 66), height: Math.max(20, height - 36) }
  const bottom = plot.top + plot.height
  context.font = MONO_FONT

  // Bin 0 is 0 Hz and has no logarithm, so the axis starts at bin 1 or 0.4 Hz, whichever is
  // higher.
  const from = Math.max(0.4, freqs[1] ?? 0.5)
  const to = Math.min(fMax, taxa / 2)
  const isShown = (k: number) => k > 0 && freqs[k]! >= from && freqs[k]! <= to && psd[k]! > 0
  const bins = Array.from(freqs.keys()).filter(isShown)
  // With no range the scale would divide by zero or run backwards, and without bins the extremes
  // would be infinite.
  if (to <= from || bins.length === 0) return
  const levels = bins.map((k) => Math.log10(psd[k]!))
  // The margin of 0.15 keeps at least one decade between the limits even for a flat spectrum.
  // Levels from -1.3 to 2.1 give -2 to 3.
  const highest = Math.ceil(Math.max(...levels) + 0.15)
  const lowest = Math.max(Math.floor(Math.min(...levels) - 0.15), highest - MOST_DECADES)
  // Equal ratios take equal widths: from 0.5 to 50 Hz, 5 Hz stands in the middle.
  const x = (frequency: number) =>
    plot.left + (Math.log10(frequency / from) / Math.log10(to / from)) * plot.width
  const y = (level: number) => bottom - ((level - lowest) / (highest - lowest)) * plot.height

  for (const { nome, de, ate, cor } of BANDAS) {
    // A band is cut to the visible range; one wholly outside ends up with right <= left and is
    // skipped.
    const left = x(Math.max(de, from))
    const right = x(Math.min(ate, to))
    if (right <= left) continue
    context.fillStyle = cor
    context.fillRect(left, plot.top, right - left, plot.height)
    context.fillStyle = color('--dim')
    if (right - left > 14) write(context, nome, (left + right) / 2, plot.top + 10, 'center')
  }

  for (let decade = lowest; decade <= highest; decade++) {
    context.fillStyle = color('--plot-grid')
    context.fillRect(plot.left, Math.round(y(decade)), plot.width, 1)
    context.fillStyle = color('--dim')
    // Below 14 pixels a decade every second label is dropped. Counting from the top keeps the
    // highest one labelled.
    const crowded = plot.height / (highest - lowest) < 14 && (highest - decade) % 2 === 1
    if (!crowded) write(context, `1e${decade}`, plot.left - 6, y(decade) + 4, 'right')
  }
  for (const frequency of FREQUENCY_TICKS) {
    if (frequency < from || frequency > to) continue
    context.fillStyle = color('--plot-grid')
    context.fillRect(Math.round(x(frequency)), plot.top, 1, plot.height)
    context.fillStyle = color('--dim')
    write(context, decimalDaTela(`${frequency}`), x(frequency), bottom + 15, 'center')
  }

  // Levels under the lowest decade shown would run over the frequency labels without the clip. It
  // must be lifted again before the peak and the axes are drawn.
  context.save()
  context.beginPath()
  context.rect(plot.left, plot.top, plot.width, plot.height)
  context.clip()
  context.strokeStyle = trace?.cor ?? color('--data-1')
  context.lineWidth = 1.4
  context.lineJoin = 'round'
  context.beginPath()
  // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
  bins.forEach((k, i) => {
    context.lineTo(x(freqs[k]!), y(levels[i]!))
  })
  context.stroke()
  context.restore()

  // A spectrum without a peak carries 0 here, which has no logarithm; a peak may also lie beyond
  // the range shown.
  if (picoValor > 0 && picoFreq >= from && picoFreq <= to) {
    const peak = { x: x(picoFreq), y: y(Math.log10(picoValor)) }
    context.fillStyle = color('--event')
    context.beginPath()
    context.arc(peak.x, peak.y, 3, 0, 2 * Math.PI)
    context.fill()
    const text = t('sinal.espectro.pico', { valor: sci(picoFreq, 3) })
    // The text changes to the left of the dot when it would pass the right edge.
    const atRight = peak.x + 6 + context.measureText(text).width > plot.left + plot.width
    // Below the names of the bands.
    const baseline = Math.max(peak.y - 6, plot.top + 24)
    write(context, text, peak.x + (atRight ? -6 : 6), baseline, atRight ? 'right' : 'left')
  }
  paintAxes(context, plot, color)
  context.fillStyle = color('--faint')
  write(context, t('sinal.eixo.frequencia'), 4, bottom + 15, 'left')
  writeUpwards(context, t('sinal.eixo.dep', { unidade: trace?.unidade ?? 'u.a.' }), plot)
}

const COLORMAP = getColormap('viridis')
const BAR_CELLS = 32

/** What a filter has taken away lies further down, and would leave no colours for the rest. */
const MOST_DECIBELS = 60

/**
 * From -90 to 10 dB the colours start at -50; from -20 to 10 they start at -20.
 */
function lowestShown({ dbMin, dbMax }: Spectrogram): number {
  return Math.max(dbMin, dbMax - MOST_DECIBELS)
}

/** A pixel for each moment and frequency. */
export function spectrogramPicture(spectrogram: Spectrogram): HTMLCanvasElement {
  const { valores, colunas, linhas, dbMax } = spectrogram
  const low = lowestShown(spectrogram)
  const layer = createLayer()
  layer.show('', () => sliceToImageData(valores, colunas, linhas, low, dbMax, COLORMAP))
  return layer.canvas
}

/** Frequency over time, in colours; the bar beside it says how many decibels a colour is. */
export function paintSpectrogram(
  context: Context,
  width: number,
  height: number,
  spectrogram: Spectrogram,
  startSeconds: number,
  durationSeconds: number,
  picture: HTMLCanvasElement,
) {
  const { fMax, dbMax } = spectrogram
  const color = colours(context)
  // The 62 pixels on the right hold the colour bar and its labels.
  const plot = { left: 46, top: 12, width: Math.max(20, width - 108), height: Math.max(20, height - 36) }
  const bottom = plot.top + plot.height
  context.font = MONO_FONT

  context.drawImage(picture, plot.left, plot.top, plot.width, plot.height)

  context.fillStyle = color('--dim')
  // For an fMax of 60 the step is niceValue(15) = 20, which marks 0, 20, 40 and 60.
  for (const frequency of ticks(0, fMax, niceValue(fMax / 4))) {
    const y = bottom - (frequency / fMax) * plot.height
    context.fillRect(plot.left - 4, Math.round(y), 4, 1)
    write(context, sci(frequency, 3), plot.left - 7, y + 4, 'right')
  }
  const times = ticks(startSeconds, startSeconds + durationSeconds, tickStep(durationSeconds))
  const xOf = (time: number) => plot.left + ((time - startSeconds) / durationSeconds) * plot.width
  for (const time of times) context.fillRect(Math.round(xOf(time)), bottom, 1, 4)
  writeTimes(context, times, xOf, bottom + 15, width)

  const barLeft = plot.left + plot.width + 14
  const cell = plot.height / BAR_CELLS
  for (let i = 0; i < BAR_CELLS; i++) {
    // Spreads the 32 cells over entries 0 to 255, three numbers each, so the last cell starts at
    // 765.
    const entry = 3 * Math.round((i / (BAR_CELLS - 1)) * 255)
    context.fillStyle = `rgb(${COLORMAP.slice(entry, entry + 3).join(' ')})`
    // Each cell reaches one pixel into the one below, or fractional heights would leave seams. The
    // lowest has none below and would stick out of the bar.
    context.fillRect(barLeft, bottom - (i + 1) * cell, 12, i === 0 ? cell : cell + 1)
  }
  context.strokeStyle = color('--plot-axis')
  context.lineWidth = 1
  context.strokeRect(barLeft + 0.5, plot.top + 0.5, 11, plot.height - 1)
  context.fillStyle = color('--dim')
  write(context, `${Math.round(dbMax)}`, barLeft + 16, plot.top + 8, 'left')
  write(context, 'dB', barLeft + 16, plot.top + plot.height / 2 + 4, 'left')
  write(context, `${Math.round(lowestShown(spectrogram))}`, barLeft + 16, bottom, 'left')

  context.fillStyle = color('--faint')
  writeUpwards(context, t('sinal.eixo.frequencia'), plot)
}

function paintAxes(context: Context, { left, top, width, height }: Plot, color: Colours) {
  context.fillStyle = color('--plot-axis')
  context.fillRect(left, top, 1, height)
  context.fillRect(left, top + height, width, 1)
}

/**
 * The colour and font are whatever the caller has set; y is the baseline of the text.
 */
function write(context: Context, text: string, x: number, y: number, align: CanvasTextAlign) {
  context.textAlign = align
  context.fillText(text, x, y)
}

/** Along the left edge. */
function writeUpwards(context: Context, text: string, { top, height }: Plot) {
  context.save()
  context.translate(11, top + height / 2)
  context.rotate(-Math.PI / 2)
  write(context, text, 0, 0, 'center')
  context.restore()
}
