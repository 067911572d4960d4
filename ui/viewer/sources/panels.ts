/*
 * Draws two kinds of time panel on a 2D canvas: one of sensor traces, one of curves of source
 * positions. Both go the same way: `background` paints what lies beneath and answers the function
 * that turns a time into an x, the traces are laid with it, and `cursor` comes last with the same
 * function, so the three line up. `timeAxis` works out an interval wide enough for the data, and
 * `paraTempo` leads back from an x to a time. No state is kept between calls besides what is set
 * on the context.
 */
import type { SourceBenchData } from './load'
import type { Interval } from './manifest'

/** Of a drawing, on the screen or on paper. */
export interface BenchTheme {
  /** None leaves it transparent. */
  fundo: string | null
  grade: string
  eixo: string
  sensor: string
  tinta: string
}

export const TEMA_PALCO: BenchTheme = {
  fundo: '#070b14',
  grade: '#1b2536',
  eixo: '#64748b',
  sensor: '#94a3b8',
  tinta: '#e2e8f0',
}
export const TEMA_CLARO: BenchTheme = {
  fundo: '#ffffff',
  grade: '#e2e8f0',
  eixo: '#475569',
  sensor: '#475569',
  tinta: '#111111',
}

const COR_CURSOR = '#f43f5e'
const COR_JANELA = 'rgb(8 145 178 / 0.18)'
const COR_BASE_TEMPO = 'rgb(148 163 184 / 0.13)'
const CORES_CURVAS = ['#22d3ee', '#f59e0b', '#a78bfa', '#34d399', '#fb7185', '#60a5fa', '#facc15', '#f472b6']
/** Below that a trace of its own would be a flat line. */
const LEAST_BAND = 8

type Context = CanvasRenderingContext2D

/** Covers the series, the sensors and the baseline. */
export function timeAxis({ serie, sensores, sensoresT0, sensoresFs, meta }: SourceBenchData): Interval {
  // The series needs at least one instant, and its times are taken to ascend: only the first and
  // the last are looked at.
  let inicio = serie.tempos[0]!
  let fim = serie.tempos.at(-1)!
  if (sensores[0] && sensoresFs > 0) {
    inicio = Math.min(inicio, sensoresT0)
    // The end lies one sampling step after the last value: 1000 values at 250 per second from -1
    // end at 3, though the last stands at 2.996. The first sensor's length speaks for the others.
    fim = Math.max(fim, sensoresT0 + sensores[0].valores.length / sensoresFs)
  }
  if (meta.base) {
    inicio = Math.min(inicio, meta.base.inicio)
    fim = Math.max(fim, meta.base.fim)
  }
  // A single instant would give a span of zero, by which `background` would divide; it gets a span
  // of 1 instead.
  return { inicio, fim: fim > inicio ? fim : inicio + 1 }
}

/**
 * The inverse of `paraX`: on an axis from -1 to 3, 800 wide, x = 200 gives 0. An x outside the
 * panel gives a time outside the axis.
 */
export function paraTempo(x: number, { inicio, fim }: Interval, width: number): number {
  return width > 0 ? inicio + (x / width) * (fim - inicio) : inicio
}

export interface TimePanel {
  data: SourceBenchData
  eixo: Interval
  /** Where the cursor is drawn, if it is. */
  instante?: number
  theme: BenchTheme
}

/** What the sensors recorded. */
export function desenharSensores(context: Context, width: number, height: number, panel: TimePanel) {
  const { data, theme } = panel
  const { sensores, sensoresT0, sensoresFs } = data
  const paraX = background(context, width, height, panel)
  if (sensores.length > 0 && sensoresFs > 0) {
    const own = height / sensores.length
    // Too many for a band of their own: all lie on one zero line, in one scale.
    const together = own < LEAST_BAND
    // `|| 0` drops NaN, which `Math.max` would otherwise carry through to the end.
    const peaks = sensores.map(({ valores }) =>
      valores.reduce((most, v) => Math.max(most, Math.abs(v) || 0), 0),
    )
    const highest = Math.max(...peaks)
    context.strokeStyle = theme.sensor
    context.lineWidth = 1
    context.globalAlpha = together ? 0.55 : 0.8
    for (const [c, { valores }] of sensores.entries()) {
      const band = together ? height : own
      const middle = together ? height / 2 : own * (c + 0.5)
      const peak = together ? highest : peaks[c]!
      // A peak reaches 42 % of the band to either side: in a band of 50 with a peak of 2 the scale
      // is 10.5, so the peak lies 21 from the middle. A silent sensor gets 0 and a flat line. In
      // bands of their own, heights can't be compared between sensors, as each has its own scale.
      const scale = peak > 0 ? (0.42 * band) / peak : 0
      const step = Math.max(1, Math.floor(valores.length / Math.max(1, width)))
      line(
        context,
        valores,
        step,
        (i) => paraX(sensoresT0 + i / sensoresFs),
        (value) => middle - value * scale,
      )
    }
    // The context keeps its alpha, so the cursor would come out faint without this.
    context.globalAlpha = 1
  }
  cursor(context, height, paraX, panel)
}

/** The strongest positions over time, and the strongest of all at each instant. */
export function desenharCurvas(context: Context, width: number, height: number, panel: TimePanel) {
  const { data, theme } = panel
  const { curves, serie } = data
  const paraX = background(context, width, height, panel)
  // One scale for the curves, so their heights compare. Without curves this is -Infinity, and the
  // block below is skipped as it is for a top of 0.
  const top = Math.max(...curves.map((curve) => curve.reduce((most, value) => Math.max(most, value), 0)))
  if (top > 0) {
    const base = height - 6
    // Below the panel's name.
    const room = height - 30
    context.lineWidth = 1.6
    for (const [c, curve] of curves.entries()) {
      context.strokeStyle = CORES_CURVAS[c % CORES_CURVAS.length]!
      const step = Math.max(1, Math.floor(curve.length / Math.max(1, width)))
      line(
        context,
        curve,
        step,
        (i) => paraX(serie.tempos[i]!),
        (value) => base - (value / top) * room,
      )
    }
    context.fillStyle = theme.eixo
    context.fillRect(0, base, width, 1)
  }
  cursor(context, height, paraX, panel)
}

/** Answers where a time lies. */
function background(context: Context, width: number, height: number, { data, eixo, theme }: TimePanel) {
  const { inicio, fim } = eixo
  const paraX = (t: number) => ((t - inicio) / (fim - inicio)) * width
  // Without a colour nothing is wiped: what the canvas held stays beneath.
  if (theme.fundo) {
    context.fillStyle = theme.fundo
    context.fillRect(0, 0, width, height)
  }
  for (const [window, colour] of [
    [data.meta.base, COR_BASE_TEMPO],
    [data.meta.janela, COR_JANELA],
  ] as const) {
    if (!window) continue
    const from = paraX(window.inicio)
    context.fillStyle = colour
    // At least one wide, so that a very short window still shows.
    context.fillRect(from, 0, Math.max(1, paraX(window.fim) - from), height)
  }
  context.fillStyle = theme.grade
  // Seven lines at eighths of the width, not at round times.
  for (let i = 1; i < 8; i++) context.fillRect(Math.round((i / 8) * width), 0, 1, height)
  return paraX
}

function line(
  context: Context,
  values: Float32Array,
  step: number,
  xOf: (i: number) => number,
  yOf: (value: number) => number,
) {
  context.beginPath()
  for (let i = 0; i < values.length; i += step) {
    const value = values[i]!
    // The first `lineTo` of a new path only sets its start, so no `moveTo` is needed.
    context.lineTo(xOf(i), yOf(Number.isFinite(value) ? value : 0))
  }
  context.stroke()
}

function cursor(context: Context, height: number, paraX: (t: number) => number, panel: TimePanel) {
  // Compared with undefined, since 0 is a valid instant.
  if (panel.instante === undefined) return
  context.fillStyle = COR_CURSOR
  context.fillRect(paraX(panel.data.serie.tempos[panel.instante]!) - 1, 0, 2, height)
}
