import { execFileSync } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { SignalMontage } from '../../shared/signals'
import { dataOf } from '../app'
import { readRecordingWindow } from '.'
import { edfFile, int16 } from './fixture'

const folder = mkdtempSync(join(tmpdir(), 'filtered-'))
interface Found {
  name: string
  start: number
  seconds: number
  length: number
  high: number | null
  low: number | null
  notch: number | null
  extremes: [number, number][]
  every: number[][]
}
const found: Found[] = JSON.parse(
  execFileSync('/usr/bin/python3', [join(import.meta.dirname, 'filtered-recordings.py'), folder], {
    encoding: 'utf8',
    maxBuffer: 1e9,
  }),
)

const montage: Omit<SignalMontage, 'filters'> = {
  lines: [
    { index: 0, less: null, isFiltered: true },
    { index: 0, less: { index: 1, times: 1 }, isFiltered: true },
    { index: 3, less: { index: 'average', times: 1 }, isFiltered: true },
    { index: 2, less: null, isFiltered: false },
  ],
  average: [0, 1, 3].map((index) => ({ index, times: 1 })),
}

test('a filtered page is that stretch of the whole filtered recording', async () => {
  for (const { name, start, seconds, length, high, low, notch, extremes, every } of found) {
    const filters = { passaAlta: high, passaBaixa: low, notch }
    const asked = {
      path: join(folder, name),
      startSeconds: start,
      durationSeconds: seconds,
      channels: [0],
      montage: { ...montage, filters },
    }
    const whole = dataOf(await readRecordingWindow({ ...asked, maxPoints: 200_000 })).channels
    const drawn = dataOf(await readRecordingWindow({ ...asked, maxPoints: 800 })).channels
    const what = `${name} at ${start} s, from ${high} to ${low} Hz, without ${notch}`
    extremes.forEach(([lowest, highest], i) => {
      const { data } = whole[i]!
      expect(data.length, what).toBe(length)
      const step = Math.ceil(length / every[i]!.length)
      const off = every[i]!.map((value, k) => Math.abs(value - data[k * step]!))
      // What is drawn has the extremes of all samples.
      for (const { min, max } of [whole[i]!, drawn[i]!])
        off.push(Math.abs(min - lowest), Math.abs(max - highest))
      expect(Math.max(...off), what).toBeLessThan(0.002 * (highest - lowest) + 1e-3)
    })
  }
})

test('channels of different rates meet at the same moments', async () => {
  const path = join(folder, 'rates.edf')
  const signals = [
    { label: 'Fp1', perRecord: 4 },
    { label: 'C3', perRecord: 2 },
  ]
  writeFileSync(
    path,
    edfFile({ signals, records: [int16(10, 20, 30, 40, 2, 8), int16(50, 60, 70, 80, 4, 6)] }),
  )
  const average = [0, 1].map((index) => ({ index, times: 1 }))
  const lines = [0, 1].map((index) => ({
    index,
    less: { index: 'average' as const, times: 1 },
    isFiltered: false,
  }))
  const pair = { index: 1, less: { index: 0, times: 1 }, isFiltered: false }
  const filters = { passaAlta: null, passaBaixa: null, notch: null }
  const montage = { lines: [...lines, pair], average, filters }
  const asked = { path, startSeconds: 1, durationSeconds: 1, channels: [0], maxPoints: 100, montage }
  const { channels } = dataOf(await readRecordingWindow(asked))
  // The 16 bits stand for 100 µV.
  expect(channels.map(({ data }) => Array.from(data, (value) => Math.round(655.35 * value)))).toEqual([
    [23, 28, 32, 37],
    [-23, -32],
    [-46, -56, -64, -74],
  ])
})
