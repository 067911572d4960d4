import { beforeEach, expect, test, vi } from 'vitest'
import type { Lumacrest } from '../../../bridge/lumacrest'
import {
  type SignalRecording,
  type SignalWindow,
  type SignalWindowRequest,
  samplesWithin,
} from '../../../shared/signals'
import { connectBridge, useStore } from '../../shell'
import { ajustarGanho, autoGain, irParaEvento, setLane, setSelection, stepWindow } from './moves'
import { followWindows, readEverySample } from './readings'
import { createSignalView, decimado, ganhoDe, type SignalView, traceByScale, traceGain } from './view'

const RATE = 256

function open({ count = 2, seconds = 100, markers = [] as number[], amplitudes = [1, 1] } = {}) {
  const channels = Array.from({ length: count }, (_, index) => ({
    label: `E${index}`,
    unit: 'uV',
    samplingRate: RATE,
    index,
    type: 'EEG',
  }))
  const annotations = markers.map((onset) => ({ onset, duration: 0, label: 'go' }))
  const recording = { channels, annotations, durationSeconds: seconds } as unknown as SignalRecording
  const view = createSignalView('/d/a.edf', { recording, origem: '/d/a.edf', conversao: null })
  view.setState({ traces: { window: answerTo(view, amplitudes), loading: false, error: null } })
  return view
}

function answerTo(view: SignalView, amplitudes = [1, 1]): SignalWindow {
  const { startSeconds, durationSeconds, channels, maxPoints } = view.tracesRequest()!
  const length = Math.min(durationSeconds * RATE, maxPoints)
  return {
    startSeconds,
    durationSeconds,
    samplingRate: length / durationSeconds,
    channels: channels.map((index) => {
      const data = new Float32Array(length).fill(0)
      data[0] = amplitudes[index] ?? 1
      return { index, label: `E${index}`, data, min: 0, max: 0 }
    }),
  }
}

beforeEach(() => useStore.setState({ toasts: [] }))

test('while pages are turned, one request is under way, and the next is for the newest page', async () => {
  const asked: { request: SignalWindowRequest; answer(): Promise<unknown> }[] = []
  const view = open()
  connectBridge({
    img: {
      signalWindow: (request: SignalWindowRequest) =>
        new Promise((resolve) => {
          const data = { ...answerTo(view), startSeconds: request.startSeconds }
          asked.push({ request, answer: () => Promise.resolve(resolve({ ok: true, data })) })
        }),
    },
  } as unknown as Lumacrest)
  const stop = followWindows(view)
  for (let page = 0; page < 3; page++) stepWindow(view, 1)
  expect(asked.map(({ request }) => request.startSeconds)).toEqual([0])
  await asked[0]!.answer()
  await vi.waitFor(() => expect(asked.map(({ request }) => request.startSeconds)).toEqual([0, 30]))
  await asked[1]!.answer()
  await vi.waitFor(() =>
    expect(view.getState().traces).toMatchObject({ loading: false, window: { startSeconds: 30 } }),
  )
  expect(asked).toHaveLength(2)
  stop()
})

test('samples of another file that took the place of the opened one are not shown under its names', async () => {
  const view = open()
  const { channels, ...window } = answerTo(view)
  const data = { ...window, channels: channels.map((channel) => ({ ...channel, label: 'ECG' })) }
  connectBridge({ img: { signalWindow: async () => ({ ok: true, data }) } } as unknown as Lumacrest)
  const stop = followWindows(view)
  await vi.waitFor(() =>
    expect(view.getState().traces).toMatchObject({ window: null, error: expect.stringContaining('mudou') }),
  )
  stop()
})

test('filters and montages work on samples, not on the extremes that are enough for the eye', () => {
  const view = open({ count: 30 })
  view.setState({ windowSeconds: 30 })
  const points = () => view.tracesRequest()!.maxPoints
  const thinned = () => {
    view.setState({ traces: { window: answerTo(view), loading: false, error: null } })
    return decimado(view)
  }
  expect([points(), thinned()]).toEqual([2400, true])
  view.setState(({ filtros }) => ({ filtros: { ...filtros, notch: 60 } }))
  expect([points(), thinned()]).toEqual([20_000, false])
  view.setState(({ filtros }) => ({ filtros: { ...filtros, notch: null }, montagem: 'bipolar' }))
  expect([points(), thinned()]).toEqual([20_000, false])
})

test('every marker can be reached, also those too near to an end to stand in the middle', () => {
  const view = open({ markers: [1, 2, 50, 97, 98] })
  const starts = [1, 1, 1, -1, -1, -1].map((direction) => {
    irParaEvento(view, direction as 1 | -1)
    return [view.getState().start, view.getState().visited?.onset]
  })
  expect(starts).toEqual([
    [45, 50],
    [90, 97],
    [90, 98],
    [90, 97],
    [45, 50],
    [0, 2],
  ])
  irParaEvento(view, -1)
  expect(useStore.getState().toasts).toEqual([])
  irParaEvento(view, -1)
  expect(useStore.getState().toasts).toHaveLength(1)
})

test('the scale fits the middle trace of its kind', () => {
  const view = open({ count: 4, amplitudes: [10, 20, 40, 80] })
  autoGain(view)
  expect(ganhoDe(view.getState(), 'EEG')).toBe(50)
  const flat = open({ count: 1, amplitudes: [0] })
  autoGain(flat)
  expect(ganhoDe(flat.getState(), 'EEG')).toBe(100)
  expect(useStore.getState().toasts).toHaveLength(1)
})

test('channels of one kind that measure different things have scales of their own', () => {
  const units = ['%', 'bpm', '%', '', 'uV', 'mV']
  const view = open({ count: 6, amplitudes: [6, 40, 6, 1, 200, 1] })
  view.recording.channels.forEach((channel, i) => {
    Object.assign(channel, { unit: units[i], type: i < 4 ? 'MISC' : 'EEG' })
  })
  const mixed = createSignalView('/d/a.edf', {
    recording: view.recording,
    origem: '/d/a.edf',
    conversao: null,
  })
  mixed.setState({ traces: view.getState().traces })
  const scales = () => Array.from(traceByScale(mixed), ([, trace]) => traceGain(mixed.getState(), trace))
  expect(scales()).toEqual([10, 100, 100, 100])
  mixed.setState({ tipoEscala: [...traceByScale(mixed).keys()][1]! })
  ajustarGanho(mixed, 0.5)
  expect(scales()).toEqual([10, 50, 100, 100])
  autoGain(mixed)
  expect(scales()).toEqual([10, 50, 2, 2000])
})

test('an export has every sample, in whatever pieces they come', async () => {
  const view = open({ count: 2, seconds: 100 })
  Object.assign(view.recording.channels[1]!, { samplingRate: 1 })
  const signalWindow = async ({
    startSeconds,
    durationSeconds,
    channels,
    maxPoints,
  }: SignalWindowRequest) => {
    const { samplingRate } = view.recording.channels[channels[0]!]!
    const { first, end } = samplesWithin(samplingRate, startSeconds, durationSeconds)
    if (end - first > maxPoints) throw new Error('Thinned')
    const data = Float32Array.from({ length: end - first }, (_, i) => first + i)
    return { ok: true, data: { channels: channels.map((index) => ({ index, label: `E${index}`, data })) } }
  }
  connectBridge({ img: { signalWindow } } as unknown as Lumacrest)
  view.setState(({ traces }) => ({
    traces: { ...traces, window: { ...traces.window!, startSeconds: 0.5, durationSeconds: 99.5 } },
  }))
  const [fast, slow] = view.tracesOf(await readEverySample(view))
  expect(fast).toMatchObject({ inicio: 0.5, taxa: RATE })
  expect(fast!.dados).toEqual(Float32Array.from({ length: 99.5 * RATE }, (_, i) => 128 + i))
  expect(slow).toMatchObject({ inicio: 0, taxa: 1, dados: Float32Array.from({ length: 100 }, (_, i) => i) })
})

test('a common average is that of all chosen channels, also of those without a trace', async () => {
  const view = open({ count: 300 })
  view.setState({ montagem: 'media-comum' })
  expect([view.referencia().length, view.referenceable.length]).toEqual([24, 300])
  setSelection(view, [...view.recording.channels.keys()])
  const asked: number[] = []
  connectBridge({
    img: {
      signalWindow: async ({ channels, ...span }: SignalWindowRequest) => {
        asked.push(channels.length)
        const data = (index: number) => new Float32Array(4).fill(index)
        const answered = channels.map((index) => ({ index, label: `E${index}`, data: data(index) }))
        return { ok: true, data: { ...span, channels: answered } }
      },
    },
  } as unknown as Lumacrest)
  const stop = followWindows(view)
  await vi.waitFor(() => expect(view.getState().traces.window?.channels).toHaveLength(300))
  stop()
  expect(asked).toEqual([128, 128, 44])
  expect(view.tracos().tracos).toHaveLength(64)
  expect(view.tracos().tracos[1]!.dados[0]).toBe(1 - 149.5)
})

test('at most 64 channels are drawn, in their order', () => {
  const view = open({ count: 70 })
  setSelection(
    view,
    Array.from({ length: 70 }, (_, i) => 69 - i),
  )
  expect(view.tracesRequest()!.channels).toEqual(Array.from({ length: 64 }, (_, i) => i))
  setSelection(view, [])
  expect(view.tracesRequest()).toBeNull()
  setLane(view, 1000)
  expect(view.getState().lane).toBe(180)
})

test('both haemoglobins of two optodes are drawn together, also when the file has them apart', () => {
  const channels = ['HBO', 'HBR'].flatMap((kind) =>
    Array.from({ length: 100 }, (_, i) => ({ label: `S${i}_D1 ${kind}`, type: `NIRS_${kind}` })),
  )
  const recording = { channels, annotations: [], durationSeconds: 9 } as unknown as SignalRecording
  const view = createSignalView('/d/a.snirf', { recording, origem: '/d/a.snirf', conversao: null })
  expect(view.drawn().slice(-4)).toEqual([10, 110, 11, 111])
  setSelection(view, [...channels.keys()])
  expect(view.drawn().slice(-4)).toEqual([30, 130, 31, 131])
})
