import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { framesDuring } from './frames'

/** Of the picture, in the application's window and in NiiVue's. */
export const WIDTH = 900
const HEIGHT = 600

/** Makes the window so large that the picture has its size. */
export async function fitPicture(page: Page, picture: string) {
  await page.locator(`${picture} canvas`).waitFor()
  const box = (await page.locator(picture).boundingBox())!
  const [width, height] = await page.evaluate<[number, number]>('[innerWidth, innerHeight]')
  await page.setViewportSize({
    width: Math.round(width + WIDTH - box.width),
    height: Math.round(height + HEIGHT - box.height),
  })
}

/** Shows a file in a page of its own. `load` runs there, with NiiVue as `nv` and the file as `bytes`. */
export async function openNiivue(page: Page, path: string, load: string) {
  await page.setContent(`<canvas id="c" style="width: ${WIDTH}px; height: ${HEIGHT}px"></canvas>`)
  await page.addScriptTag({ path: 'node_modules/@niivue/niivue/dist/niivue.umd.js' })
  const bytes = readFileSync(path).toString('base64')
  await page.evaluate(`(async () => {
    const nv = new niivue.Niivue({ isResizeCanvas: false })
    const canvas = document.querySelector('canvas')
    canvas.width = ${WIDTH}
    canvas.height = ${HEIGHT}
    await nv.attachToCanvas(canvas)
    const bytes = Uint8Array.from(atob(${JSON.stringify(bytes)}), (one) => one.charCodeAt(0))
    ${load}
    nv.setSliceType(nv.sliceTypeRender)
    globalThis.nv = nv
  })()`)
}

/** NiiVue draws every single movement, so the gesture is short. */
export async function turn(page: Page, moves = 6) {
  const { x, y } = (await page.locator('canvas').first().boundingBox())!
  await page.mouse.move(x + 400, y + 300)
  await page.mouse.down()
  for (let i = 1; i <= moves; i++) await page.mouse.move(x + 400 + 8 * i, y + 300 + 3 * i)
  await page.mouse.up()
}

export async function picturesPerSecond(page: Page, moves?: number): Promise<number> {
  const frames = await framesDuring(page, () => turn(page, moves))
  return (1000 * (frames.length - 1)) / (frames.at(-1)! - frames[0]!)
}
