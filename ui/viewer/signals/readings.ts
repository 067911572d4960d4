import {
  type MontageLine,
  type SignalWindow,
  type SignalWindowRequest,
  samplesWithin,
} from '../../../shared/signals'
import { api, errorMessage, t, unwrap } from '../../shell'
import { marcadoresDaTabela } from './markers'
import { fitWithoutUnit } from './moves'
import { extremos } from './scale'
import { type AnnotationSet, MAX_POINTS, NOTHING_READ, type SignalView } from './view'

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
    if (!request) return view.setState({ traces: NOTHING_READ })
    reading = true
    const of = view.arrangement()
    const sign = setTimeout(
      () => view.setState(({ traces }) => ({ traces: { ...traces, loading: true } })),
      SIGN_AFTER_MS,
    )
    const answer = await read(() => readWindow(view, request))
    clearTimeout(sign)
    reading = false
    if (stopped) return
    view.setState({ traces: { ...answer, of } })
    fitWithoutUnit(view)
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
    if (!request) return view.setState({ spectrum: NOTHING_READ })
    const of = view.tracoFoco()!.chave
    timer = setTimeout(async () => {
      const answer = await read(() => readEverySample(view, request))
      if (request === last) view.setState({ spectrum: { ...answer, of } })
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

/** All samples of the lines of a montage, however few are enough to draw them. */
export async function readEverySample(view: SignalView, request: SignalWindowRequest): Promise<SignalWindow> {
  const { startSeconds, durationSeconds } = request
  const montage = request.montage!
  const rateOf = ({ index }: MontageLine) => view.recording.channels[index]!.samplingRate
  const pieces = new Map(montage.lines.map((line) => [line, [] as Float32Array[]]))
  // Pieces meet without a gap where samples begin: those of one rate at a time.
  for (const rate of new Set(montage.lines.map(rateOf))) {
    const lines = montage.lines.filter((line) => rateOf(line) === rate)
    const { first, end } = samplesWithin(rate, startSeconds, durationSeconds)
    // Of one length, or the last could be too short to be asked for.
    const count = Math.ceil((end - first) / MAX_POINTS)
    const placeOf = (piece: number) => first + Math.round((piece * (end - first)) / count)
    for (let piece = 0; piece < count; piece++) {
      const from = placeOf(piece)
      const window = await readWindow(view, {
        ...request,
        startSeconds: from / rate,
        durationSeconds: Math.max(LEAST_SECONDS, (placeOf(piece + 1) - from) / rate),
        montage: { ...montage, lines },
      })
      window.channels.forEach(({ data }, i) => {
        pieces.get(lines[i]!)!.push(data)
      })
    }
  }
  const channels = Array.from(pieces, ([{ index }, parts]) => {
    const data = joined(parts)
    return { index, label: view.recording.channels[index]!.label, data, ...extremos(data) }
  })
  const longest = Math.max(...channels.map(({ data }) => data.length))
  return { startSeconds, durationSeconds, samplingRate: longest / durationSeconds, channels }
}

/** The back end takes no shorter ones. */
const LEAST_SECONDS = 0.001

function joined(parts: Float32Array[]): Float32Array {
  const whole = new Float32Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

async function readWindow(view: SignalView, request: SignalWindowRequest): Promise<SignalWindow> {
  const window = unwrap(await api.img.signalWindow(request))
  // Another file in the place of the opened one: its samples would stand under the names of the first.
  const { channels } = view.recording
  if (window.channels.some(({ index, label }) => label !== channels[index]?.label)) {
    throw new Error(t('sinal.erro.arquivo_mudou'))
  }
  return window
}

async function read(work: () => Promise<SignalWindow>) {
  try {
    return { window: await work(), loading: false, error: null }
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
