/*
 * Measures the 3D view of a large head: how fast it turns, beside NiiVue, and how it gets from the
 * last movement to the whole picture. The head is written first, and turning is then told how to
 * show it on either side. All three benchmarks share what turning returns, so the last one closes
 * it and removes the head.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { Benchmark } from './frame'
import { framesDuring } from './frames'
import { writeLargeHead } from './large-head'
import { turning } from './turning'

const WIDTH = 900
const HEIGHT = 600

const head = await writeLargeHead()
const { picturesPerSecond, turnApp, close } = turning({
  width: WIDTH,
  height: HEIGHT,
  async show({ page }) {
    await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(head.path)}'`)
    await page.getByRole('button', { name: '3D', exact: true }).click()
    return '.solid > .plane'
  },
  isWhole,
  file: head.path,
  add: "await nv.loadFromArrayBuffer(bytes.buffer, 'head.nii.gz')",
})

/**
 * Takes the picture as whole once the canvas is 900 pixels wide, and looks again every 5 ms until
 * then.
 */
async function isWhole(page: Page) {
  while (!(await page.evaluate(`document.querySelector('.solid canvas').width === ${WIDTH}`))) await pause(5)
}

/** How long the display frames are between the last movement and the whole picture. */
async function framesUntilWhole(): Promise<number[]> {
  const page = await turnApp()
  const frames = await framesDuring(page, () => isWhole(page))
  // Turns moments into gaps, one fewer than there are moments: 0, 16 and 50 give 16 and 34.
  return frames.slice(1).map((time, i) => time - frames[i]!)
}

export default [
  {
    name: 'Turning a large head',
    ours: () => picturesPerSecond('app'),
    beside: 'NiiVue; twice as many are promised',
    theirs: () => picturesPerSecond('niivue'),
    unit: 'pictures/s',
    runs: 3,
  },
  {
    name: 'From the last movement to the whole picture',
    ours: async () => (await framesUntilWhole()).reduce((sum, ms) => sum + ms),
    beside: 'NiiVue draws four',
    // The milliseconds four pictures take at the measured rate: at 50 a second, 80.
    theirs: async () => 4000 / (await picturesPerSecond('niivue')),
    runs: 3,
  },
  {
    name: 'The longest display frame meanwhile',
    ours: async () => Math.max(...(await framesUntilWhole())),
    beside: 'what is allowed',
    theirs: () => 100,
    async end() {
      await close()
      head.remove()
    },
  },
] satisfies Benchmark[]
