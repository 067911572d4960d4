/*
 * Checks the reading of recordings from outside: a Python script fills a temporary folder with
 * files, the tests add small ones of their own, and openRecording and readRecordingWindow are
 * asked about them by path. Expected values come from a second script, whose name points to MNE,
 * or are worked out by hand from samples written here. The folder is shared by the whole run, and
 * some tests replace or rename files in it, so a name may stand for other content further down.
 * Refusals come back as answers with a code, which the tests compare; the helper that unwraps
 * answers throws instead.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, renameSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import * as files from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import type { IpcResult } from '../../shared/result'
import { edfFile, int16, notes } from './fixture'
import { openRecording, readRecordingWindow } from './index'

// With spy the real functions still run, but their calls are recorded. The test that counts opened
// files rests on this.
vi.mock('node:fs/promises', { spy: true })

const folder = mkdtempSync(join(tmpdir(), 'recordings-'))

/**
 * A script that exits with an error throws here and so fails the test. The samples come back as
 * JSON on standard output, hence room for 64 MiB, far beyond the default of Node.
 */
const python = (script: string, args: string[], cwd: string) =>
  execFileSync('/usr/bin/python3', [script, ...args], { cwd, encoding: 'utf8', maxBuffer: 2 ** 26 })

// The working directory is relative, so the tests must be started from where r-library/tests can
// be found. Files that are opened below without being written there, such as paused.edf, have to
// be in the folder after this.
beforeAll(() => {
  python('signals.py', [folder], 'r-library/tests')
})

/**
 * Replaces a file of the same name. A folder within the name must exist already.
 */
const write = (name: string, content: Buffer | string): string => {
  const path = join(folder, name)
  writeFileSync(path, content)
  return path
}

/**
 * Throws the refusal's own sentence, so that a test which expected success shows why there was
 * none.
 */
const data = <T>(answer: IpcResult<T>): T => {
  if (!answer.ok) throw new Error(answer.error)
  return answer.data
}

const open = async (name: string) => data(await openRecording(join(folder, name)))

/** A window of all channels but those of annotations, undecimated where it has at most 20,000 samples. */
const read = async (name: string, startSeconds: number, durationSeconds: number, maxPoints = 20_000) => {
  // Opens the recording first to learn its channels, so one call here is an opening and a window.
  // Channels are asked for by their index in the file, which differs from their place in the list
  // once annotations are left out.
  const path = join(folder, name)
  const { channels } = await open(name)
  const shown = channels.filter(({ type }) => type !== 'ANNOT').map(({ index }) => index)
  return data(await readRecordingWindow({ path, startSeconds, durationSeconds, channels: shown, maxPoints }))
}

/**
 * What the script prints for one recording. Windows are bounded by sample numbers, not seconds,
 * and their volts are listed by channel, then by sample.
 */
interface Found {
  rate: number
  start: string
  samples: number
  names: string[]
  markers: [onset: number, duration: number, label: string][]
  windows: [start: number, end: number, volts: number[][]][]
}

test('recordings are what MNE finds in them, in any window', async () => {
  const names = 'plain.edf wide.bdf late.edf whole.vhdr float.vhdr bands.vhdr repouso.edf'.split(' ')
  const found: Record<string, Found> = JSON.parse(
    python(join(import.meta.dirname, 'mne-recordings.py'), names, folder),
  )
  // The script gives volts, the recording its own unit: 0.00005 V must be found as 50 µV. A unit
  // missing here makes the product NaN, and the comparison fails.
  const perVolt: Record<string, number> = { uV: 1e6, µV: 1e6, mV: 1e3 }
  for (const name of names) {
    // Taking the other fields out leaves the names alone in expected.
    const { rate, start, samples, markers, windows, ...expected } = found[name]!
    const recording = await open(name)
    const channels = recording.channels.filter(({ type }) => type !== 'ANNOT')
    expect(recording.startDateTime, name).toBe(start)
    expect(channels.map(({ label }) => label)).toEqual(expected.names)
    expect(channels.map(({ samplingRate }) => samplingRate)).toEqual(channels.map(() => rate))
    expect(recording.durationSeconds).toBeCloseTo(samples / rate)
    // A duration of one sample or less is expected as 0: at 200 Hz, 0.005 s is a single sample.
    // For BrainVision just the part of the label before the slash has to occur, as the two readers
    // may word the rest differently.
    expect(recording.annotations.map(({ onset, duration, label }) => [onset, duration, label])).toEqual(
      markers.map(([onset, duration, label]) => [
        expect.closeTo(onset, 5),
        duration * rate > 1 ? expect.closeTo(duration, 5) : 0,
        name.endsWith('vhdr') ? expect.stringContaining(label.split('/')[0]!) : label,
      ]),
    )
    // Bounds become seconds by the rate: samples 512 to 768 at 256 Hz are one second from 2 s on.
    for (const [first, end, volts] of windows) {
      const window = await read(name, first / rate, (end - first) / rate)
      for (const [i, { data, min, max }] of window.channels.entries()) {
        // Both lists leave out annotations, so the same position means the same channel.
        const values = volts[i]!.map((value) => value * perVolt[channels[i]!.unit]!)
        // The loop below runs over what was read; without this check, samples missing at the end
        // would go unnoticed.
        expect(data).toHaveLength(values.length)
        for (const [k, value] of data.entries()) expect(value).toBeCloseTo(values[k]!, 2)
        expect([min, max]).toEqual(
          [Math.min(...values), Math.max(...values)].map((value) => expect.closeTo(value, 4)),
        )
      }
    }
  }
})

test('after a pause, markers stand beside their samples', async () => {
  const { annotations, durationSeconds } = await open('paused.edf')
  // Counts recorded seconds, without the pause of ten: 13.75 s on the recorder's clock becomes
  // 3.75 s here.
  expect(durationSeconds).toBe(6)
  // Written at 13.75 s; the fourth record ran from 13 to 14 s.
  expect(annotations).toEqual([
    { onset: 3, duration: 0, label: 'Pausa de 10 s' },
    { onset: 3.75, duration: 2, label: 'Fuso' },
  ])
})

/**
 * Twenty samples of two bytes are the 40 bytes each note is made to fill. Records must hold
 * exactly what is declared here, or later ones would be read from the wrong place.
 */
const withNotes = [
  { label: 'Cz', perRecord: 1 },
  { label: 'EDF Annotations', perRecord: 20 },
]

test('a long night keeps its last marker; of too many, a notice tells where they end', async () => {
  // Each record begins with its own time, and one in so many also has a marker. With 40,001
  // records and one in 4000, markers stand at 0, 4000 and so on to 40,000: eleven, the last in the
  // very last record.
  const night = (count: number, every: number) =>
    Array.from({ length: count }, (_, i) =>
      Buffer.concat([int16(i), notes(40, `+${i}\x14`, ...(i % every ? [] : [`+${i}\x14Sleep stage N2`]))]),
    )
  write('night.edf', edfFile({ signals: withNotes, records: night(40_001, 4000) }))
  const { annotations, avisos } = await open('night.edf')
  expect([annotations.length, annotations.at(-1), avisos]).toEqual([
    11,
    { onset: 40_000, duration: 0, label: 'Sleep stage N2' },
    undefined,
  ])
  // Here each of 6000 records has a marker, and 5000 are kept. They run from 0 to 4999 s, which is
  // the time the notice has to name.
  write('crowded.edf', edfFile({ signals: withNotes, records: night(6000, 1) }))
  const crowded = await open('crowded.edf')
  expect([crowded.annotations.length, crowded.avisos]).toEqual([5000, [expect.stringContaining('4.999 s')]])
})

test('notes in Latin-1 keep their accents', async () => {
  // Written byte by byte as Latin-1, where ã and à take one byte each. Those bytes are not valid
  // UTF-8 before the letters that follow, so decoding as UTF-8 would lose them.
  const note = Buffer.alloc(40)
  note.write('+0\x14\x14\0+0.5\x14Convulsão à direita\x14', 'latin1')
  write('accents.edf', edfFile({ signals: withNotes, records: [Buffer.concat([int16(0), note])] }))
  expect((await open('accents.edf')).annotations).toMatchObject([{ label: 'Convulsão à direita' }])
})

test('records too large for reading whole give the same', async () => {
  const ramp = Array.from({ length: 50_000 }, (_, i) => i - 25_000)
  // A record takes 100,044 bytes, nearly all for the fast channel. The two samples of the slow one
  // carry the number passed in, so a value tells which record it came from.
  const record = (i: number) =>
    Buffer.concat([int16(...ramp), int16(i, i + 1), notes(40, `+${i}\x14`, `+${i}.5\x14S${i}`)])
  const signals = [
    { label: 'Fast', perRecord: 50_000 },
    { label: 'EEG Cz', perRecord: 2 },
    { label: 'EDF Annotations', perRecord: 20 },
  ]
  write('wide.edf', edfFile({ signals, records: Array.from({ length: 40 }, (_, i) => record(1000 * i)) }))
  const { annotations } = await open('wide.edf')
  expect(annotations).toHaveLength(40)
  // At two samples a second, 17.5 s is the second sample of record 17. Two seconds from there give
  // 17,001, then both of record 18, then the first of record 19, though the times noted in the
  // records lie 1000 s apart.
  const request = { path: join(folder, 'wide.edf'), startSeconds: 17.5, durationSeconds: 2, maxPoints: 100 }
  const { channels } = data(await readRecordingWindow({ ...request, channels: [1] }))
  // The fixture spreads the 16-bit range over 0 to 100, so 17,001 becomes about 75.94.
  const physical = (value: number) => expect.closeTo(((value + 32768) * 100) / 65535, 4)
  expect([...channels[0]!.data]).toEqual([17_001, 18_000, 18_001, 19_000].map(physical))
})

test('a file that took the place of another is read anew, markers included', async () => {
  const signals = [{ label: 'Cz', perRecord: 2 }]
  const place = join(folder, 'same.edf')
  // Renaming puts a new file at the old path in one step. The set times differ each time, since
  // the first and third contents have the same length and size could not tell them apart.
  const put = (content: Buffer, seconds: number) => {
    const next = write('next.edf', content)
    utimesSync(next, seconds, seconds)
    renameSync(next, place)
  }
  const request = { path: place, startSeconds: 0, durationSeconds: 1, channels: [0], maxPoints: 100 }
  put(edfFile({ signals, records: [int16(-32768, 32767)] }), 1)
  expect(data(await readRecordingWindow(request)).channels[0]!.data).toEqual(Float32Array.of(0, 100))
  // A hundred bytes are less than the fixed header of 256. The refusal must not outlast the file
  // either: the next one at this path is read normally.
  put(Buffer.alloc(100), 2)
  expect(await openRecording(place)).toMatchObject({ ok: false, code: 'corrupt-header' })
  put(edfFile({ signals, records: [int16(32767, -32768)] }), 3)
  expect(data(await readRecordingWindow(request)).channels[0]!.data).toEqual(Float32Array.of(100, 0))

  // Opened first so that the recording is already known; then the marker file alone changes, and
  // the header stays as it was.
  await open('whole.vhdr')
  write(
    'whole.vmrk',
    '[Marker Infos]\nMk1=Comment,A\\1B,257,1,0\nMk2=New Segment,,0,1,0,20210304102030000000',
  )
  // Marker positions count from 1, so 257 lies 256 samples in, which is one second. In the marker
  // file \1 stands for a comma, and the new segment gives the starting time without becoming an
  // annotation.
  expect(await open('whole.vhdr')).toMatchObject({
    annotations: [{ onset: 1, duration: 0, label: 'Comment/A,B' }],
    startDateTime: '2021-03-04T10:20:30',
  })
})

test('a further window opens no file and looks at each of the recording once', async () => {
  // Both counts run on from test to test, so just the difference between two readings means
  // something.
  const calls = () => [vi.mocked(files.open).mock.calls.length, vi.mocked(files.stat).mock.calls.length]
  for (const [name, count] of [
    ['plain.edf', 1],
    ['whole.eeg', 3],
  ] as const) {
    // This first window may open files; the counts are taken after it. The next may open none and
    // has one look for plain.edf, three for the BrainVision recording of header, markers and
    // samples.
    await read(name, 0, 1)
    const [opened, looked] = calls()
    const request = { path: join(folder, name), startSeconds: 1, durationSeconds: 1, maxPoints: 100 }
    data(await readRecordingWindow({ ...request, channels: [0] }))
    expect(calls()).toEqual([opened, looked! + count])
  }
  // Asked for by its samples, a recording still needs its header.
  renameSync(join(folder, 'whole.vhdr'), join(folder, 'away.vhdr'))
  // The recording is known from the windows above, yet with its header moved away it must be
  // refused and not answered from memory.
  expect(await openRecording(join(folder, 'whole.eeg'))).toMatchObject({ code: 'brainvision-missing-header' })
  renameSync(join(folder, 'away.vhdr'), join(folder, 'whole.vhdr'))
})

/** Two channels with the samples 1, 2, 3 and 4, 5, 6. */
const brainVision = (name: string, { infos = '', more = '', bytes = int16(1, 4, 2, 5, 3, 6) }) => {
  // The interval is in microseconds with a decimal comma: 1953.125 of them make 512 Hz. What a
  // case adds comes after these lines, so it can give a key such as NumberOfChannels again with
  // another value.
  const common = `NumberOfChannels=2\nSamplingInterval=1953,125\n${infos}`
  // Just the first channel is described, with 0.5 µV a step; the second has to get its name, unit
  // and a step of 1 by default. No DataFile is named, so the samples are looked for beside the
  // header. The µ is a single Latin-1 byte.
  write(
    `${name}.vhdr`,
    Buffer.from(`[Common Infos]\n${common}\n${more}\n[Channel Infos]\nCh1=Fp1,,0.5,\xb5V`, 'latin1'),
  )
  // Empty bytes mean no file of samples.
  if (bytes.length) write(`${name}.eeg`, bytes)
  return `${name}.vhdr`
}

// In the cut-short case each channel should have four points, but six samples of eight are there,
// which makes three for each. The first channel's block is 1, 2, 3, 7, and the 7 falls outside;
// the second starts after it and ends early with 4 and 5.
test.each([
  [
    'multiplexed',
    {},
    [
      [0.5, 1, 1.5],
      [4, 5, 6],
    ],
  ],
  [
    'big-endian',
    {
      more: '[Binary Infos]\nBinaryFormat=int 16\nUseBigEndianOrder=YES',
      bytes: int16(1, 4, 2, 5, 3, 6).swap16(),
    },
    [
      [0.5, 1, 1.5],
      [4, 5, 6],
    ],
  ],
  [
    'cut-short',
    { infos: 'DataOrientation=VECTORIZED\nDataPoints=4', bytes: int16(1, 2, 3, 7, 4, 5) },
    [
      [0.5, 1, 1.5],
      [4, 5],
    ],
  ],
])('BrainVision, %s', async (name, parts, expected) => {
  const { channels } = await open(brainVision(name, parts))
  expect(channels).toMatchObject([
    { label: 'Fp1', unit: 'µV', samplingRate: 512, type: 'EEG' },
    { label: 'Ch2', unit: 'µV', type: 'EEG' },
  ])
  // A second would be 512 samples, so the window also has to stop where the recording does.
  const window = await read(`${name}.vhdr`, 0, 1)
  expect(window.channels.map(({ data }) => [...data])).toEqual(expected)
})

test('decimal commas are read as they are meant, and samples may lie in a folder below', async () => {
  expect(await read('comma.edf', 2, 3)).toEqual(await read('plain.edf', 2, 3))
  const { channels } = await read('below.vhdr', 0, 1)
  // Samples are 32-bit floats: 0.1 comes back as the nearest of those, which is not the 0.1 of
  // JavaScript.
  expect(channels.map(({ data }) => data[0])).toEqual([0.1, 0.5, 2].map(Math.fround))
})

test('what cannot be read is refused with its reason', async () => {
  const signals = [{ label: 'Cz', perRecord: 2 }]
  const whole = edfFile({ signals, records: [int16(1, 2)] })
  // Fields are replaced by their byte offset in the header: 244 is the duration of a record, 252
  // the number of signals. With one signal the header takes 512 bytes and the record 4, so a cut
  // at 514 leaves no whole record.
  const damaged = (fields: Record<number, string>) => edfFile({ signals, records: [int16(1, 2)], fields })
  // Null means that nothing is written in the loop: the file is meant to be missing, or is there
  // already. Calls of brainVision write theirs while this list is being built. The 76.3 MB of
  // vast.edf are 40 million samples of two bytes.
  const files: [name: string, content: Buffer | null, code: string, sentence?: RegExp][] = [
    ['short.edf', whole.subarray(0, 255), 'corrupt-header'],
    ['none.edf', damaged({ 252: '0   ' }), 'corrupt-header', /inválido \("0"\)/],
    ['many.edf', damaged({ 252: '4097' }), 'corrupt-header', /inválido \("4097"\)/],
    ['blank.edf', damaged({ 252: '    ' }), 'corrupt-header', /não informa o número/],
    ['still.edf', damaged({ 244: '0' }), 'corrupt-header', /duração/],
    ['described.edf', whole.subarray(0, 400), 'corrupt-header', /descrição/],
    [
      'stages.edf',
      edfFile({
        signals: [{ label: 'EDF Annotations', perRecord: 20 }],
        records: [notes(40, '+0\x1530\x14Sleep stage W')],
        fields: { 244: '0' },
      }),
      'annotations-only',
      /só traz anotações/,
    ],
    [
      'empty-signals.edf',
      edfFile({ signals: [{ label: 'Cz', perRecord: 0 }], records: [] }),
      'corrupt-header',
    ],
    [
      'vast.edf',
      edfFile({ signals: [{ label: 'Cz', perRecord: 4e7 }], records: [] }),
      'record-too-large',
      /76\.3 MB/,
    ],
    ['header.edf', whole.subarray(0, 514), 'no-records'],
    ['nothing.edf', Buffer.alloc(0), 'empty-file'],
    ['lost.edf', null, 'not-found'],
    ['lost.set', null, 'needs-conversion', /EEGLAB \(\.set\/\.fdt\)/],
    ['table.xyz', Buffer.alloc(9), 'unknown-format', /\.xyz/],
    ['.edf', whole, 'unknown-format'],
    ['alone.eeg', Buffer.alloc(9), 'brainvision-missing-header'],
    [brainVision('ascii', { infos: 'DataFormat=ASCII' }), null, 'unsupported-brainvision', /ASCII/],
    [brainVision('doubles', { infos: 'BinaryFormat=FLOAT_64' }), null, 'unsupported-brainvision', /FLOAT_64/],
    [brainVision('fewer', { infos: 'NumberOfChannels=0' }), null, 'corrupt-header'],
    [brainVision('timeless', { infos: 'SamplingInterval=' }), null, 'corrupt-header'],
    ['comma.vhdr', null, 'corrupt-header', /Fp1,,0,1,.*vírgula decimal/],
    [brainVision('frame', { bytes: int16(1) }), null, 'corrupt-data'],
    [
      brainVision('away', { infos: `DataFile=${process.execPath}`, bytes: Buffer.alloc(0) }),
      null,
      'brainvision-missing-data',
    ],
  ]
  for (const [name, content, code, sentence = /./] of files) {
    // An empty buffer is truthy, so nothing.edf is written, with no bytes.
    if (content) write(name, content)
    const answer = await openRecording(join(folder, name))
    // The name stands on both sides so that a failure tells which case it was.
    expect([name, answer]).toEqual([name, { ok: false, code, error: expect.stringMatching(sentence) }])
  }
  if (process.platform === 'win32') return
  // Opening a pipe that nobody writes to would wait, so it has to be recognised before it is
  // opened.
  execFileSync('mkfifo', [join(folder, 'pipe.edf')])
  expect(await openRecording(join(folder, 'pipe.edf'))).toMatchObject({ code: 'not-a-file' })
})

test('a window has what was asked for, as far as the recording goes', async () => {
  const path = join(folder, 'mixed.edf') // 9 s of 100, 50 and 100 Hz, and annotations
  const ask = (request: object) =>
    readRecordingWindow({
      path,
      startSeconds: 0,
      durationSeconds: 10,
      channels: [0],
      maxPoints: 4000,
      ...request,
    })
  // The window would end at 18 s and is cut to the one second left. Channels come back once each,
  // in the order of the file, without the unknown 999; the annotations keep their place but have
  // no samples.
  const window = data(await ask({ startSeconds: 8, channels: [3, 999, 1, 0, 1] }))
  expect(window).toMatchObject({ startSeconds: 8, durationSeconds: 1, samplingRate: 100 })
  expect(window.channels.map(({ index, data }) => [index, data.length])).toEqual([
    [0, 100],
    [1, 50],
    [3, 0],
  ])
  // Without samples, the extremes are 0 and not the infinities that an empty search would leave.
  expect(window.channels[2]).toMatchObject({ min: 0, max: 0 })
  // maxPoints is not the length of the data: the 900 samples come back here as 32 values, two for
  // each of 16 points.
  expect(data(await ask({ maxPoints: 16 })).channels[0]!.data).toHaveLength(32)
  expect(await ask({ channels: [999] })).toMatchObject({ code: 'no-channels' })
  expect(await ask({ startSeconds: 11.5 })).toMatchObject({
    code: 'window-out-of-range',
    error: expect.stringMatching(/9\.000 s.*11\.500 s/),
  })
})

const sinal = (name: string, header: object, samples: number[]) => {
  const channels = [{ label: 'A', unit: 'T', type: 'MEG_MAG' }, { type: 'eeg' }]
  // By default two channels of five samples at 2 Hz, 40 bytes as 32-bit floats. Fields of the
  // header passed in win over these.
  const whole = { samplingRate: 2, nChannels: 2, nSamples: 5, channels, ...header }
  mkdirSync(join(folder, name), { recursive: true })
  write(`${name}/sinal.f32`, Buffer.from(Float32Array.from(samples).buffer))
  return write(`${name}/sinal.json`, Buffer.from(JSON.stringify(whole)))
}
/**
 * Channel after channel, not interleaved: the first five belong to A, the rest to the second. NaN
 * is a gap.
 */
const TEN = [1, NaN, 3, 4, 5, 6, 7, 8, 9, 10]

test('a converted recording opens by any of its files, and keeps gaps and the order of the request', async () => {
  const path = sinal(
    'converted-2',
    { annotations: [{ onset: 2, label: 'b' }, { label: 'lost' }, { onset: '1' }] },
    TEN,
  )
  for (const name of ['converted-2', 'converted-2/sinal.json', 'converted-2/sinal.f32']) {
    // Folder, header and samples all lead to the path of the header. A marker without onset is
    // dropped, an onset written as text is taken as a number, and the order of the file stays, 2
    // before 1.
    expect(await open(name)).toMatchObject({
      filePath: path,
      format: 'canonico',
      durationSeconds: 2.5,
      channels: [
        { label: 'A', unit: 'T', type: 'MEG_MAG' },
        { label: 'Canal 2', unit: '', type: 'MISC', index: 1 },
      ],
      annotations: [
        { onset: 2, duration: 0, label: 'b' },
        { onset: 1, duration: 0, label: '' },
      ],
    })
  }
  const ask = async (startSeconds: number, channels: number[], maxPoints = 100) => {
    const window = data(
      await readRecordingWindow({ path, startSeconds, durationSeconds: 9, channels, maxPoints }),
    )
    return [
      window.startSeconds,
      window.samplingRate,
      ...window.channels.map(({ data, min, max }) => [...data, min, max]),
    ]
  }
  const second = [6, 7, 8, 9, 10, 6, 10]
  // Unlike the EDF window above, this one keeps the order asked for and repeats a channel named
  // twice. The gap stays in the data but does not touch the extremes.
  expect(await ask(0, [1, 0, 1])).toEqual([0, 2, second, [1, NaN, 3, 4, 5, 1, 5], second])
  // A start beyond the end moves back to the last sample, at 2 s, and an empty list of channels
  // means all of them.
  expect(await ask(99, [])).toEqual([2, 2, [5, 5, 5], [10, 10, 10]])
  // Two buckets of two and a half samples: the odd one belongs to the second.
  expect(await ask(0, [0], 4)).toEqual([0, 1.6, [1, 1, 3, 5, 1, 5]])
})

test('what is wrong with a converted recording is said', async () => {
  // In the first case nine samples are 36 bytes where 40 are declared. Its rate is text, which is
  // accepted; otherwise the refusal would name the rate.
  const cases: [header: object, samples: number[], code: string, sentence: RegExp][] = [
    [{ samplingRate: '2' }, TEN.slice(1), 'canonical-truncated', /36 bytes.* 40\b/],
    [{ nChannels: 100_001 }, TEN, 'canonical-invalid', /nChannels/],
    [{ nChannels: 3 }, TEN, 'canonical-invalid', /declara 3 canais e descreve 2/],
    [{ nSamples: 0 }, TEN, 'canonical-invalid', /nSamples/],
    [{ samplingRate: -1 }, TEN, 'canonical-invalid', /samplingRate/],
    [{ channels: [null, {}] }, TEN, 'canonical-open-failed', /channels\[0\]/],
  ]
  for (const [i, [header, samples, code, sentence]] of cases.entries()) {
    const answer = await openRecording(sinal(`broken-${i}`, header, samples))
    expect(answer).toEqual({ ok: false, code, error: expect.stringMatching(sentence) })
  }
  const path = sinal('linked', {}, TEN)
  renameSync(join(folder, 'linked/sinal.f32'), join(folder, 'elsewhere.f32'))
  expect(await openRecording(path)).toMatchObject({ code: 'canonical-missing-data' })
  // The samples are there again, but through a link that leads out of the recording's folder,
  // which is refused with a code other than that for missing samples.
  symlinkSync(join(folder, 'elsewhere.f32'), join(folder, 'linked/sinal.f32'))
  const request = { path, startSeconds: 0, durationSeconds: 1, channels: [0], maxPoints: 100 }
  expect(await readRecordingWindow(request)).toMatchObject({ code: 'invalid-path' })
})
