import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type App, openApp } from '../e2e/app'
import type { Benchmark } from './frame'
import { framesDuring, type OtherWindow, openOtherWindow } from './frames'
import { writeLargeHead } from './large-head'
import { fitPicture, openNiivue, picturesPerSecond, turn, WIDTH } from './niivue'

const head = await writeLargeHead()
let opened: Promise<{ app: App; niivue: OtherWindow }> | undefined

async function openBoth() {
  const [app, niivue] = await Promise.all([openApp(), openOtherWindow()])
  await openSolid(app)
  await openNiivue(niivue.page, head.path, `await nv.loadFromArrayBuffer(bytes.buffer, 'head.nii.gz')`)
  return { app, niivue }
}

async function openSolid({ page }: App) {
  await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(head.path)}'`)
  await page.getByRole('button', { name: '3D', exact: true }).click()
  await fitPicture(page, '.solid > .plane')
  await isWhole(page)
}

/** Waits for the picture that is drawn once nothing moves any more. */
async function isWhole(page: Page) {
  while (!(await page.evaluate(`document.querySelector('.solid canvas').width === ${WIDTH}`))) await pause(5)
}

async function turnsPerSecond(which: 'app' | 'niivue'): Promise<number> {
  opened ??= openBoth()
  return picturesPerSecond((await opened)[which].page)
}

/** How long the display frames are between the last movement and the whole picture. */
async function framesUntilWhole(): Promise<number[]> {
  const { page } = (await opened)!.app
  await turn(page)
  const frames = await framesDuring(page, () => isWhole(page))
  return frames.slice(1).map((time, i) => time - frames[i]!)
}

export default [
  {
    name: 'Turning a large head',
    ours: () => turnsPerSecond('app'),
    beside: 'NiiVue; twice as many are promised',
    theirs: () => turnsPerSecond('niivue'),
    unit: 'pictures/s',
    runs: 3,
  },
  {
    name: 'From the last movement to the whole picture',
    ours: async () => (await framesUntilWhole()).reduce((sum, ms) => sum + ms),
    beside: 'NiiVue draws four',
    theirs: async () => 4000 / (await turnsPerSecond('niivue')),
    runs: 3,
  },
  {
    name: 'The longest display frame meanwhile',
    ours: async () => Math.max(...(await framesUntilWhole())),
    beside: 'what is allowed',
    theirs: () => 100,
    async end() {
      const { app, niivue } = (await opened)!
      await app.close()
      await niivue.close()
      head.remove()
    },
  },
] satisfies Benchmark[]
