import { readFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type App, openApp } from '../e2e/app'
import type { Benchmark } from './frame'
import { framesDuring, type OtherWindow, openOtherWindow } from './frames'
import { writeLargeHead } from './large-head'

/** Of the picture, in both windows. */
const WIDTH = 900
const HEIGHT = 600
const MOVES = 6

const head = await writeLargeHead()
let opened: Promise<{ app: App; niivue: OtherWindow }> | undefined

/** NiiVue draws every single movement, so the gesture is short. */
async function turn(page: Page) {
  const { x, y } = (await page.locator('canvas').first().boundingBox())!
  await page.mouse.move(x + 400, y + 300)
  await page.mouse.down()
  for (let i = 1; i <= MOVES; i++) await page.mouse.move(x + 400 + 8 * i, y + 300 + 3 * i)
  await page.mouse.up()
}

async function openBoth() {
  const [app, niivue] = await Promise.all([openApp(), openOtherWindow()])
  await openSolid(app)
  await openNiivue(niivue.page)
  return { app, niivue }
}

async function openSolid({ page }: App) {
  await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(head.path)}'`)
  await page.getByRole('button', { name: '3D', exact: true }).click()
  const stage = page.locator('.solid > .plane')
  await stage.locator('canvas').waitFor()
  const box = (await stage.boundingBox())!
  const [width, height] = await page.evaluate<[number, number]>('[innerWidth, innerHeight]')
  await page.setViewportSize({
    width: Math.round(width + WIDTH - box.width),
    height: Math.round(height + HEIGHT - box.height),
  })
  await isWhole(page)
}

/** Waits for the picture that is drawn once nothing moves any more. */
async function isWhole(page: Page) {
  while (!(await page.evaluate(`document.querySelector('.solid canvas').width === ${WIDTH}`))) await pause(5)
}

async function openNiivue(page: Page) {
  await page.setContent(`<canvas id="c" style="width: ${WIDTH}px; height: ${HEIGHT}px"></canvas>`)
  await page.addScriptTag({ path: 'node_modules/@niivue/niivue/dist/niivue.umd.js' })
  const bytes = readFileSync(head.path).toString('base64')
  await page.evaluate(`(async () => {
    const nv = new niivue.Niivue({ isResizeCanvas: false })
    const canvas = document.querySelector('canvas')
    canvas.width = ${WIDTH}
    canvas.height = ${HEIGHT}
    await nv.attachToCanvas(canvas)
    const bytes = Uint8Array.from(atob(${JSON.stringify(bytes)}), (one) => one.charCodeAt(0))
    await nv.loadFromArrayBuffer(bytes.buffer, 'head.nii.gz')
    nv.setSliceType(nv.sliceTypeRender)
    globalThis.nv = nv
  })()`)
}

async function picturesPerSecond(which: 'app' | 'niivue'): Promise<number> {
  opened ??= openBoth()
  const { page } = (await opened)[which]
  const frames = await framesDuring(page, () => turn(page))
  return (1000 * (frames.length - 1)) / (frames.at(-1)! - frames[0]!)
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
    theirs: async () => 4000 / (await picturesPerSecond('niivue')),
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
