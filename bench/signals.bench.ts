import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openRecording, readRecordingWindow } from '../main/signals'
import { edfFile, int16, notes } from '../main/signals/fixture'
import type { Benchmark } from './frame'

const CHANNELS = 20
const RATE = 256
const SECONDS = 8 * 3600
const PAGE_SECONDS = 30
const PAGES = 20

const folder = mkdtempSync(join(tmpdir(), 'signals-bench-'))
const path = join(folder, 'night.edf')

/** A night with a sleep stage every 30 s. */
function writeNight() {
  const noise = Array.from({ length: CHANNELS * RATE }, (_, i) => Math.round(9000 * Math.sin(i * i)))
  const samples = int16(...noise)
  const records = Array.from({ length: SECONDS }, (_, second) => {
    const stage = second % 30 ? [] : [`+${second}\x1530\x14Sleep stage N2`]
    return Buffer.concat([samples, notes(120, `+${second}\x14`, ...stage)])
  })
  const signals = Array.from({ length: CHANNELS }, (_, i) => ({ label: `EEG ${i}`, perRecord: RATE }))
  writeFileSync(
    path,
    edfFile({ signals: [...signals, { label: 'EDF Annotations', perRecord: 60 }], records }),
  )
}
writeNight()

const READ = `
import time
import mne
mne.set_log_level("ERROR")
start = time.perf_counter()
raw = mne.io.read_raw_edf("${path}")
opened = time.perf_counter()
for page in range(${PAGES}):
    first = ${RATE} * (page * 997 % ${SECONDS})
    raw.get_data(start=first, stop=first + ${RATE * PAGE_SECONDS})
print(1000 * (opened - start), 1000 * (time.perf_counter() - opened))
`
const mne = () => execFileSync('/usr/bin/python3', ['-c', READ], { encoding: 'utf8' }).split(' ').map(Number)

let turn = 0
export default [
  {
    name: 'A night of EEG, opened',
    ours: async () => {
      utimesSync(path, ++turn, turn) // else it is still open
      const opened = await openRecording(path)
      if (!opened.ok || opened.data.annotations.length !== SECONDS / 30)
        throw new Error('The night is not whole')
    },
    beside: 'MNE',
    theirs: () => mne()[0],
    runs: 5,
  },
  {
    name: `${PAGES} pages of it`,
    ours: async () => {
      const channels = Array.from({ length: CHANNELS }, (_, i) => i)
      for (let i = 0; i < PAGES; i++) {
        const startSeconds = (i * 997) % SECONDS
        const request = { path, startSeconds, durationSeconds: PAGE_SECONDS, channels, maxPoints: 4000 }
        const page = await readRecordingWindow(request)
        if (!page.ok) throw new Error(page.error)
      }
    },
    beside: 'MNE',
    theirs: () => mne()[1],
    end: () => rmSync(folder, { recursive: true }),
  },
] satisfies Benchmark[]
