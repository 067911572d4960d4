import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { type App, openApp } from '../e2e/app'
import { framesDuring, type OtherWindow, openOtherWindow } from './frames'

const MOVES = 6

interface Turned {
  /** Of the picture, in both windows. */
  width: number
  height: number
  /** Brings the application to the picture; answers the selector of what it fills. */
  show(app: App): Promise<string>
  /** Waits for the picture that is drawn once nothing moves any more. */
  isWhole(page: Page): Promise<unknown>
  /** What NiiVue draws. */
  file: string
  /** Adds `bytes` to `nv`, as JavaScript. */
  add: string
}

export interface Turning {
  /** Milliseconds that NiiVue took from the file's bytes to its first picture. */
  niivueOpened(): Promise<number>
  picturesPerSecond(which: 'app' | 'niivue'): Promise<number>
  /** Turns it a bit, and answers the window at the last movement. */
  turnApp(): Promise<Page>
  close(): Promise<void>
}

/** The same object in the application and in NiiVue, turned by the same gesture. */
export function turning(turned: Turned): Turning {
  let opened: Promise<{ app: App; niivue: OtherWindow }> | undefined
  let niivueTook = 0
  const openBoth = async () => {
    const [app, niivue] = await Promise.all([openApp(), openOtherWindow()])
    await sizeScene(app.page, await turned.show(app), turned)
    await turned.isWhole(app.page)
    niivueTook = await openNiivue(niivue.page, turned)
    return { app, niivue }
  }
  const pageOf = async (which: 'app' | 'niivue') => {
    opened ??= openBoth()
    return (await opened)[which].page
  }
  return {
    async niivueOpened() {
      await pageOf('niivue')
      return niivueTook
    },
    async picturesPerSecond(which) {
      const page = await pageOf(which)
      const frames = await framesDuring(page, () => turn(page))
      return (1000 * (frames.length - 1)) / (frames.at(-1)! - frames[0]!)
    },
    async turnApp() {
      const page = await pageOf('app')
      await turn(page)
      return page
    },
    async close() {
      for (const { close } of Object.values((await opened) ?? {})) await close()
    },
  }
}

/** Makes the window as large as it takes for the picture to get its size. */
export async function sizeScene(
  page: Page,
  scene: string,
  { width, height }: Pick<Turned, 'width' | 'height'>,
) {
  const stage = page.locator(scene)
  await stage.locator('canvas').waitFor()
  const box = (await stage.boundingBox())!
  const [outerWidth, outerHeight] = await page.evaluate<[number, number]>('[innerWidth, innerHeight]')
  await page.setViewportSize({
    width: Math.round(outerWidth + width - box.width),
    height: Math.round(outerHeight + height - box.height),
  })
}

/** NiiVue draws every single movement, so the gesture is short. */
async function turn(page: Page) {
  const { x, y } = (await page.locator('canvas:visible').first().boundingBox())!
  await page.mouse.move(x + 400, y + 300)
  await page.mouse.down()
  for (let i = 1; i <= MOVES; i++) await page.mouse.move(x + 400 + 8 * i, y + 300 + 3 * i)
  await page.mouse.up()
}

async function openNiivue(page: Page, { width, height, file, add }: Turned): Promise<number> {
  await page.setViewportSize({ width, height })
  await page.setContent(`<canvas id="c" style="width: ${width}px; height: ${height}px"></canvas>`)
  await page.addScriptTag({ path: 'node_modules/@niivue/niivue/dist/niivue.umd.js' })
  return page.evaluate<number>(`(async () => {
    const nv = new niivue.Niivue({ isResizeCanvas: false })
    const canvas = document.querySelector('canvas')
    canvas.width = ${width}
    canvas.height = ${height}
    await nv.attachToCanvas(canvas)
    const bytes = Uint8Array.from(atob(${JSON.stringify(readFileSync(file).toString('base64'))}), (one) => one.charCodeAt(0))
    const begun = performance.now()
    ${add}
    nv.setSliceType(nv.sliceTypeRender)
    nv.gl.readPixels(0, 0, 1, 1, nv.gl.RGBA, nv.gl.UNSIGNED_BYTE, new Uint8Array(4)) // waits for the picture
    globalThis.nv = nv
    return performance.now() - begun
  })()`)
}
