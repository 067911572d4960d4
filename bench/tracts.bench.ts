/*
 * Measures the tractogram viewer with 1.5 million points: dragging, selecting, saving figures, the
 * first picture and turning. While the module loads it writes the streamlines, a region mask and a
 * volume into one folder, which the last entry removes. Most windows come from `turning` and are
 * opened once; the figures share another. Some results are left in `firstPicture` and
 * `longestWait` by one function and read by another, so the order of calls matters.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { type App, openApp } from '../e2e/app'
import type { Affine } from '../shared/imaging'
import { geometriaDoVolume } from '../ui/viewer/streamlines/geometry'
import { SelecionadorDeTratos } from '../ui/viewer/streamlines/selection'
import { montarTck } from '../ui/viewer/streamlines/tck'
import { construirIndice } from '../ui/viewer/streamlines/voxelIndex'
import type { Benchmark } from './frame'
import { framesMissed } from './frames'
import { turning } from './turning'

/**
 * 25,000 lines of 60 points make the 1.5 million that the benchmarks' names tell.
 */
const LINES = 25_000
const POINTS = 60
/** As many points again, in the streamlines that are drawn of 200,000 shorter ones. */
const SHORT = { lines: 66_667, points: 22 }

/** The same streamlines as a file that says on which volume they were made, and that volume. */
const PLACED = `
import sys
import nibabel
import numpy
from nibabel.streamlines import TrkFile, load

folder = sys.argv[1]
affine = numpy.array([[2, 0, 0, -90], [0, 2, 0, -110], [0, 0, 2, -90], [0, 0, 0, 1.0]])
noise = numpy.random.default_rng(1).random((90, 110, 90), dtype='f4')
nibabel.save(nibabel.Nifti1Image(noise, affine), folder + '/volume.nii.gz')
header = TrkFile.create_empty_header()
header.update(voxel_sizes=(2, 2, 2), dimensions=(90, 110, 90), voxel_to_rasmm=affine, voxel_order='RAS')
TrkFile(load(folder + '/arcos.tck').tractogram, header).save(folder + '/arcos.trk')
`

const folder = mkdtempSync(join(tmpdir(), 'tracts-'))
/**
 * The names stand in the order of the variables; the cast is needed because `map` answers a plain
 * array of strings.
 */
const [tracts, few, short, mask, kept, figure] = [
  'arcos.tck',
  'few.tck',
  'short.tck',
  'region.mif',
  'kept.tck',
  'figure.png',
].map((name) => join(folder, name)) as [string, string, string, string, string, string]
const { places, offsets } = makeArches(LINES, POINTS)
const DIMS = [90, 110, 90] as const
/**
 * Has to agree with the affine in PLACED and the head in `maskFile`. Voxel (45, 55, 45) lies at
 * the origin: 2 × 45 - 90 = 0 and 2 × 55 - 110 = 0.
 */
const TO_WORLD: Affine = [
  [2, 0, 0, -90],
  [0, 2, 0, -110],
  [0, 0, 2, -90],
  [0, 0, 0, 1],
]
/**
 * makeRegion is hoisted but DIMS is not, so this call has to stay below it.
 */
const labels = makeRegion()
const first = (count: number) => Uint32Array.from({ length: count }, (_, i) => i)
for (const [path, count] of [
  [tracts, LINES],
  [few, 10],
] as const)
  writeFileSync(path, montarTck(places, offsets, first(count)))
const shorter = makeArches(SHORT.lines, SHORT.points)
writeFileSync(short, montarTck(shorter.places, shorter.offsets, first(SHORT.lines)))
writeFileSync(mask, maskFile())
// PLACED loads arcos.tck, so it can run only after the loop above has written it.
execFileSync('/usr/bin/python3', ['-c', PLACED, folder])

/** Arches from one side to the other, spread over a head. */
function makeArches(lines: number, points: number) {
  const places = new Float32Array(3 * lines * points)
  // Line i takes the points from offsets[i] up to offsets[i + 1], which is why there is one offset
  // more than lines.
  const offsets = Uint32Array.from({ length: lines + 1 }, (_, i) => i * points)
  for (let i = 0; i < lines * points; i++) {
    const line = Math.floor(i / points)
    // Runs from -0.5 to 0.5 along a line, so x goes from -25 to 25 and both ends hang 10 below the
    // middle. A line needs at least two points, or this divides by zero.
    const part = (i % points) / (points - 1) - 0.5
    places[3 * i] = 50 * part
    // Since 251 and 97 are prime, the pair of remainders repeats only after 251 × 97 = 24,347
    // lines; the last 653 of 25,000 lie on earlier ones.
    places[3 * i + 1] = 140 * ((line % 251) / 251) - 70
    places[3 * i + 2] = 60 * ((line % 97) / 97) - 40 * part * part
  }
  return { places, offsets }
}

function makeRegion(): Uint8Array {
  const labels = new Uint8Array(DIMS[0] * DIMS[1] * DIMS[2])
  // Marks 10 × 20 × 10 = 2,000 voxels. x runs fastest: voxel (40, 40, 50) has the index 40 + 90 ×
  // (40 + 110 × 50) = 498,640.
  for (let z = 50; z < 60; z++)
    for (let y = 40; y < 60; y++) for (let x = 40; x < 50; x++) labels[x + DIMS[0] * (y + DIMS[1] * z)] = 1
  return labels
}

function maskFile(): Buffer {
  const head = `mrtrix image
dim: ${DIMS}
vox: 2,2,2
layout: +0,+1,+2
datatype: UInt8
transform: 1,0,0,-90
transform: 0,1,0,-110
transform: 0,0,1,-90
file: . 1024
END
`
  // The head says that the data begin at byte 1024, so it is filled up with spaces to that length.
  // padEnd doesn't shorten, so the head must not outgrow it.
  return Buffer.concat([Buffer.from(head.padEnd(1024)), labels])
}

async function openVolume({ page }: App) {
  await page.evaluate(
    `location.hash = '#/visualizador?path=${encodeURIComponent(join(folder, 'volume.nii.gz'))}'`,
  )
  await page.getByRole('button', { name: 'Open a tractogram' }).waitFor()
}

async function openOverSlices(app: App) {
  const { page } = app
  await openVolume(app)
  await page.getByRole('button', { name: 'Open a tractogram' }).click()
  await page.getByText('pieces in').first().waitFor()
}

let firstPicture = 0
const { niivueOpened, picturesPerSecond, turnApp, close } = turning({
  width: 900,
  height: 600,
  async show({ page }) {
    // NiiVue's program is loaded too before its time counts.
    await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(few)}'`)
    // Opening the small file first keeps the loading of the viewer's own code out of the time as
    // well.
    await isWhole(page)
    await page.evaluate("location.hash = '#/painel'")
    await page.locator('.scene').waitFor({ state: 'hidden' })
    // The observer is in place before the address changes, so it can't miss the moment when the
    // scene turns busy. That is the first picture; the whole one comes when aria-busy is "false"
    // again.
    firstPicture = await page.evaluate<number>(`new Promise((drawn) => {
      const begun = performance.now()
      new MutationObserver((_, observer) => {
        const gl = document.querySelector('.scene[aria-busy="true"] canvas')?.getContext('webgl2')
        if (!gl) return
        observer.disconnect()
        gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4)) // waits for the picture
        drawn(performance.now() - begun)
      }).observe(document, { subtree: true, attributeFilter: ['aria-busy'] })
      location.hash = '#/visualizador?path=${encodeURIComponent(tracts)}'
    })`)
    return '.scene:visible'
  },
  isWhole,
  file: tracts,
  add: "nv.addMesh(await niivue.NVMesh.readMesh(bytes.buffer, 'arcos.tck', nv.gl))",
})

async function isWhole(page: Page) {
  await page.locator('.scene[aria-busy="false"]:visible').waitFor()
}

let figures: Promise<App> | undefined
let longestWait = 0

/** Saves a figure, and notes how long the page did nothing else meanwhile. */
async function saveFigure(magnification: string) {
  // Keeps the promise and not the application, so that both magnifications use the one window.
  figures ??= openApp({ environment: { LUMACREST_CHOOSE: figure } }).then(async (app) => {
    await app.page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(short)}'`)
    await isWhole(app.page)
    return app
  })
  const { page } = await figures
  await page.getByLabel('Magnification').selectOption(magnification)
  // A timer that wants to fire each millisecond can't while the page is busy, so the longest gap
  // between two ticks tells the longest block: work of 300 ms shows as a gap of about 300.
  await page.evaluate(`{
    globalThis.longest = 0
    let last = performance.now()
    globalThis.watch = setInterval(() => {
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }, 1)
  }`)
  const begun = performance.now()
  await page.getByRole('button', { name: 'Save PNG' }).click()
  await page.getByText('Figure saved in').waitFor({ timeout: 600_000 })
  const took = performance.now() - begun
  // The comma stops the timer and then answers the longest gap.
  longestWait = await page.evaluate<number>('clearInterval(watch), longest')
  // If this message stayed, the next run would find it at once and stop its clock too early.
  await page.locator('.toast').getByRole('button', { name: 'Close' }).click()
  await page.getByText('Figure saved in').waitFor({ state: 'detached' })
  return took
}

export default [
  framesMissed({
    name: 'Dragging the cross-hair under 1.5 million points',
    prepare: openOverSlices,
    beside: { name: 'without them; 20 more are promised', prepare: openVolume },
    environment: { LUMACREST_CHOOSE: join(folder, 'arcos.trk') },
    async play({ mouse }) {
      await mouse.move(440, 340)
      await mouse.down()
      // The pointer stays within 70 pixels of (440, 340) on each axis, and the two different
      // periods keep it from tracing a plain circle.
      for (let i = 0; i < 120; i++) await mouse.move(440 + 70 * Math.sin(i / 9), 340 + 70 * Math.cos(i / 7))
      await mouse.up()
    },
  }),
  {
    name: 'Indexing 1.5 million points, and the first selection',
    ours() {
      const selector = new SelecionadorDeTratos(
        construirIndice(places, offsets, geometriaDoVolume([...DIMS], TO_WORLD)!),
      )
      // The id 1 is the value that makeRegion writes into `labels`.
      selector.definirRegioes([{ id: 1, papel: 'incluir' }])
      selector.atualizar(labels)
    },
    beside: 'tckedit with the same region',
    // -force lets a later run overwrite the kept streamlines of the one before.
    theirs: () => execFileSync('tckedit', ['-quiet', '-force', tracts, kept, '-include', mask]),
  },
  ...['2', '4'].map((magnification) => ({
    name: `The figure of 66,667 streamlines, ${magnification} times as large`,
    ours: () => saveFigure(magnification),
    beside: 'the longest that the page did nothing else',
    // Reads what saveFigure noted, so `ours` has to run first.
    theirs: () => longestWait,
    unit: 'ms',
    runs: 1,
    end: async () => {
      // The window serves both magnifications and is closed after the second; if it never opened,
      // there is nothing to close.
      if (magnification === '4') await (await figures)?.close()
    },
  })),
  {
    name: 'The first picture of 1.5 million points',
    async ours() {
      // Its rate is dropped: the call is there because opening the windows runs `show`, which sets
      // `firstPicture`. This happens once, so further runs would only repeat the number.
      await picturesPerSecond('app')
      return firstPicture
    },
    beside: 'NiiVue, which has its bytes already',
    theirs: niivueOpened,
    runs: 1,
  },
  {
    name: 'Turning 1.5 million points',
    ours: () => picturesPerSecond('app'),
    beside: 'NiiVue; four times as many are promised',
    theirs: () => picturesPerSecond('niivue'),
    unit: 'pictures/s',
    runs: 3,
  },
  {
    name: 'From the last movement to the whole picture',
    async ours() {
      // turnApp comes back with the button released, so the clock starts at the end of the
      // gesture. The wait for "true" comes first, or the scene could still count as whole from
      // before.
      const page = await turnApp()
      const begun = performance.now()
      await page.locator('.scene[aria-busy="true"]:visible').waitFor()
      await isWhole(page)
      return performance.now() - begun
    },
    beside: 'NiiVue draws two',
    // The time of two pictures in milliseconds: at 40 a second, 2000 / 40 = 50.
    theirs: async () => 2000 / (await picturesPerSecond('niivue')),
    runs: 3,
    async end() {
      await close()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
