/*
 * Measures the viewer in the running application on a large head: the frames missed while the
 * pointer drags, and the time to open the file. The dragging benchmarks pair a preparation, which
 * brings the page into a certain state, with a gesture made by drag. The opening benchmark keeps
 * an application of its own in a variable that both its sides share and its end closes.
 */
import { copyFileSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { type App, openApp } from '../e2e/app'
import type { Benchmark } from './frame'
import { framesMissed, type Gesture } from './frames'
import { writeLargeHead } from './large-head'

const { folder, path, remove } = await writeLargeHead()
const overlay = join(folder, 'overlay.nii.gz')
copyFileSync(path, overlay)

async function open({ page }: App, more = '') {
  const file = encodeURIComponent(path)
  await page.evaluate(`location.hash = ${JSON.stringify(`#/visualizador?path=${file}${more}`)}`)
  // The panes come with their pictures.
  await page.getByRole('application').first().waitFor()
}

function drag(button: 'left' | 'right'): Gesture['play'] {
  return async ({ mouse }) => {
    await mouse.move(440, 340)
    await mouse.down({ button })
    // Stays within 70 pixels of the press on both axes. The first step goes to (440, 410), and the
    // differing divisors keep the path from being a plain circle.
    for (let i = 0; i < 120; i++) await mouse.move(440 + 70 * Math.sin(i / 9), 340 + 70 * Math.cos(i / 7))
    await mouse.up({ button })
  }
}

/** Over itself: as large as an overlay can be. */
async function openWithOverlay(app: App) {
  await open(app, `&overlay=${encodeURIComponent(overlay)}`)
  await app.page.getByText('overlay.nii.gz').first().waitFor()
}

async function openProjected(app: App) {
  await open(app)
  await app.page.getByRole('button', { name: 'Max', exact: true }).click()
  await app.page.getByRole('checkbox', { name: 'Whole volume' }).click()
}

/** With a sphere of 10 mm. */
async function openPainted(app: App) {
  await open(app)
  const { page } = app
  await page.getByRole('tab', { name: 'Segmentation' }).click()
  for (const name of ['Create a mask', 'New segment', 'Brush', 'Sphere']) {
    await page.getByRole('button', { name, exact: true }).click()
  }
  await page.getByRole('slider', { name: 'Radius of the brush in millimetres' }).fill('10')
}

let app: Promise<App> | undefined
let changes = 0

/** In a page of the application, with the file as if it had never been read. */
async function timed(work: (app: App) => Promise<unknown>): Promise<number> {
  // The promise is stored before it is awaited, so later calls share one application, and its
  // start stays out of the time.
  app ??= openApp()
  const ready = await app
  // Gives the file a modification time it has not had in this run: 1 s after the epoch, then 2 s,
  // and so on.
  utimesSync(path, 1, ++changes)
  const start = performance.now()
  await work(ready)
  return performance.now() - start
}

export default [
  framesMissed({
    name: 'Dragging the window of a large head, overlaid',
    prepare: openWithOverlay,
    play: drag('right'),
  }),
  framesMissed({ name: 'Dragging its cross-hair, overlaid', prepare: openWithOverlay, play: drag('left') }),
  framesMissed({
    name: 'Dragging its cross-hair, 20 mm projected',
    prepare: openProjected,
    play: drag('left'),
  }),
  framesMissed({ name: 'Painting its segments', prepare: openPainted, play: drag('left') }),
  {
    name: 'Opening it, to the first picture',
    async ours() {
      const ms = await timed((ready) => open(ready))
      const { page } = (await app)!
      await page.keyboard.press('Control+w')
      // Without this the next open would set the address that is already there, for which a
      // browser fires no hashchange. It comes after the time was taken, so it costs the result
      // nothing.
      await page.evaluate(`location.hash = '#/visualizador'`)
      return ms
    },
    beside: 'reading it alone',
    // The empty then drops the volume inside the page; otherwise evaluate would also carry it back
    // to this process.
    theirs: () =>
      timed(({ page }) => page.evaluate(`lumacrest.img.nifti(${JSON.stringify(path)}).then(() => {})`)),
    async end() {
      await (await app)?.close()
      remove()
    },
  },
] satisfies Benchmark[]
