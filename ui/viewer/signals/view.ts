import { createContext, use } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import type {
  SignalAnnotation,
  SignalChannel,
  SignalWindow,
  SignalWindowRequest,
} from '../../../shared/signals'
import { idiomaDaTela, t } from '../../shell'
import { algumFiltroAtivo, type DisplayFilters, FILTROS_DESLIGADOS } from './filters'
import {
  type ChannelKind,
  classifyChannels,
  corDoTipo,
  type FileContext,
  ganhoPadrao,
  ORDEM_TIPOS,
  type Quantity,
  TIPOS,
  unitScale,
} from './kinds'
import { byOnset, type TableMarkers, tipoDoEvento } from './markers'
import type { OpenedRecording } from './opening'
import { clamp } from './scale'
import {
  construirTracos,
  type DisplayTrace,
  type FocusSeries,
  type Montage,
  serieDoFoco,
  type Traces,
} from './traces'

/** More are kept selected, but not drawn. */
export const MAX_DRAWN_CHANNELS = 64
export const DEFAULT_SELECTED_CHANNELS = 24

/** What a window request has brought last. */
export interface Reading {
  window: SignalWindow | null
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
  traces: Reading
  spectrum: Reading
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

const NOTHING_READ: Reading = { window: null, loading: false, error: null }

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
  referencia(): readonly number[]
  /** The drawn ones, and in a common average all others that enter it. */
  readChannels(): readonly number[]
  corPorCanal(): ReadonlyMap<number, string>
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
  serieEspectro(): FocusSeries | null
}

export function createSignalView(path: string, opened: OpenedRecording): SignalView {
  const { recording, origem } = opened
  const { channels } = recording
  const { contexto, ...classified } = classifyChannels(channels, path)
  const tipos = new Map(classified.tipos.entries())
  const contagemPorTipo = new Map<ChannelKind, number>()
  for (const kind of tipos.values()) contagemPorTipo.set(kind, (contagemPorTipo.get(kind) ?? 0) + 1)
  const isReferenceable = (index: number) => TIPOS[tipos.get(index) ?? 'MISC'].referenciavel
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
  const readOf = derived((drawn: readonly number[], reference: readonly number[]) => [
    ...new Set([...drawn, ...reference]),
  ])
  const readChannels = () => readOf(drawn(), reference())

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

  const makeTraces = (
    window: SignalWindow | null,
    drawn: readonly number[],
    reference: readonly number[],
    montage: Montage,
    filters: DisplayFilters,
    _language?: string,
  ): Traces =>
    window
      ? construirTracos(
          window,
          channels,
          drawn,
          tipos,
          montage,
          filters,
          window.durationSeconds,
          t,
          reference,
        )
      : { tracos: [], omitidos: 0 }
  // Labels are in the screen's language, so that stands among what the traces are made of.
  const tracesOf = derived(makeTraces)
  const tracos = () => {
    const { traces, montagem, filtros } = getState()
    return tracesOf(traces.window, drawn(), reference(), montagem, filtros, idiomaDaTela())
  }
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

  const tracesRequestOf = derived(
    (channels: readonly number[], startSeconds: number, durationSeconds: number, maxPoints: number) =>
      channels.length === 0
        ? null
        : { path: origem, startSeconds, durationSeconds, channels: [...channels], maxPoints },
  )

  const spectrumChannels = derived((focus: DisplayTrace | null, reference: readonly number[]) => {
    if (!focus || !TIPOS[focus.tipo].espectral) return []
    const others = TIPOS[focus.tipo].referenciavel ? reference : []
    return [...new Set([...focus.origem, ...others])].sort((a, b) => a - b)
  })
  // By their numbers: every page of traces brings a new trace in focus.
  const spectrumRequestOf = derived((channels: string, startSeconds: number, durationSeconds: number) => {
    if (!channels) return null
    const indices = channels.split(' ').map(Number)
    return {
      path: origem,
      startSeconds,
      durationSeconds,
      channels: indices,
      maxPoints: everySample(indices.length),
    }
  })
  // By the trace's key, for the same reason.
  const seriesOf = derived(
    (
      window: SignalWindow | null,
      _key: string | undefined,
      montage: Montage,
      filters: DisplayFilters,
      reference: readonly number[],
    ) => {
      const focus = tracoFoco()
      if (!window || !focus) return null
      const scaleOf = (index: number) => unitScale(channels[index]!, tipos.get(index)!)
      return serieDoFoco(window, focus, montage, filters, reference, window.durationSeconds, scaleOf)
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
    referencia: reference,
    readChannels,
    corPorCanal: () => coloursOf(drawn()),
    tracos,
    tracesOf: (window) =>
      makeTraces(window, drawn(), reference(), getState().montagem, getState().filtros).tracos,
    tracoFoco,
    annotations,
    tiposDeEvento: () => typesOf(annotations(), idiomaDaTela()),
    eventosFiltrados: () => ofType(annotations(), getState().eventoTipo, idiomaDaTela()),
    tracesRequest() {
      const { start, windowSeconds, size, montagem, filtros } = getState()
      const shown = pointsAcross(size.width)
      const exact = montagem !== 'original' || algumFiltroAtivo(filtros)
      const points = exact ? Math.max(shown, everySample(drawn().length)) : shown
      return tracesRequestOf(readChannels(), start, windowSeconds, points)
    },
    spectrumRequest() {
      const { start, windowSeconds, mostrarEspectro } = getState()
      const channels = mostrarEspectro ? spectrumChannels(tracoFoco(), reference()) : []
      return spectrumRequestOf(channels.join(' '), start, windowSeconds)
    },
    serieEspectro() {
      const { spectrum, montagem, filtros } = getState()
      return seriesOf(spectrum.window, tracoFoco()?.chave, montagem, filtros, reference())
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

/**
 * As many as the back end answers at once. Filters, differences and spectra are only right for samples: of more than
 * these, the back end sends each bucket's lowest and highest, which belong to different moments.
 */
function everySample(channels: number): number {
  return clamp(Math.floor(600_000 / clamp(channels, 1, MAX_DRAWN_CHANNELS)), 512, 20_000)
}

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

/** The highest sampling rate among channels; 0 for none. */
export function taxaAquisicao(view: SignalView, indices = view.drawn()): number {
  const rates = indices.map((index) => view.recording.channels[index]!.samplingRate)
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
