import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type DisplayFilters, FILTROS_DESLIGADOS, filterChannels, filtrarParaExibicao } from './filters'
import { espectrograma, potenciaNaBanda, welch } from './spectrum'

const RATE = 256
const scipy: { samples: number[]; psd: number[]; spectrogram: number[][] } = JSON.parse(
  execFileSync('/usr/bin/python3', [join(import.meta.dirname, 'scipy-spectra.py')], {
    encoding: 'utf8',
    maxBuffer: 1e9,
  }),
)

/** The largest difference, as a share of the largest value. */
function difference(ours: ArrayLike<number>, theirs: ArrayLike<number>): number {
  expect(ours.length).toBe(theirs.length)
  let largest = 0
  let difference = 0
  for (let i = 0; i < ours.length; i++) {
    largest = Math.max(largest, Math.abs(theirs[i]!))
    difference = Math.max(difference, Math.abs(ours[i]! - theirs[i]!))
  }
  return difference / largest
}

test('spectra are those of scipy', () => {
  const found = welch(scipy.samples, RATE, 512)!
  expect(difference(found.psd, scipy.psd)).toBeLessThan(1e-9)
  expect(found).toMatchObject({ picoFreq: 10, segmento: 512, segmentos: 29 })
  // A sine of 40 has a power of 800.
  expect(Math.abs(potenciaNaBanda(found, 8, 13) / 800 - 1)).toBeLessThan(0.01)

  const { valores, linhas, colunas, dbMin, dbMax, fMax } = espectrograma(scipy.samples, RATE, 260, 200)!
  const theirs = scipy.spectrogram.toReversed().flat()
  expect({ linhas, colunas, fMax }).toEqual({ linhas: 257, colunas: theirs.length / 257, fMax: 128 })
  expect(
    difference(
      valores.map((decibels) => 10 ** (decibels / 10)),
      theirs,
    ),
  ).toBeLessThan(1e-5)
  expect(dbMin).toBeLessThan(dbMax)
})

test('what is too short for a spectrum has none', () => {
  const ramp = Float32Array.from({ length: 128 }, (_, i) => i)
  expect([63, 64].map((length) => welch(ramp.subarray(0, length), RATE, 512)?.segmentos)).toEqual([
    undefined,
    1,
  ])
  expect([127, 128].map((length) => espectrograma(ramp.subarray(0, length), RATE, 260, 60)?.linhas)).toEqual([
    undefined,
    expect.any(Number),
  ])
  expect(welch(ramp, 0, 512)).toBeNull()
})

const sine = (hz: number, amplitude: number, rate = RATE) =>
  Float32Array.from({ length: 30 * rate }, (_, i) => amplitude * Math.sin((2 * Math.PI * hz * i) / rate))
const sum = (...parts: Float32Array[]) =>
  parts[0]!.map((_, i) => parts.reduce((sum, part) => sum + part[i]!, 0))
const offset = sine(0, 0).fill(250)

// Each filter takes away what it should, and nothing else.
const cases: [name: string, Partial<DisplayFilters>, kept: Float32Array, removed: Float32Array][] = [
  ['high-pass', { passaAlta: 1 }, sine(10, 30), sum(offset, sine(0.2, 80))],
  ['low-pass', { passaBaixa: 40 }, sum(offset, sine(10, 30)), sine(70, 20)],
  ['notch', { notch: 60 }, sum(offset, sine(10, 30), sine(90, 8)), sum(sine(60, 20), sine(120, 10))],
]
test.each(cases)('the %s removes what it says', (_, filters, kept, removed) => {
  const filtered = filtrarParaExibicao(sum(kept, removed), RATE, { ...FILTROS_DESLIGADOS, ...filters })
  // The ends are mirrored, where a slow wave can't be told from a trend.
  const inner = (samples: Float32Array) => samples.subarray(5 * RATE, -5 * RATE)
  expect(difference(inner(filtered), inner(kept))).toBeLessThan(0.02)
})

test('channels that are filtered together don’t mix, whatever their lengths', () => {
  const filters = { passaAlta: 0.5, passaBaixa: 40, notch: 50 }
  const channels = [sine(3, 10), sine(11, 50, 100), sine(30, 90), sine(7, 5), new Float32Array([1, 2])]
  const rateOf = ({ length }: Float32Array) => length / 30
  const alone = channels.map((samples) => filtrarParaExibicao(samples, rateOf(samples), filters))
  const together = filterChannels(channels, rateOf, filters)
  together.forEach((samples, i) => {
    expect(difference(samples, alone[i]!)).toBeLessThan(1e-5)
  })
  expect(together[4]).toBe(channels[4])
})
