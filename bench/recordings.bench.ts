import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Keyboard } from 'playwright-core'
import type { App } from '../e2e/app'
import type { Benchmark } from './frame'
import { framesMissed } from './frames'

const CHANNELS = 20
const RATE = 256
const SECONDS = 1800

const folder = mkdtempSync(join(tmpdir(), 'recordings-bench-'))
const path = join(folder, 'sono.edf')
writeFileSync(path, edf())

/** Half an hour of sleep, in records of one second. */
function edf(): Buffer {
  const each = (value: string | number, length: number) => String(value).padEnd(length).repeat(CHANNELS)
  const header = [
    `${'0'.padEnd(8)}${'X X X X'.padEnd(80)}${'Startdate X X X X'.padEnd(80)}12.03.2622.30.00`,
    `${256 * (CHANNELS + 1)}`.padEnd(8) + ' '.repeat(44),
    `${SECONDS}`.padEnd(8) + '1'.padEnd(8) + `${CHANNELS}`.padEnd(4),
    each('EEG Cz', 16) + each('', 80) + each('uV', 8) + each(-800, 8) + each(800, 8),
    each(-32768, 8) + each(32767, 8) + each('', 80) + each(RATE, 8) + each('', 32),
  ]
  const samples = new Int16Array(CHANNELS * RATE * SECONDS)
  let drift = 0
  for (let i = 0; i < samples.length; i++) {
    drift = 0.95 * drift + 500 * (Math.random() - 0.5)
    samples[i] = drift + 1200 * Math.sin((2 * Math.PI * 10 * i) / RATE)
  }
  return Buffer.concat([Buffer.from(header.join(''), 'latin1'), Buffer.from(samples.buffer)])
}

async function openRecording({ page }: App) {
  await page.evaluate(`location.hash = '#/visualizador?path=' + encodeURIComponent('${path}')`)
  await page.locator('.lanes').focus()
  await page.locator('.reading.done').waitFor({ state: 'attached' })
}

/** As a keyboard repeats it: 30 times a second. */
async function hold(keyboard: Keyboard, key: string) {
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
      await filtered.end?.()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
