import { type SignalWindow, type SignalWindowRequest, samplesWithin } from '../../../shared/signals'
import { api, errorMessage, t, unwrap } from '../../shell'
import { marcadoresDaTabela } from './markers'
import { extremos } from './scale'
import { type AnnotationSet, type Reading, type SignalView, shownWindow, taxaAquisicao } from './view'

/** A spectrum takes longer to work out than a page is looked at while somebody leafs. */
const SPECTRUM_DEBOUNCE_MS = 320

/** Keeps the view's samples those of the window that is looked at. Answers how to stop. */
export function followWindows(view: SignalView): () => void {
  const stops = [followTraces(view), followSpectrum(view)]
  return () => {
    for (const stop of stops) stop()
  }
}

/** Most pages are there before anybody could read that they are coming, and the sign would cost frames. */
const SIGN_AFTER_MS = 300

/**
 * One request at a time, and after each the newest: so a held arrow key shows every page that there is time for,
 * and the back end is never behind.
 */
function followTraces(view: SignalView): () => void {
  let last: SignalWindowRequest | null = null
  let reading = false
  let stopped = false
  const follow = async () => {
    if (reading || stopped) return
    const request = view.tracesRequest()
    if (request === last) return
    last = request
    if (!request) return view.setState({ traces: { window: null, loading: false, error: null } })
    reading = true
    const sign = setTimeout(
      () => view.setState(({ traces }) => ({ traces: { ...traces, loading: true } })),
      SIGN_AFTER_MS,
    )
    const traces = await read(view, request)
    clearTimeout(sign)
    reading = false
    if (!stopped) view.setState({ traces })
  }
  const unsubscribe = view.subscribe(follow)
  follow()
  return () => {
    stopped = true
    unsubscribe()
  }
}

/** Once nothing has changed for a while. An answer to an earlier question is dropped. */
function followSpectrum(view: SignalView): () => void {
  let last: SignalWindowRequest | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  const follow = () => {
    const request = view.spectrumRequest()
    if (request === last) return
    last = request
    clearTimeout(timer)
    if (!request) return view.setState({ spectrum: { window: null, loading: false, error: null } })
    timer = setTimeout(async () => {
      const spectrum = await read(view, request)
      if (request === last) view.setState({ spectrum })
    }, SPECTRUM_DEBOUNCE_MS)
    view.setState(({ spectrum }) => ({ spectrum: { ...spectrum, loading: true } }))
  }
  const unsubscribe = view.subscribe(follow)
  return () => {
    last = null
    clearTimeout(timer)
    unsubscribe()
  }
}

/** As many as every reader answers of a channel without leaving any out. */
const SAMPLES_AT_ONCE = 16_000

/** The drawn channels in the window on the screen, with all their samples, however few are enough to draw it. */
export async function readEverySample(view: SignalView): Promise<SignalWindow> {
  const { viewStart: startSeconds, viewDuration: durationSeconds } = shownWindow(view.getState())
  const { channels } = view.recording
  const rateOf = (index: number) => channels[index]!.samplingRate
  const pieces = new Map(view.readChannels().map((index) => [index, [] as Float32Array[]]))
  // Pieces meet without a gap where samples begin: those of one rate at a time.
  for (const rate of new Set(view.readChannels().map(rateOf))) {
    const { first, end } = samplesWithin(rate, startSeconds, durationSeconds)
    for (let from = first; from < end; from += SAMPLES_AT_ONCE) {
      const { window, error } = await read(view, {
        path: view.origem,
        startSeconds: from / rate,
        durationSeconds: Math.min(SAMPLES_AT_ONCE, end - from) / rate,
        channels: view.readChannels().filter((index) => rateOf(index) === rate),
        maxPoints: SAMPLES_AT_ONCE,
      })
      if (!window) throw new Error(error!)
      for (const { index, data } of window.channels) pieces.get(index)!.push(data)
    }
  }
  return {
    startSeconds,
    durationSeconds,
    samplingRate: taxaAquisicao(view),
    channels: Array.from(pieces, ([index, parts]) => {
      const data = joined(parts)
      return { index, label: channels[index]!.label, data, ...extremos(data) }
    }),
  }
}

function joined(parts: Float32Array[]): Float32Array {
  const whole = new Float32Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

/** The back end answers so many channels at once. */
const CHANNELS_AT_ONCE = 128

async function readWindow(request: SignalWindowRequest): Promise<SignalWindow> {
  const channels = request.channels.slice(0, CHANNELS_AT_ONCE)
  const window = unwrap(await api.img.signalWindow({ ...request, channels }))
  const others = request.channels.slice(CHANNELS_AT_ONCE)
  if (others.length === 0) return window
  const rest = await readWindow({ ...request, channels: others })
  return { ...window, channels: [...window.channels, ...rest.channels] }
}

async function read({ recording }: SignalView, request: SignalWindowRequest): Promise<Reading> {
  try {
    const window = await readWindow(request)
    // Another file in the place of the opened one: its samples would stand under the names of the first.
    const isOther = window.channels.some(({ index, label }) => label !== recording.channels[index]?.label)
    if (isOther) throw new Error(t('sinal.erro.arquivo_mudou'))
    return { window, loading: false, error: null }
  } catch (error) {
    return { window: null, loading: false, error: errorMessage(error) }
  }
}

const MAX_MARCACOES = 20_000

/** Lays the markers of a table over those of the recording. */
export async function carregarMarcacoes(view: SignalView, path: string) {
  const reading: AnnotationSet = { state: 'lendo' }
  view.setState({ marcacoes: reading })
  const marcacoes = await readMarkers(path).catch(
    (error): AnnotationSet => ({ state: 'falhou', path, reason: errorMessage(error) }),
  )
  // Another table may have been asked for since.
  if (view.getState().marcacoes === reading) view.setState({ marcacoes })
}

async function readMarkers(path: string): Promise<AnnotationSet> {
  const markers = marcadoresDaTabela(unwrap(await api.fs.readTable(path, MAX_MARCACOES)))
  if (!markers) throw new Error(t('sinal.marcacoes.sem_coluna_tempo'))
  return { state: 'lida', path, ...markers }
}

export function removerMarcacoes(view: SignalView) {
  view.setState({ marcacoes: { state: 'nenhuma' } })
}
