import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { SignalChannel } from '../../../shared/signals'
import { dataOf } from '../../app'
import { openRecording, readRecordingWindow } from '..'
import { edfFile, int16 } from '../fixture'

const folder = mkdtempSync(join(tmpdir(), 'light-'))

interface Found {
  names: string[]
  rate: number
  start: string
  samples: number[][]
  positions: number[][]
  stimuli: [onset: number, label: string][]
}
let found: Found

beforeAll(() => {
  const script = join(import.meta.dirname, 'snirf-files.py')
  found = JSON.parse(execFileSync('/usr/bin/python3', [script, folder], { encoding: 'utf8' }))
})

const open = async (name: string) => dataOf(await openRecording(join(folder, name)))

async function read(name: string, startSeconds = 0, durationSeconds = 100) {
  const path = join(folder, name)
  const channels = Array.from({ length: 8 }, (_, i) => i)
  return dataOf(await readRecordingWindow({ path, startSeconds, durationSeconds, channels, maxPoints: 4000 }))
}

test('a recording is what MNE finds in it', async () => {
  const recording = await open('light.snirf')
  expect(recording).toMatchObject({
    format: 'snirf',
    patient: 'sub-01',
    recording: 'fNIRS · SNIRF 1.1 · /nirs/data1',
    startDateTime: found.start,
    durationSeconds: 32,
  })
  const { channels, annotations } = recording
  expect(channels.map(({ label }) => label)).toEqual(
    found.names.map((name) => name.replace(/ 760$/, ' 760nm').replace(/ 850$/, ' 850.5nm')),
  )
  expect(channels.map(({ position }) => position)).toEqual(found.positions)
  expect(channels[0]).toMatchObject({ samplingRate: found.rate, unit: 'u.a.', type: 'NIRS_OD' })
  expect(annotations).toEqual([
    { onset: 1, duration: 2, label: 'Tapping = 2.5' },
    { onset: 2, duration: 3, label: 'Rest' },
    { onset: 4, duration: 2, label: 'Tapping' },
  ])
  expect(annotations.map(({ onset, label }) => [onset, label.split(' ')[0]])).toEqual(found.stimuli)
  const window = await read('light.snirf')
  const samples = window.channels.map(({ data }) => [0, 137, 399].map((i) => data[i]!))
  expect(samples).toEqual(found.samples.map((channel) => channel.map(Math.fround)))
  const part = await read('light.snirf', 10, 2)
  expect(part.channels[5]!.data).toEqual(window.channels[5]!.data.slice(125, 150))
})

test('the same recording in its other form is the same', async () => {
  const [{ channels, ...first }, other] = [await open('light.snirf'), await open('arrays.snirf')]
  const tenfold = ({ position, ...channel }: SignalChannel) => ({
    ...channel,
    position: position!.map((at) => at * 10),
  })
  expect(other.channels).toEqual(channels.map(tenfold))
  expect(other.durationSeconds).toBe(first.durationSeconds)
  expect(await read('arrays.snirf', 10, 2)).toEqual(await read('light.snirf', 10, 2))
  // Some programs store every table turned, also that of the times.
  expect((await open('turned.snirf')).durationSeconds).toBe(first.durationSeconds)
})

test('markers stand at the samples of their moment, whatever the recorder’s clock showed', async () => {
  const first = await open('light.snirf')
  for (const name of ['arrays.snirf', 'late.snirf', 'paused.snirf']) {
    const { annotations, channels, durationSeconds } = await open(name)
    expect([channels[0]!.samplingRate, durationSeconds], name).toEqual([
      expect.closeTo(found.rate, 9),
      expect.closeTo(32, 9),
    ])
    const pause = { onset: 2.4, duration: 0, label: expect.stringContaining('60') }
    const [before, after] = [first.annotations.slice(0, 2), first.annotations.slice(2)]
    expect(annotations, name).toEqual([...before, ...(name === 'paused.snirf' ? [pause] : []), ...after])
  }
})

test('times may be rounded until most neighbours are equal', async () => {
  const first = await open('light.snirf')
  for (const [name, pauses] of [
    ['rounded.snirf', 0],
    ['rounded-paused.snirf', 1],
  ] as const) {
    const { annotations, channels } = await open(name)
    expect(Math.abs(channels[0]!.samplingRate / found.rate - 1), name).toBeLessThan(0.005)
    const [marks, others] = [0, 1].map((own) =>
      annotations.filter(({ label }) => Number(/pausa/i.test(label)) === own),
    )
    expect(others, name).toHaveLength(pauses)
    marks!.forEach(({ onset }, i) => {
      expect(Math.abs(onset - first.annotations[i]!.onset), name).toBeLessThan(0.3)
    })
  }
})

test('blood is told apart by its colour, in units that can be read', async () => {
  const raw = (await read('light.snirf')).channels[0]!.data
  for (const name of ['blood.snirf', 'unitless.snirf']) {
    const { channels } = await open(name)
    expect(channels.slice(0, 2)).toMatchObject([
      { label: 'S1_D1 HbO', type: 'NIRS_HBO', unit: 'µM' },
      { label: 'S1_D1 HbR', type: 'NIRS_HBR', unit: 'µM' },
    ])
    expect((await read(name)).channels[0]!.data[7]).toBeCloseTo(raw[7]! * 1e6, -1)
  }
  expect((await open('responses.snirf')).channels.slice(0, 2)).toMatchObject([
    { label: 'S1_D1 HRF HbO', type: 'NIRS_HBO' },
    { label: 'red_D1 HRF HbR', type: 'NIRS_HBR' },
  ])
  expect((await open('absorbed.snirf')).channels[0]).toMatchObject({ label: 'S1_D1 dOD', unit: 'DO' })
})

test('a file that took the place of a recording in another format is read as what it is', async () => {
  const place = join(folder, 'night.edf')
  const electric = edfFile({ signals: [{ label: 'Cz', perRecord: 2 }], records: [int16(-32768, 32767)] })
  const light = readFileSync(join(folder, 'light.snirf'))
  const labels = async () => (await read('night.edf')).channels.map(({ label }) => label)
  const lightLabels = (await open('light.snirf')).channels.map(({ label }) => label)
  for (const [content, expected] of [
    [electric, ['Cz']],
    [light, lightLabels],
    [electric, ['Cz']],
  ] as const) {
    writeFileSync(place, content)
    expect(await labels()).toEqual(expected)
    expect(await labels()).toEqual(expected)
  }
})

test('a file of another name opens when it holds a recording, and each fault has its sentence', async () => {
  copyFileSync(join(folder, 'light.snirf'), join(folder, 'light.h5'))
  expect(await open('light.h5')).toMatchObject({ format: 'snirf' })
  copyFileSync(join(folder, 'no-nirs.snirf'), join(folder, 'other.h5'))
  writeFileSync(join(folder, 'cut.snirf'), readFileSync(join(folder, 'light.snirf')).subarray(0, 3000))
  writeFileSync(join(folder, 'text.snirf'), 'no recording at all')
  const cases: [name: string, code: string][] = [
    ['other.h5', 'unknown-format'],
    ['no-nirs.snirf', 'not-snirf'],
    ['text.snirf', 'not-snirf'],
    ['cut.snirf', 'not-snirf'],
    ['no-data.snirf', 'snirf-no-data'],
    ['no-series.snirf', 'snirf-no-series'],
    ['no-list.snirf', 'snirf-no-channels'],
    ['one-channel-less.snirf', 'snirf-shape-mismatch'],
    ['no-time.snirf', 'snirf-no-time'],
    ['no-step.snirf', 'snirf-bad-time'],
  ]
  for (const [name, code] of cases) {
    expect(await openRecording(join(folder, name)), name).toMatchObject({ ok: false, code })
  }
})
