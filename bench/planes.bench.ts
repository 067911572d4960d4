import { copyFileSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { gzipSync } from 'node:zlib'
import { type App, openApp } from '../e2e/app'
import { readNifti } from '../main/imaging'
import { volume } from '../main/imaging/nifti/fixture'
import type { Triple } from '../shared/imaging'
import type { Benchmark } from './frame'
import { framesMissed, type Gesture } from './frames'

const folder = mkdtempSync(join(tmpdir(), 'planes-bench-'))
const path = join(folder, 'head.nii.gz')
writeFileSync(path, await largeHead())
const overlay = join(folder, 'overlay.nii.gz')
copyFileSync(path, overlay)

/** The example's head, each voxel three times along each axis: 264 × 312 × 276. */
async function largeHead(): Promise<Uint8Array> {
  const read = await readNifti(resolve('examples/cabeca-t1.nii.gz'))
  if (!read.ok) throw new Error(read.error)
  const { dims, data } = read.data
  const [nx, ny, nz] = dims.map((count) => 3 * count) as Triple
  const voxels = new Int16Array(nx * ny * nz)
  for (let i = 0; i < voxels.length; i++) {
    const [x, y, z] = [i % nx, Math.floor(i / nx) % ny, Math.floor(i / nx / ny)].map((at) =>
      Math.floor(at / 3),
    )
    voxels[i] = data[x! + dims[0] * (y! + dims[1] * z!)]!
  }
  const bytes = new Uint8Array(voxels.buffer)
  return gzipSync(volume({ shape: [nx, ny, nz], datatype: 4, voxels: bytes }), { level: 1 })
}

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
  app ??= openApp()
  const ready = await app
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
      await page.evaluate(`location.hash = '#/visualizador'`)
      return ms
    },
    beside: 'reading it alone',
    theirs: () =>
      timed(({ page }) => page.evaluate(`lumacrest.img.nifti(${JSON.stringify(path)}).then(() => {})`)),
    async end() {
      await (await app)?.close()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
