import { createContext, use } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import type {
  DisplayFilters,
  SignalAnnotation,
  SignalChannel,
  SignalMontage,
  SignalWindow,
  SignalWindowRequest,
} from '../../../shared/signals'
import { idiomaDaTela, t } from '../../shell'
import { FILTROS_DESLIGADOS } from './filters'
import {
  type ChannelKind,
  classifyChannels,
  corDoTipo,
  type FileContext,
  ganhoPadrao,
  ORDEM_TIPOS,
  type Quantity,
  TIPOS,
} from './kinds'
import { byOnset, type TableMarkers, tipoDoEvento } from './markers'
import type { OpenedRecording } from './opening'
import { clamp } from './scale'
import {
  type Arrangement,
  arrange,
  construirTracos,
  type DisplayTrace,
  type Montage,
  montageOf,
  recordedPairs,
} from './traces'

/** More are kept selected, but not drawn. */
export const MAX_DRAWN_CHANNELS = 64
export const DEFAULT_SELECTED_CHANNELS = 24

/** What a window request has brought last. */
export interface Reading<Of> {
  window: SignalWindow | null
  /** What its lines are: another choice may have been made since. */
  of: Of | null
  /** One is under way, and long enough to be told. */
  loading: boolean
  error: string | null
}

/** A table of markers laid over the recording's own. */
export type AnnotationSet =
  | { state: 'nenhuma' }
  | { state: 'lendo' }
  | ({ state: 'lida'; path: string } & TableMarkers)
  | { state: 'falhou'; path: string; reason: string }

export interface SignalState {
  /** Channel indices, ascending. */
  selected: readonly number[]
  /** Of the window asked for, in seconds. What is drawn follows as the samples arrive. */
  start: number
  windowSeconds: number
  traces: Reading<Arrangement>
  /** Of the trace of this key. */
  spectrum: Reading<string>
  marcacoes: AnnotationSet

  /** Pixels for each trace. */
  lane: number
  /** Chosen by hand or fitted; the others keep their kind's own. */
  ganhoPorTipo: Partial<Record<Quantity, number>>
  /** What the buttons and keys change the scale of, while it is drawn. */
  tipoEscala: Quantity | null
  montagem: Montage
  filtros: DisplayFilters
  /** The key of the trace in focus; while there is none of this key, it is the first. */
  focoChave: string | null
  /** Of the plot's area; 0 until it is laid out. */
  size: { width: number; height: number }
  mostrarEspectro: boolean
  fMaxEspectro: number
  /** The last marker gone to, and where that brought the window. */
  visited: { start: number; onset: number } | null
  /** Of the markers that are listed and jumped to. */
  eventoTipo: string
}

/** Of markers: every type. No type is called so, whatever labels a file has. */
export const ALL = ''

export const NOTHING_READ = { window: null, of: null, loading: false, error: null }

/**
 * An open recording and how a person looks at it. Controls and the plot subscribe to what they show; what follows
 * from the state is worked out when somebody asks, and once.
 */
export interface SignalView extends StoreApi<SignalState>, OpenedRecording {
  /** Of the opened file, whose name people know, also when it was converted. */
  readonly path: string
  readonly contexto: FileContext
  /** By channel index. */
  readonly tipos: ReadonlyMap<number, ChannelKind>
  readonly contagemPorTipo: ReadonlyMap<ChannelKind, number>
  readonly tiposPresentes: readonly ChannelKind[]

  /** The selected channels that are drawn. */
  drawn(): readonly number[]
  /** The channels that may enter a common average, and those of them that do: the selected ones. */
  readonly referenceable: readonly number[]
  /** Channels that were recorded as differences between two electrodes. */
  readonly pairs: ReadonlySet<number>
  referencia(): readonly number[]
  corPorCanal(): ReadonlyMap<number, string>
  arrangement(): Arrangement
  tracos(): Traces
  /** Those of a window other than the one on the screen. */
  tracesOf(window: SignalWindow): DisplayTrace[]
  tracoFoco(): DisplayTrace | null
  /** The recording's own markers and those of the table, in the order of time. */
  annotations(): readonly SignalAnnotation[]
  /** From the most frequent on. */
  tiposDeEvento(): readonly [type: string, count: number][]
  eventosFiltrados(): readonly SignalAnnotation[]
  /** What the plot and the spectrum need from the back end; the same object while that stays the same. */
  tracesRequest(): SignalWindowRequest | null
  spectrumRequest(): SignalWindowRequest | null
  /** The window on the screen, to be read with every sample. */
  exportRequest(): SignalWindowRequest
  /** All samples of the trace in focus, and how many there are a second. */
  serieEspectro(): { dados: Float32Array; taxa: number } | null
}

interface Traces {
  tracos: readonly DisplayTrace[]
  /** Channels that a bipolar montage leaves without a trace of their own. */
  omitidos: number
}

export function createSignalView(path: string, opened: OpenedRecording): SignalView {
  const { recording, origem } = opened
  const { channels } = recording
  const { contexto, ...classified } = classifyChannels(channels, path)
  const tipos = new Map(classified.tipos.entries())
  const contagemPorTipo = new Map<ChannelKind, number>()
  for (const kind of tipos.values()) contagemPorTipo.set(kind, (contagemPorTipo.get(kind) ?? 0) + 1)
  const pairs = recordedPairs(channels, tipos)
  const isReferenceable = (index: number) =>
    TIPOS[tipos.get(index) ?? 'MISC'].referenciavel && !pairs.has(index)
  const referenceable = [...tipos.keys()].filter(isReferenceable)
  const ordem = drawingOrder(channels, tipos)

  const store = createStore<SignalState>(() => ({
    selected: firstSelection(ordem, tipos),
    start: 0,
    windowSeconds: 10,
    traces: { ...NOTHING_READ, loading: true },
    spectrum: NOTHING_READ,
    marcacoes: { state: 'nenhuma' },
    lane: 46,
    ganhoPorTipo: {},
    tipoEscala: null,
    montagem: 'original',
    filtros: FILTROS_DESLIGADOS,
    focoChave: null,
    size: { width: 0, height: 0 },
    mostrarEspectro: false,
    fMaxEspectro: 60,
    visited: null,
    eventoTipo: ALL,
  }))
  const { getState } = store

  const drawnOf = derived((selected: readonly number[]) => {
    const chosen = new Set(selected)
    return ordem.filter((index) => chosen.has(index)).slice(0, MAX_DRAWN_CHANNELS)
  })
  const drawn = () => drawnOf(getState().selected)
  const referenceOf = derived((selected: readonly number[], montage: Montage) =>
    montage === 'media-comum' ? selected.filter(isReferenceable) : [],
  )
  const reference = () => referenceOf(getState().selected, getState().montagem)
  const arrangementOf = derived(
    (montagem: Montage, drawn: readonly number[], averaged: readonly number[]): Arrangement => ({
      montagem,
      drawn,
      averaged,
    }),
  )
  const arrangement = () => arrangementOf(getState().montagem, drawn(), reference())

  const coloursOf = derived((drawn: readonly number[]) => {
    const counts = new Map<ChannelKind, number>()
    return new Map(
      drawn.map((index) => {
        const kind = tipos.get(index)!
        const position = counts.get(kind) ?? 0
        counts.set(kind, position + 1)
        return [index, corDoTipo(kind, position)]
      }),
    )
  })

  // Labels are in the screen's language, so that stands among what the traces are made of.
  const linesOf = derived((arrangement: Arrangement, _language: string) =>
    arrange(channels, tipos, arrangement, t),
  )
  const lines = () => linesOf(arrangement(), idiomaDaTela())
  const tracesOf = derived(
    (window: SignalWindow | null, arrangement: Arrangement | null, language: string): Traces => {
      if (!window || !arrangement) return { tracos: [], omitidos: 0 }
      const { lines, omitidos } = linesOf(arrangement, language)
      return { tracos: construirTracos(window, channels, lines), omitidos }
    },
  )
  const tracos = () => tracesOf(getState().traces.window, getState().traces.of, idiomaDaTela())
  const tracoFoco = () => {
    const { tracos: all } = tracos()
    return all.find(({ chave }) => chave === getState().focoChave) ?? all[0] ?? null
  }

  const mergedWith = derived((marcacoes: AnnotationSet): readonly SignalAnnotation[] =>
    marcacoes.state === 'lida'
      ? [...recording.annotations, ...marcacoes.itens].sort(byOnset)
      : recording.annotations.toSorted(byOnset),
  )
  const annotations = () => mergedWith(getState().marcacoes)

  const typesOf = derived((annotations: readonly SignalAnnotation[], _language: string) => {
    const counts = new Map<string, number>()
    for (const annotation of annotations) {
      const type = tipoDoEvento(annotation, t)
      counts.set(type, (counts.get(type) ?? 0) + 1)
    }
    return [...counts].sort(([, a], [, b]) => b - a).slice(0, MAX_EVENT_TYPES)
  })
  const ofType = derived((annotations: readonly SignalAnnotation[], type: string, _language: string) =>
    type === ALL ? annotations : annotations.filter((one) => tipoDoEvento(one, t) === type),
  )

  const montageWith = derived((arrangement: Arrangement, filters: DisplayFilters, language: string) =>
    montageOf(channels, tipos, linesOf(arrangement, language).lines, arrangement.averaged, filters),
  )
  const montage = () => montageWith(arrangement(), getState().filtros, idiomaDaTela())
  const tracesRequestOf = derived(
    (
      montage: SignalMontage,
      startSeconds: number,
      durationSeconds: number,
      maxPoints: number,
    ): SignalWindowRequest | null => {
      const indices = montage.lines.map(({ index }) => index)
      if (indices.length === 0) return null
      const isPlain = montage.lines.every(({ less, isFiltered }) => !less && !isFiltered)
      const request = { path: origem, startSeconds, durationSeconds, channels: indices, maxPoints }
      return isPlain ? request : { ...request, montage }
    },
  )
  const seriesOf = derived(({ channels: [line] }: SignalWindow) => ({
    dados: line!.data,
    taxa: channels[line!.index]!.samplingRate,
  }))
  // By the trace's key: every page of traces brings a new trace in focus.
  const spectrumRequestOf = derived(
    (
      focus: string | undefined,
      montage: SignalMontage,
      startSeconds: number,
      durationSeconds: number,
    ): SignalWindowRequest | null => {
      const place = lines().lines.findIndex(({ chave, tipo }) => chave === focus && TIPOS[tipo].espectral)
      const line = montage.lines[place]
      if (!line) return null
      const own = {
        ...montage,
        lines: [line],
        average: line.less?.index === 'average' ? montage.average : [],
      }
      const span = { path: origem, startSeconds, durationSeconds, maxPoints: MAX_POINTS }
      return { ...span, channels: [line.index], montage: own }
    },
  )

  return {
    ...store,
    ...opened,
    path,
    contexto,
    tipos,
    contagemPorTipo,
    tiposPresentes: ORDEM_TIPOS.filter((kind) => contagemPorTipo.has(kind)),
    drawn,
    referenceable,
    pairs,
    referencia: reference,
    corPorCanal: () => coloursOf(drawn()),
    arrangement,
    tracos,
    tracesOf: (window) => construirTracos(window, channels, lines().lines),
    tracoFoco,
    annotations,
    tiposDeEvento: () => typesOf(annotations(), idiomaDaTela()),
    eventosFiltrados: () => ofType(annotations(), getState().eventoTipo, idiomaDaTela()),
    tracesRequest() {
      const { start, windowSeconds, size } = getState()
      return tracesRequestOf(montage(), start, windowSeconds, pointsAcross(size.width))
    },
    spectrumRequest() {
      const { start, windowSeconds, mostrarEspectro } = getState()
      return mostrarEspectro ? spectrumRequestOf(tracoFoco()?.chave, montage(), start, windowSeconds) : null
    },
    exportRequest() {
      const { viewStart, viewDuration } = shownWindow(getState())
      return {
        path: origem,
        startSeconds: viewStart,
        durationSeconds: viewDuration,
        channels: [...drawn()],
        maxPoints: MAX_POINTS,
        montage: montage(),
      }
    },
    serieEspectro() {
      const { window, of } = getState().spectrum
      return window && of === tracoFoco()?.chave ? seriesOf(window) : null
    },
  }
}

const MAX_EVENT_TYPES = 80

/**
 * As in the file, but what was measured between the same two optodes stands together: many programs write all channels
 * of one wavelength or haemoglobin before those of the next.
 */
function drawingOrder(channels: readonly SignalChannel[], kinds: ReadonlyMap<number, ChannelKind>): number[] {
  const groups = new Map<string | number, number[]>()
  for (const [index, kind] of kinds) {
    // "S1_D2 HbO"
    const group = kind.startsWith('NIRS_') ? channels[index]!.label.replace(/(?<!\s)\s+\S+$/, '') : index
    groups.set(group, [...(groups.get(group) ?? []), index])
  }
  return [...groups.values()].flat()
}

/** All that are no annotations, as far as one can look at them together. */
function firstSelection(order: readonly number[], kinds: ReadonlyMap<number, ChannelKind>): number[] {
  const signals = order.filter((index) => kinds.get(index) !== 'ANNOT')
  const shown = signals.length > 0 ? signals : order
  return shown.slice(0, DEFAULT_SELECTED_CHANNELS).sort((a, b) => a - b)
}

/** Two for each pixel, in steps, so that a window that is being resized isn't read at every pixel. */
function pointsAcross(width: number): number {
  return clamp(Math.round((width || 1200) / 400) * 800, 800, 8000)
}

/** As many as the back end answers of a line. */
export const MAX_POINTS = 200_000

/** A value that follows from others, made anew only when one of them is another. */
function derived<Inputs extends unknown[], Value>(
  make: (...inputs: Inputs) => Value,
): (...inputs: Inputs) => Value {
  let last: { inputs: Inputs; value: Value } | undefined
  return (...inputs) => {
    if (!last || inputs.some((input, i) => !Object.is(input, last!.inputs[i])))
      last = { inputs, value: make(...inputs) }
    return last.value
  }
}

/** For each scale, the first of the traces that share it. */
export function traceByScale(view: SignalView): ReadonlyMap<Quantity, DisplayTrace> {
  const first = new Map<Quantity, DisplayTrace>()
  for (const trace of view.tracos().tracos) if (!first.has(trace.medida)) first.set(trace.medida, trace)
  return first
}

/** The scale in hand; null when nothing is drawn. */
export function currentScale(view: SignalView): Quantity | null {
  const drawn = [...traceByScale(view).keys()]
  return drawn.find((medida) => medida === view.getState().tipoEscala) ?? drawn[0] ?? null
}

/** The amplitude that fills half a lane, in the kind's own unit where it has one. */
export function ganhoDe({ ganhoPorTipo }: Pick<SignalState, 'ganhoPorTipo'>, medida: Quantity): number {
  return ganhoPorTipo[medida] ?? ganhoPadrao(medida)
}

/** `ganhoDe` in the unit of a trace. */
export function traceGain(
  state: Pick<SignalState, 'ganhoPorTipo'>,
  { medida, escala }: Pick<DisplayTrace, 'medida' | 'escala'>,
): number {
  return ganhoDe(state, medida) / escala
}

export function maxStart(view: SignalView, { windowSeconds }: SignalState): number {
  return Math.max(0, view.recording.durationSeconds - windowSeconds)
}

/** The window that is drawn, as the back end cut it to the recording. */
export function shownWindow({ traces: { window }, start, windowSeconds }: SignalState) {
  return {
    viewStart: window?.startSeconds ?? start,
    viewDuration: window?.durationSeconds || windowSeconds,
  }
}

/** The highest sampling rate among the drawn channels; 0 for none. */
export function taxaAquisicao(view: SignalView): number {
  const rates = view.drawn().map((index) => view.recording.channels[index]!.samplingRate)
  return Math.max(0, ...rates.filter(Number.isFinite))
}

/** Whether the drawn window holds only the extremes of what was recorded. */
export function decimado(view: SignalView): boolean {
  const rate = view.getState().traces.window?.samplingRate ?? 0
  return rate > 0 && rate < 0.98 * taxaAquisicao(view)
}

const Current = createContext<SignalView | null>(null)
export const SignalProvider = Current.Provider

export function useSignal(): SignalView {
  return use(Current)!
}

/** Something of the view's state or what follows from it. The component is drawn again only when that is another. */
export function useSignalState<T>(select: (state: SignalState, view: SignalView) => T): T {
  const view = useSignal()
  return useStore(view, (state) => select(state, view))
}
