/*
 * Compares the spectra with those SciPy computes for the same samples, then checks the shortest
 * inputs that still give a result. The Python script runs once while the module loads, so if it
 * fails no test here runs.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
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
  // Without this a shorter result could pass, as the loop runs only over its own length.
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
  // Half-overlapping segments advance by 256, so 29 of them span 28 * 256 + 512 = 7680 samples.
  expect(found).toMatchObject({ picoFreq: 10, segmento: 512, segmentos: 29 })
  // A sine of 40 has a power of 800.
  expect(Math.abs(potenciaNaBanda(found, 8, 13) / 800 - 1)).toBeLessThan(0.01)

  const { valores, linhas, colunas, dbMin, dbMax, fMax } = espectrograma(scipy.samples, RATE, 260, 200)!
  // The rows are turned round because ours begin with the highest frequency.
  const theirs = scipy.spectrogram.toReversed().flat()
  // A segment of 512 has 257 bins, and the 200 asked for is capped at half the rate, 128.
  expect({ linhas, colunas, fMax }).toEqual({ linhas: 257, colunas: theirs.length / 257, fMax: 128 })
  // Decibels go back to power before comparing; they are stored in 32 bits, hence the wider
  // tolerance.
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
