/*
 * Counts the frames missed while a series of 40 DICOM images is scrolled, windowed by dragging and
 * played. The images are made up and written while the module loads. The three benchmarks share
 * prepare, which opens the first image, waits for the picture count and size to show and gives the
 * pane the focus.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Mouse } from 'playwright-core'
import type { App } from '../e2e/app'
import { dicomFile } from '../main/imaging/dicom/fixture'
import type { Benchmark } from './frame'
import { framesMissed } from './frames'

const IMAGES = 40
const SIDE = 512
/** Inside the picture. */
const PLACE = [700, 420] as const

const folder = mkdtempSync(join(tmpdir(), 'series-bench-'))
for (let i = 0; i < IMAGES; i++) {
  // A ramp along the columns that starts again at 4,000 and is steeper in later images, so the
  // pictures differ. Column 500 holds 4,500 % 4,000 = 500 in the first.
  const pixels = Uint16Array.from({ length: SIDE * SIDE }, (_, at) => ((at % SIDE) * (i + 9)) % 4000)
  const file = dicomFile({
    x0020000e: '1.2',
    x00200013: String(i + 1),
    x00280030: '0.5\\0.5',
    x00280010: SIDE,
    x00280011: SIDE,
    x00280100: 16,
    x00280101: 16,
    x7fe00010: new Uint8Array(pixels.buffer),
  })
  writeFileSync(join(folder, `IM${i}.dcm`), file)
}

async function prepare({ page }: App) {
  const path = encodeURIComponent(join(folder, 'IM0.dcm'))
  await page.evaluate(`location.hash = '#/visualizador?path=${path}'`)
  await page.getByText(`1/${IMAGES} · ${SIDE}×${SIDE}`).waitFor()
  await page.locator('.pane').focus()
}

async function drag(mouse: Mouse, button: 'left' | 'right') {
  await mouse.move(...PLACE)
  await mouse.down({ button })
  // The pointer goes up to 99 pixels right and 59 down, then jumps back, so it stays near its
  // start.
  for (let i = 0; i < 200; i++) await mouse.move(PLACE[0] + (i % 100), PLACE[1] + (i % 60))
  await mouse.up({ button })
}

export default [
  framesMissed({
    name: `Scrolling through ${IMAGES} DICOM images`,
    prepare,
    async play({ mouse }) {
      await mouse.move(...PLACE)
      // Turns the wheel 39 times one way, one less than there are images, then as often back.
      for (const step of [100, -100]) for (let i = 1; i < IMAGES; i++) await mouse.wheel(0, step)
    },
  }),
  framesMissed({
    name: 'Dragging the window of one',
    prepare,
    play: ({ mouse }) => drag(mouse, 'right'),
  }),
  {
    ...framesMissed({
      name: 'Playing them at 30 images a second',
      async prepare(app) {
        await prepare(app)
        await app.page.getByTitle('Slices per second').press('End')
        // The speed control took the focus; the pane needs it back for the Space key in play.
        await app.page.locator('.pane').focus()
      },
      async play({ keyboard }) {
        await keyboard.press('Space')
        // At 30 images a second this is time for 90, more than twice the series.
        await pause(3000)
        await keyboard.press('Space')
      },
    }),
  },
] satisfies Benchmark[]
