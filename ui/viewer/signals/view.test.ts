/*
 * Exercises a signal view together with the moves and readings that act on it, without a back end.
 * `open` creates a view and `show` puts made-up samples into its state, as if a request had been
 * answered; tests of the reading itself connect a bridge whose `signalWindow` they control. Most
 * checks then change the state and look at what the view derives from it: requests, traces, scales
 * and the order of channels. The toasts live in a store that all tests share, so they are emptied
 * before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Lumacrest } from '../../../bridge/lumacrest'
import {
  type SignalRecording,
  type SignalWindow,
  type SignalWindowRequest,
  samplesWithin,
} from '../../../shared/signals'
import { connectBridge, useStore } from '../../shell'
import { FILTROS_DESLIGADOS } from './filters'
import {
  ajustarGanho,
  autoGain,
  fitWithoutUnit,
  irParaEvento,
  setLane,
  setSelection,
  stepWindow,
} from './moves'
import { followWindows, readEverySample } from './readings'
import {
  createSignalView,
  decimado,
  ganhoDe,
  MAX_POINTS,
  type SignalView,
  traceByScale,
  traceGain,
} from './view'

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
  show(view, amplitudes)
  return view
}

/**
 * `of` has to be the arrangement of this moment: labels and lines are made from it, not from what
 * is chosen later.
 */
function show(view: SignalView, amplitudes?: number[]) {
  const window = answerTo(view, amplitudes)
  view.setState({ traces: { window, of: view.arrangement(), loading: false, error: null } })
}

function answerTo(view: SignalView, amplitudes = [1, 1]): SignalWindow {
  const { startSeconds, durationSeconds, channels, maxPoints } = view.tracesRequest()!
  // Until the plot has a width, `maxPoints` is 2400. A window of 10 s has 2560 samples at 256 a
  // second, so it comes back with 2400 values, 240 a second, and counts as decimated.
  const length = Math.min(durationSeconds * RATE, maxPoints)
  return {
    startSeconds,
    durationSeconds,
    samplingRate: length / durationSeconds,
    channels: channels.map((index) => {
      const data = new Float32Array(length).fill(0)
      // A single spike on a flat line: the median stays 0, so the trace reaches exactly as far as
      // its amplitude.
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
          // Made when the request arrives, but handed over only when the test calls `answer`, so
          // the test decides how long a request is under way.
          const data = { ...answerTo(view), startSeconds: request.startSeconds }
          asked.push({ request, answer: () => Promise.resolve(resolve({ ok: true, data })) })
        }),
    },
  } as unknown as Lumacrest)
  const stop = followWindows(view)
  for (let page = 0; page < 3; page++) stepWindow(view, 1)
  // Three pages of 10 s were turned while the first request was open. Those at 10 and 20 are never
  // asked for; the next request goes straight to 30.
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
  // The bridge answers "ECG" where the recording has "E0" and "E1". The window that `open` had
  // shown must go as well, not just the new samples.
  await vi.waitFor(() =>
    expect(view.getState().traces).toMatchObject({ window: null, error: expect.stringContaining('mudou') }),
  )
  stop()
})

test('filters and montages are asked of the back end, which has every sample', () => {
  const view = open({ count: 30 })
  const montage = () => view.tracesRequest()!.montage
  // Without filters or differences the request carries no montage at all.
  expect([montage(), decimado(view)]).toEqual([undefined, true])
  view.setState(({ filtros }) => ({ filtros: { ...filtros, notch: 60 } }))
  expect(montage()).toMatchObject({ filters: { notch: 60 }, lines: { length: 24 } })
  // What is on the screen keeps the names that it was read under.
  view.setState({ filtros: FILTROS_DESLIGADOS, montagem: 'bipolar' })
  // The montage is bipolar by now, but `traces.of` still holds the arrangement that the samples
  // were read for. The label changes only once `show` brings a window of the new one.
  expect(view.tracos().tracos[0]!.rotulo).toBe('E0')
  expect(montage()!.lines[0]).toEqual({ index: 0, less: { index: 1, times: 1 }, isFiltered: false })
  show(view)
  expect(view.tracos().tracos[0]!.rotulo).toBe('E0–E1')
})

test('every marker can be reached, also those too near to an end to stand in the middle', () => {
  const view = open({ markers: [1, 2, 50, 97, 98] })
  const starts = [1, 1, 1, -1, -1, -1].map((direction) => {
    irParaEvento(view, direction as 1 | -1)
    return [view.getState().start, view.getState().visited?.onset]
  })
  // A marker is put in the middle, 5 s after the start, within the limits of 0 and 90: 50 gives
  // 45, 97 would give 92 and becomes 90, 2 would give -3 and becomes 0. Since 97 and 98 share the
  // start 90, only `visited` tells which of them comes next.
  expect(starts).toEqual([
    [45, 50],
    [90, 97],
    [90, 98],
    [90, 97],
    [45, 50],
    [0, 2],
  ])
  // This step still reaches the marker at 1 s. The one after it finds none and says so in a toast.
  irParaEvento(view, -1)
  expect(useStore.getState().toasts).toEqual([])
  irParaEvento(view, -1)
  expect(useStore.getState().toasts).toHaveLength(1)
})

test('a scored epoch is on one page, and so are those that follow', () => {
  const view = open({ markers: [0, 30, 60, 90], seconds: 600 })
  // `annotations()` sorts a copy of the list, but the markers in it are the recording's own
  // objects, so this changes the recording.
  for (const epoch of view.annotations()) Object.assign(epoch, { duration: 30 })
  view.setState({ windowSeconds: 30 })
  const starts = [() => irParaEvento(view, 1), () => stepWindow(view, 1), () => irParaEvento(view, 1)].map(
    (go) => {
      go()
      return view.getState().start
    },
  )
  // An epoch as long as the window starts with it, not 5 s later.
  expect(starts).toEqual([30, 60, 90])
  irParaEvento(view, -1)
  expect(view.getState().start).toBe(60)
  // One that is far longer than the window shows what came before it, too.
  view.setState({ windowSeconds: 10 })
  irParaEvento(view, 1)
  // The epoch at 90 lasts 30 s in a window of 10, so its onset goes to the middle: 90 - 5.
  expect(view.getState().start).toBe(85)
})

test('the scale fits the middle trace of its kind', () => {
  const view = open({ count: 4, amplitudes: [10, 20, 40, 80] })
  autoGain(view)
  // The spike of 80 may leave its lane; it must not flatten the other three.
  expect(ganhoDe(view.getState(), 'EEG')).toBe(50)
  const flat = open({ count: 1, amplitudes: [0] })
  autoGain(flat)
  // A flat trace gives nothing to fit, so the kind keeps its default and a toast tells why. The
  // fit before it raised none.
  expect(ganhoDe(flat.getState(), 'EEG')).toBe(100)
  expect(useStore.getState().toasts).toHaveLength(1)
})

test('channels of one kind that measure different things have scales of their own', () => {
  const units = ['%', 'bpm', '%', '', 'uV', 'mV']
  const view = open({ count: 6, amplitudes: [6, 40, 6, 1, 200, 1] })
  view.recording.channels.forEach((channel, i) => {
    Object.assign(channel, { unit: units[i], type: i < 4 ? 'MISC' : 'EEG' })
  })
  // Kinds are worked out once, when a view is created, so the changed units and types need a new
  // view.
  const mixed = createSignalView('/d/a.edf', {
    recording: view.recording,
    origem: '/d/a.edf',
    conversao: null,
  })
  // The samples are those of the first view, but the arrangement must be the new view's own.
  mixed.setState({ traces: { ...view.getState().traces, of: mixed.arrangement() } })
  const scales = () => Array.from(traceByScale(mixed), ([, trace]) => traceGain(mixed.getState(), trace))
  // In order of first appearance: "%", "bpm", the channel without a unit, and EEG. Both "%"
  // channels share one scale, and so do uV and mV.
  expect(scales()).toEqual([10, 100, 100, 100])
  // Once there is something to see.
  fitWithoutUnit(mixed)
  expect(scales()).toEqual([10, 100, 2, 100])
  mixed.setState({ tipoEscala: [...traceByScale(mixed).keys()][1]! })
  ajustarGanho(mixed, 0.5)
  expect(scales()).toEqual([10, 50, 2, 100])
  autoGain(mixed)
  // 1 mV counts as 1000 uV beside the trace of 200, and the scale is given in uV, the unit of the
  // first EEG trace.
  expect(scales()).toEqual([10, 50, 2, 2000])
})

test('an export has every sample, in whatever pieces they come', async () => {
  const view = open({ count: 2, seconds: 100 })
  Object.assign(view.recording.channels[1]!, { samplingRate: 1 })
  const signalWindow = async ({ startSeconds, durationSeconds, montage, maxPoints }: SignalWindowRequest) => {
    const { index } = montage!.lines[0]!
    const { first, end } = samplesWithin(
      view.recording.channels[index]!.samplingRate,
      startSeconds,
      durationSeconds,
    )
    // Refuses pieces that are too large, and a remainder too short to be a window.
    if (end - first > maxPoints || durationSeconds < 0.001) throw new Error('Refused')
    // Each value is its own sample number, so a gap or a repeat between two pieces shows in the
    // result.
    const data = Float32Array.from({ length: end - first }, (_, i) => first + i)
    return { ok: true, data: { channels: [{ index, label: `E${index}`, data }] } }
  }
  connectBridge({ img: { signalWindow } } as unknown as Lumacrest)
  // One sample more than two pieces hold.
  const seconds = (2 * MAX_POINTS + 1) / RATE
  view.setState(({ traces }) => ({
    traces: { ...traces, window: { ...traces.window!, startSeconds: 0.5, durationSeconds: seconds } },
  }))
  const [fast, slow] = view.tracesOf(await readEverySample(view, view.exportRequest()))
  expect(fast).toMatchObject({ inicio: 0.5, taxa: RATE })
  // 0.5 s at 256 a second is sample 128, and the numbers run on from there across the pieces.
  expect(fast!.dados).toEqual(Float32Array.from({ length: 2 * MAX_POINTS + 1 }, (_, i) => 128 + i))
  // At one sample a second, the one that covers 0.5 s was taken at 0. The window ends just after
  // 1563 s, so samples 0 to 1563 make 1564.
  expect(slow).toMatchObject({ inicio: 0, taxa: 1, dados: { length: Math.ceil(0.5 + seconds) } })
})

test('a common average is that of all chosen channels, also of those without a trace', () => {
  const view = open({ count: 300 })
  view.setState({ montagem: 'media-comum' })
  expect([view.referencia().length, view.referenceable.length]).toEqual([24, 300])
  setSelection(view, [...view.recording.channels.keys()])
  const { lines, average } = view.tracesRequest()!.montage!
  // The limit of 64 is one of drawing. The mean is taken over the whole selection, or it would
  // change with what fits on the screen.
  expect([lines.length, average.length]).toEqual([64, 300])
})

test('at most 64 channels are drawn, in their order', () => {
  const view = open({ count: 70 })
  setSelection(
    view,
    Array.from({ length: 70 }, (_, i) => 69 - i),
  )
  // Selected from 69 down to 0, yet drawn in the order of the file.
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
  // HBO has the indices 0 to 99 and HBR 100 to 199. The 24 channels selected at first are twelve
  // whole pairs, the last being 11 with 111; the limit of 64 likewise ends on a whole pair, 31
  // with 131.
  expect(view.drawn().slice(-4)).toEqual([10, 110, 11, 111])
  setSelection(view, [...channels.keys()])
  expect(view.drawn().slice(-4)).toEqual([30, 130, 31, 131])
})
