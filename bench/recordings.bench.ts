/*
 * Counts the frames missed while an arrow key is held down in a recording of 20 channels, first
 * plain, then with montage, filters and a spectrum. The recording is made up and written while the
 * module loads, and both benchmarks open it from the same path.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Keyboard } from 'playwright-core'
import type { App } from '../e2e/app'
import { edfFile, int16 } from '../main/signals/fixture'
import type { Benchmark } from './frame'
import { framesMissed } from './frames'

const CHANNELS = 20
const RATE = 256
const SECONDS = 1800

const folder = mkdtempSync(join(tmpdir(), 'recordings-bench-'))
const path = join(folder, 'sono.edf')
writeFileSync(path, recording())

/** Half an hour of sleep, in records of one second. */
function recording(): Buffer {
  const signals = Array.from({ length: CHANNELS }, (_, i) => ({ label: `EEG ${i}`, perRecord: RATE }))
  const second = () =>
    int16(...Array.from({ length: CHANNELS * RATE }, (_, i) => 9000 * Math.sin(i / 4) + 4000 * Math.random()))
  return edfFile({ signals, records: Array.from({ length: SECONDS }, second) })
}

async function openRecording({ page }: App) {
  await page.evaluate(`location.hash = '#/visualizador?path=' + encodeURIComponent('${path}')`)
  await page.locator('.lanes').focus()
  await page.locator('.reading.done').waitFor({ state: 'attached' })
}

/** As a keyboard repeats it: 30 times a second. */
async function hold(keyboard: Keyboard, key: string) {
  // The press and the pause run together, so a turn lasts 33 ms or a little more, and 90 turns
  // about 3 s. Playwright marks a further down of a held key as a repeat, which is why up comes
  // after the loop.
  for (let repeat = 0; repeat < 90; repeat++) await Promise.all([keyboard.down(key), pause(33)])
  await keyboard.up(key)
}

const filtered = framesMissed({
  name: 'The same, filtered, in pairs, over a spectrum',
  async prepare(app) {
    await openRecording(app)
    for (const list of ['Montage', 'High-pass', 'Mains notch'])
      await app.page.getByLabel(list, { exact: true }).selectOption({ index: 2 })
    await app.page.getByRole('checkbox', { name: 'Spectrum' }).press('Space')
    await app.page.locator('.spectrum canvas').first().waitFor()
    // Lists and checkbox took the focus, and the arrow key goes to whatever has it.
    await app.page.locator('.lanes').focus()
  },
  play: ({ keyboard }) => hold(keyboard, 'ArrowRight'),
})

export default [
  framesMissed({
    name: 'Paging through a recording of 20 channels',
    prepare: openRecording,
    play: ({ keyboard }) => hold(keyboard, 'ArrowRight'),
  }),
  {
    ...filtered,
    async end() {
      // This end replaces the one spread in above, so it has to call that itself. The folder goes
      // here, in the last benchmark, because the first one reads the recording too.
      await filtered.end?.()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
