import {
  type SignalRecording,
  type SignalWindow,
  type SignalWindowRequest,
  samplesWithin,
} from '../../shared/signals'
import { numero, Refusal, t } from '../app'
import { MinMaxDecimator } from './decimator'
import type { SignalSource, WindowPlan } from './source'

const MAX_WINDOW_SAMPLES = 60_000_000
const MAX_CHANNELS_PER_WINDOW = 128
const MIN_POINTS = 32
const MAX_POINTS = 20_000

export type Span = Pick<SignalWindow, 'startSeconds' | 'durationSeconds'>

export async function readWindow(source: SignalSource, request: SignalWindowRequest): Promise<SignalWindow> {
  const span = chooseSpan(source.recording, request)
  const plans = planChannels(source.recording, request, span)
  await source.read(plans)
  return buildWindow(plans, span)
}

export function buildWindow(plans: WindowPlan<MinMaxDecimator>[], span: Span): SignalWindow {
  const channels = plans.map(({ index, label, decimator }) => ({ index, label, ...decimator.finish() }))
  const longest = Math.max(...channels.map(({ data }) => data.length))
  return { ...span, channels, samplingRate: longest / span.durationSeconds }
}

export function chooseSpan({ durationSeconds: total }: SignalRecording, request: SignalWindowRequest): Span {
  if (!(total > 0)) throw new Refusal('empty-recording', t('erro.sinal.registro_sem_amostras'))
  const { startSeconds } = request
  if (startSeconds >= total) {
    const times = { inicio: startSeconds.toFixed(3), total: total.toFixed(3) }
    throw new Refusal('window-out-of-range', t('erro.sinal.inicio_fora_do_registro', times))
  }
  return { startSeconds, durationSeconds: Math.min(request.durationSeconds, total - startSeconds) }
}

/** Each channel has the samples that its own rate puts into the span. */
function planChannels(
  recording: SignalRecording,
  request: SignalWindowRequest,
  span: Span,
): WindowPlan<MinMaxDecimator>[] {
  const maxPoints = Math.min(Math.max(request.maxPoints, MIN_POINTS), MAX_POINTS)
  const plans = chooseChannels(request.channels, recording.channels.length).map((index) => {
    const { label, type, samplingRate } = recording.channels[index]!
    const available = type === 'ANNOT' ? 0 : recording.sampleCountPerChannel[index]!
    const { first, end } = samplesWithin(samplingRate, span.startSeconds, span.durationSeconds)
    const startSample = Math.min(first, available)
    const count = Math.min(end, available) - startSample
    return { index, label, startSample, count, decimator: new MinMaxDecimator(count, maxPoints) }
  })
  const samples = plans.reduce((sum, { count }) => sum + count, 0)
  if (samples <= MAX_WINDOW_SAMPLES) return plans
  throw new Refusal('window-too-large', t('erro.sinal.janela_grande_demais', { amostras: numero(samples) }))
}

/** In the recording's order, each once. */
function chooseChannels(wanted: number[], available: number): number[] {
  const known = new Set(wanted.filter((index) => index < available))
  if (!known.size) throw new Refusal('no-channels', t('erro.sinal.nenhum_canal_selecionado'))
  return [...known].slice(0, MAX_CHANNELS_PER_WINDOW).sort((a, b) => a - b)
}
