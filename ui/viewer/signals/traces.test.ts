import { expect, test } from 'vitest'
import type { SignalChannel, SignalWindow } from '../../../shared/signals'
import { t } from '../../shell'
import { FILTROS_DESLIGADOS } from './filters'
import type { ChannelKind } from './kinds'
import { construirTracos, type Montage, serieDoFoco } from './traces'

const RECORDED: [label: string, kind: ChannelKind, values: number[]][] = [
  ['Fp1', 'EEG', [10, 20, 30, 40]],
  ['F3', 'EEG', [2, 4, 6, 8]],
  ['ECG', 'ECG', [5, 5]],
  ['C3', 'EEG', [3, 9]],
]
const channels = RECORDED.map(
  ([label, , { length }], index) => ({ label, index, unit: 'uV', samplingRate: length / 2 }) as SignalChannel,
)
const kinds = new Map(RECORDED.map(([, kind], index) => [index, kind]))
// As converted recordings answer: in an order of their own.
const window: SignalWindow = {
  startSeconds: 0,
  durationSeconds: 2,
  samplingRate: 2,
  channels: RECORDED.map(([label, , values], index) => ({
    index,
    label,
    data: Float32Array.from(values),
    min: 0,
    max: 0,
  })).reverse(),
}

const build = (montage: Montage, drawn: number[]) =>
  construirTracos(window, channels, drawn, kinds, montage, FILTROS_DESLIGADOS, 2, t)

test('a common average only concerns the channels of the brain', () => {
  const { tracos } = build('media-comum', [0, 1, 2, 3])
  expect(tracos.map(({ chave, dados }) => [chave, ...dados])).toEqual([
    ['c0', 5, 11, 15, 21],
    ['c1', -3, -5, -9, -11],
    ['c2', 5, 5],
    // Half as many samples: each meets the average of its own time.
    ['c3', -2, -6],
  ])
  expect(tracos.map(({ rotulo }) => rotulo.includes('–'))).toEqual([true, true, false, true])
  expect(build('media-comum', [0, 2]).tracos[0]).toMatchObject({ rotulo: 'Fp1', min: 10, max: 40 })
})

test('bipolar pairs are neighbours of one kind', () => {
  const { tracos, omitidos } = build('bipolar', [0, 1, 2, 3])
  expect(tracos).toMatchObject([
    { chave: 'b0-1', rotulo: 'Fp1–F3', origem: [0, 1], dados: new Float32Array([8, 16, 24, 32]), taxa: 2 },
    { chave: 'c2', rotulo: 'ECG', taxa: 1 },
  ])
  expect(omitidos).toBe(2)
})

test('the name of a pair leaves out what both channels share', () => {
  const pairs = [
    ['EEG Fp1-REF', 'EEG F3-REF', 'Fp1–F3'],
    ['Fp1-A1', 'Fp2-A2', 'Fp1-A1–Fp2-A2'],
    ['POL LA1', 'POL LA2', 'LA1–LA2'],
    ['C3', 'C3', 'C3–C3'],
    ['EEG', 'EEG Cz', 'EEG–EEG Cz'],
  ]
  const named = (labels: string[]) =>
    construirTracos(
      window,
      channels.map((channel, i) => ({ ...channel, label: labels[i]! })),
      [0, 1],
      kinds,
      'bipolar',
      FILTROS_DESLIGADOS,
      2,
      t,
    ).tracos[0]!.rotulo
  expect(pairs.map(([first, second]) => named([first!, second!]))).toEqual(pairs.map(([, , name]) => name))
})

test('the spectrum is that of the trace on the screen, filtered like it', () => {
  const filters = { ...FILTROS_DESLIGADOS, passaBaixa: 5 }
  const data = (step: number) => Float32Array.from({ length: 64 }, (_, i) => (i * step) % 11)
  const longer = {
    ...window,
    channels: window.channels.map((one) => ({ ...one, data: data(one.index + 3) })),
  }
  for (const montage of ['original', 'media-comum', 'bipolar'] as const) {
    const [trace] = construirTracos(longer, channels, [0, 1], kinds, montage, filters, 2, t).tracos
    const series = serieDoFoco(longer, trace!, montage, filters, [0, 1], 2, () => 1)
    expect(series!.taxa).toBe(32)
    expect(Array.from(series!.dados)).toEqual(Array.from(trace!.dados, (value) => expect.closeTo(value, 4)))
  }
})

test('millivolts and microvolts meet in one unit', () => {
  const units = ['uV', 'mV', 'uV', 'uV']
  const mixed = channels.map((channel, i) => ({ ...channel, unit: units[i]! }))
  const of = (montage: Montage) =>
    construirTracos(window, mixed, [0, 1], kinds, montage, FILTROS_DESLIGADOS, 2, t).tracos
  expect(of('bipolar')[0]).toMatchObject({
    unidade: 'uV',
    dados: new Float32Array([-1990, -3980, -5970, -7960]),
  })
  expect(of('media-comum')[1]).toMatchObject({ unidade: 'mV', escala: 1000, min: expect.closeTo(0.995, 5) })
})
