/*
 * Times the reading of an eight-hour EEG: opening it, reading 20 pages, and reading them filtered,
 * beside MNE and scipy. The night is made up and written while the module loads. Both sides visit
 * the same pages, and the Python script measures all three steps in one go, from which each
 * benchmark picks its own number.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openRecording, readRecordingWindow } from '../main/signals'
import { edfFile, int16, notes } from '../main/signals/fixture'
import type { DisplayFilters } from '../shared/signals'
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
  // The sine of a square looks like noise but is the same in every run. One second of it serves
  // all records, so the night costs little to make.
  const noise = Array.from({ length: CHANNELS * RATE }, (_, i) => Math.round(9000 * Math.sin(i * i)))
  const samples = int16(...noise)
  const records = Array.from({ length: SECONDS }, (_, second) => {
    // A stage has its start, its length and its text: at second 30 it reads +30, 30, Sleep stage
    // N2. Other seconds get none.
    const stage = second % 30 ? [] : [`+${second}\x1530\x14Sleep stage N2`]
    // In EDF+ a record's annotations begin with its own start time. The 120 bytes are the 60
    // two-byte samples declared for this signal below.
    return Buffer.concat([samples, notes(120, `+${second}\x14`, ...stage)])
  })
  const signals = Array.from({ length: CHANNELS }, (_, i) => ({ label: `EEG ${i}`, perRecord: RATE }))
  writeFileSync(
    path,
    edfFile({ signals: [...signals, { label: 'EDF Annotations', perRecord: 60 }], records }),
  )
}
writeNight()

/**
 * The filtered pages are read with 7 s more on both sides, which are cut off after filtering. At
 * the start of the night there is nothing before the page, so the first one gets no lead.
 */
const READ = `
import time
import mne
import numpy as np
from scipy import signal
mne.set_log_level("ERROR")
start = time.perf_counter()
raw = mne.io.read_raw_edf("${path}")
opened = time.perf_counter()
for page in range(${PAGES}):
    first = ${RATE} * (page * 997 % ${SECONDS})
    raw.get_data(start=first, stop=first + ${RATE * PAGE_SECONDS})
read = time.perf_counter()
# As far around the page as such a high-pass reaches.
sections = signal.butter(4, (0.5, 40), 'bandpass', fs=${RATE}, output='sos')
notch = signal.tf2sos(*signal.iirnotch(60, 20, ${RATE}))
for page in range(${PAGES}):
    first = ${RATE} * (page * 997 % ${SECONDS})
    before = min(first, 7 * ${RATE})
    data = raw.get_data(start=first - before, stop=first + ${RATE * (PAGE_SECONDS + 7)})
    signal.sosfiltfilt(np.vstack([sections, notch]), data)[:, before:before + ${RATE * PAGE_SECONDS}]
print(1000 * (opened - start), 1000 * (read - opened), 1000 * (time.perf_counter() - read))
`
/**
 * Runs the whole script on each call and returns three times in milliseconds: opening, plain
 * pages, filtered pages.
 */
const mne = () => execFileSync('/usr/bin/python3', ['-c', READ], { encoding: 'utf8' }).split(' ').map(Number)

async function readPages(filters?: DisplayFilters) {
  const channels = Array.from({ length: CHANNELS }, (_, i) => i)
  const lines = channels.map((index) => ({ index, less: null, isFiltered: true }))
  const span = { durationSeconds: PAGE_SECONDS, maxPoints: 4000 }
  // Pages start 997 s apart, from 0 to 18,943 s, so none overlaps another. The script above uses
  // the same step.
  for (let i = 0; i < PAGES; i++) {
    // Without filters this is undefined, and spreading it below adds no montage to the request.
    const montage = filters && { montage: { lines, average: [], filters } }
    const page = await readRecordingWindow({
      path,
      startSeconds: (i * 997) % SECONDS,
      channels,
      ...span,
      ...montage,
    })
    if (!page.ok) throw new Error(page.error)
  }
}

let turn = 0
export default [
  {
    name: 'A night of EEG, opened',
    ours: async () => {
      utimesSync(path, ++turn, turn) // else it is still open
      const opened = await openRecording(path)
      // 28,800 s with a stage every 30 s must give 960 annotations. The check keeps a partial
      // reading from passing as a fast one.
      if (!opened.ok || opened.data.annotations.length !== SECONDS / 30)
        throw new Error('The night is not whole')
    },
    beside: 'MNE',
    theirs: () => mne()[0],
    runs: 5,
  },
  {
    name: `${PAGES} pages of it`,
    ours: () => readPages(),
    beside: 'MNE',
    theirs: () => mne()[1],
  },
  {
    name: 'The same pages, filtered',
    ours: () => readPages({ passaAlta: 0.5, passaBaixa: 40, notch: 60 }),
    beside: 'MNE and scipy',
    theirs: () => mne()[2],
    end: () => rmSync(folder, { recursive: true }),
  },
] satisfies Benchmark[]
