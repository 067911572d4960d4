/*
 * Checks how channels become the lines of a montage and how samples become traces, on five small
 * channels that differ in kind and unit. `made` runs `arrange` and hands its lines to `montageOf`,
 * so a test sees the labels along with the factors that go into a request. Samples come in last,
 * when `construirTracos` joins them to lines that are already arranged.
 */
import { expect, test } from 'vitest'
import type { SignalChannel } from '../../../shared/signals'
import { t } from '../../shell'
import { FILTROS_DESLIGADOS } from './filters'
import type { ChannelKind } from './kinds'
import { arrange, construirTracos, type Montage, montageOf } from './traces'

/**
 * F3 is in mV among EEG channels in uV, so a line that combines it with another needs a factor of
 * 1000. EXG1 is MISC like SpO2, but in uV.
 */
const RECORDED: [label: string, kind: ChannelKind, unit: string][] = [
  ['Fp1', 'EEG', 'uV'],
  ['F3', 'EEG', 'mV'],
  ['SpO2', 'MISC', '%'],
  ['C3', 'EEG', 'uV'],
  ['EXG1', 'MISC', 'uV'],
]
const channels = RECORDED.map(
  ([label, , unit], index) => ({ label, index, unit, samplingRate: 100 }) as SignalChannel,
)
const kinds = new Map(RECORDED.map(([, kind], index) => [index, kind]))

function made(montagem: Montage, drawn: number[], averaged = [0, 1, 3], filters = FILTROS_DESLIGADOS) {
  const { lines, omitidos } = arrange(channels, kinds, { montagem, drawn, averaged }, t)
  return { lines, omitidos, montage: montageOf(channels, kinds, lines, averaged, filters) }
}

test('a common average only concerns the channels of the brain, in one unit', () => {
  const { lines, montage } = made('media-comum', [0, 1, 2])
  // F3 enters the average times 1000, and the average is divided by 1000 before it is taken from
  // F3. SpO2 isn't referenceable, so its line passes through as it was.
  expect(montage.lines).toMatchObject([
    { index: 0, less: { index: 'average', times: 1 } },
    { index: 1, less: { index: 'average', times: 1 / 1000 } },
    { index: 2, less: null },
  ])
  expect(montage.average).toEqual([0, 1, 3].map((index) => ({ index, times: index === 1 ? 1000 : 1 })))
  expect(lines.map(({ rotulo }) => rotulo.includes('–'))).toEqual([true, true, false])
  // Less itself, a single one would be flat.
  expect(made('media-comum', [0, 2], [0]).lines[0]).toMatchObject({ rotulo: 'Fp1', less: null })
})

test('what was recorded as a difference between two electrodes stays one in every montage', () => {
  const own = channels.map((channel, i) => ({
    ...channel,
    label: ['Fp1-F7', 'F7-T7', 'SpO2', 'Cz', 'Pz'][i]!,
  }))
  const all = new Map(kinds).set(4, 'EEG')
  for (const montagem of ['media-comum', 'bipolar'] as const) {
    const { lines } = arrange(own, all, { montagem, drawn: [0, 1, 3, 4], averaged: [3, 4] }, t)
    // Channels 0 and 1 pass through with `less` null. Bipolar makes one trace of Cz and Pz, three
    // in all; the common average keeps four.
    expect(lines.map(({ less }) => less !== null)).toEqual(
      montagem === 'bipolar' ? [false, false, true] : [false, false, true, true],
    )
  }
})

test('bipolar pairs are neighbours of one kind', () => {
  // F3 stands before SpO2 and C3 is last, so neither has a neighbour of its kind: both count as
  // omitted.
  const { lines, omitidos, montage } = made('bipolar', [0, 1, 2, 3])
  expect(lines).toMatchObject([
    { chave: 'b0-1', rotulo: 'Fp1–F3', origem: [0, 1], less: { index: 1, times: 1000 } },
    { chave: 'c2', rotulo: 'SpO2', less: null },
  ])
  expect([omitidos, montage.average]).toEqual([2, []])
})

test('filters are for electrodes, not for oxygen', () => {
  const { montage } = made('original', [0, 2, 4], [], { ...FILTROS_DESLIGADOS, passaAlta: 0.5 })
  expect(montage.lines.map(({ isFiltered }) => isFiltered)).toEqual([true, false, true])
})

test('the name of a pair leaves out what both channels share, unless it tells which way the difference goes', () => {
  const pairs = [
    ['EEG Fp1-REF', 'EEG F3-REF', 'Fp1–F3'],
    ['Fp1-A1', 'Fp2-A2', 'Fp1-A1–Fp2-A2'],
    ['C3-A1', 'C3-A2', 'C3-A1–C3-A2'],
    ['EEG C3-A1', 'EEG C4-A1', 'C3–C4'],
    ['POL LA1', 'POL LA2', 'LA1–LA2'],
    ['LA 1', 'LB 1', 'LA 1–LB 1'],
    ['C3', 'C3', 'C3–C3'],
    ['EEG', 'EEG Cz', 'EEG–EEG Cz'],
  ]
  // Labels after the second are blank, as only the first two channels are drawn.
  const named = (labels: string[]) => {
    const own = channels.map((channel, i) => ({ ...channel, label: labels[i] ?? '' }))
    return arrange(own, kinds, { montagem: 'bipolar', drawn: [0, 1], averaged: [] }, t).lines[0]!.rotulo
  }
  expect(pairs.map(([first, second]) => named([first!, second!]))).toEqual(pairs.map(([, , name]) => name))
})

test('samples find their traces, in whatever order they come', () => {
  const answered = [3, 0].map((index) => {
    return { index, label: RECORDED[index]![0], data: new Float32Array([index, index + 4]), min: 0, max: 0 }
  })
  // At 100 a second, 0.02 s holds two samples from number 100 on, hence `inicio` 1 and `taxa` 100.
  // The extremes come from the data, not from the zeros in the answer.
  const window = { startSeconds: 1, durationSeconds: 0.02, samplingRate: 100, channels: answered }
  expect(construirTracos(window, channels, made('original', [0, 3]).lines)).toMatchObject([
    { chave: 'c0', min: 0, max: 4, inicio: 1, taxa: 100 },
    { chave: 'c3', min: 3, max: 7 },
  ])
})
