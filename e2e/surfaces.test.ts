/*
 * Drives the surface viewer in a browser page and compares what it draws with what it says. Three
 * tests show a ball with six coloured sides, and match the colours read from the canvas against
 * the letters shown under the pointer; they share one interface, started before them and closed at
 * the end. The last test starts the whole application on files that nibabel wrote, and holds the
 * panel against what nibabel reads back from them.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
// ui is still undefined if startInterface failed; this hook then adds no error of its own.
afterAll(() => ui?.close())

/** A ball whose sides are regions named after them, each in a colour of its own. */
const BALL = `fake.answer({
  imgConvert: () => ({ ok: true, data: { path: '/cache/malha.json', kind: 'surface', sourceFormat: 'GIFTI', reader: 'R', notes: [], cached: true, meta: {} } }),
  imgSurface(filePath) {
    const [rings, around] = [60, 120]
    const vertexCount = (rings + 1) * around
    const normals = new Float32Array(3 * vertexCount)
    const faces = []
    for (let ring = 0; ring <= rings; ring++) {
      for (let step = 0; step < around; step++) {
        const at = ring * around + step
        const [down, turn] = [(Math.PI * ring) / rings, (2 * Math.PI * step) / around]
        normals.set([Math.sin(down) * Math.cos(turn), Math.sin(down) * Math.sin(turn), Math.cos(down)], 3 * at)
        const next = ring * around + ((step + 1) % around)
        if (ring < rings) faces.push(at, next, at + around, next, next + around, at + around)
      }
    }
    const data = Float32Array.from({ length: vertexCount }, (_, i) => {
      const place = [...normals.subarray(3 * i, 3 * i + 3)]
      const axis = place.findIndex((part) => Math.abs(part) === Math.max(...place.map(Math.abs)))
      return 2 * axis + (place[axis] > 0 ? 1 : 0)
    })
    const colours = { L: [0, 1, 1], R: [1, 0, 0], P: [1, 0, 1], A: [0, 1, 0], I: [1, 1, 0], S: [0, 0, 1] }
    const labels = Object.entries(colours).map(([name, color], value) => ({ name, color, value }))
    const overlays = [{ name: 'sides', data, min: 0, max: 5, kind: 'rotulos', labels }]
    const mesh = { vertices: normals.map((part) => 50 * part), normals, faces: Uint32Array.from(faces), overlays }
    return { ok: true, data: { filePath, format: 'gifti', vertexCount, faceCount: faces.length / 3, ...mesh, bounds: [-50, -50, -50, 50, 50, 50], center: [0, 0, 0], hemisphere: 'direito', structure: '' } }
  },
})`

/** In the middle of the picture, and towards its right and top edges. */
const PLACES = [
  [0, 0],
  [0.24, 0],
  [0, -0.24],
] as const

/** The letters of the sides that are seen there, by their colours and by what is read off under the pointer. */
async function sidesIn(page: Page): Promise<{ seen: string; read: string }> {
  const scene = page.locator('.scene')
  const { x, y, width, height } = (await scene.boundingBox())!
  // Places are fractions of the shorter side, measured from the middle, so they hit the same
  // points of the ball in any window. In a scene of 800 by 600, 0.24 is 144 pixels to the right.
  // coloursAt reckons likewise in the canvas's own pixels.
  const size = Math.min(width, height)
  let read = ''
  for (const [right, down] of PLACES) {
    await page.mouse.move(x + width / 2 + right * size, y + height / 2 + down * size)
    // The reading follows the pointer, so it is taken only after the page has had a frame to catch
    // up.
    await page.evaluate(NEXT_FRAME)
    read += await page.locator('.reading > b').innerText()
  }
  // coloursAt is source text: it is put in brackets and called with the places written as JSON.
  const seen = await page.evaluate<string>(`(${coloursAt})(${JSON.stringify(PLACES)})`)
  return { seen, read }
}
/**
 * Frame callbacks run before the painting, and the timeout set within one comes after it. As text,
 * this can be evaluated by itself and also be built into coloursAt.
 */
const NEXT_FRAME = 'new Promise((done) => requestAnimationFrame(() => setTimeout(done)))'

/**
 * A canvas drawn by WebGL gives no 2D context, so its picture is first copied to one that does;
 * this serves both ways of drawing. Shading darkens the colours, hence a channel counts as lit
 * when it exceeds half of the brightest: (120, 10, 110) gives 101, which is P. Black or an unknown
 * mix gives "?".
 */
const coloursAt = `async (places) => {
  await ${NEXT_FRAME}
  const canvas = document.querySelector('.scene canvas')
  const { width, height } = canvas
  const copy = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')
  copy.drawImage(canvas, 0, 0)
  const size = Math.min(width, height)
  return places.map(([right, down]) => {
    const { data } = copy.getImageData(width / 2 + right * size, height / 2 + down * size, 1, 1)
    const bright = [...data.subarray(0, 3)].map((part) => Number(2 * part > Math.max(...data.subarray(0, 3))))
    return { '011': 'L', 100: 'R', 101: 'P', '010': 'A', 110: 'I', '001': 'S' }[bright.join('')] ?? '?'
  }).join('')
}`

/**
 * For each view's button, the sides at the three PLACES: middle, right, top. Seen from behind,
 * "PRS" has the back in the middle, the right side at the right and the upper side on top.
 */
const EXPECTED = {
  Esquerda: 'LPS',
  Direita: 'RAS',
  Anterior: 'ALS',
  Posterior: 'PRS',
  Superior: 'SRA',
  Inferior: 'ILA',
}

/**
 * The fakes have to be in place before the click, as the conversion it starts is answered by them.
 * The name changes only the path: the ball is the same for all.
 */
async function openBall(page: Page, name: string) {
  await page.evaluate(BALL)
  await page.evaluate(`location.hash = '#/visualizador?path=/d/${name}'`)
  await page.getByRole('button', { name: 'Converter agora' }).click()
  await page.locator('.scene canvas').waitFor()
}

async function viewsOf(page: Page) {
  const views: Record<string, { seen: string; read: string }> = {}
  // One view after the other, since all share the page and its pointer.
  for (const view of Object.keys(EXPECTED)) {
    await page.getByRole('button', { name: view, exact: true }).click()
    views[view] = await sidesIn(page)
  }
  return views
}

/**
 * Drawing and reading must agree with the table and so with each other: Anterior becomes "ALS" for
 * both.
 */
const BOTH = Object.fromEntries(
  Object.entries(EXPECTED).map(([view, sides]) => [view, { seen: sides, read: sides }]),
)

test('each view shows its own side, drawn by the graphics card or without it', async () => {
  const page = await ui.open('#/visualizador', { width: 1100, height: 700 })
  await openBall(page, 'rh.pial.gii')
  expect(await page.locator('.scene .name').innerText()).toBe('Direita')
  expect(await viewsOf(page)).toEqual(BOTH)

  // The card loses the picture again and again: then the page goes on by itself, until the person tries again.
  const lose = `document.querySelector('.scene canvas').getContext('webgl2').getExtension('WEBGL_lose_context').loseContext()`
  for (let times = 0; times < 3; times++) {
    // Holds this very element. A locator would find its successor and never see that the old one
    // was taken out.
    const canvas = (await page.locator('.scene canvas').elementHandle())!
    await page.evaluate(lose)
    await expect.poll(() => canvas.evaluate((element) => element.isConnected)).toBe(false)
  }
  await page.getByText('parou várias vezes de desenhar').waitFor()
  // The page now draws without the card, and has to show the same sides.
  expect(await viewsOf(page)).toEqual(BOTH)
  expect(await seriousFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Tentar novamente' }).click()
  await page.getByText('parou várias vezes de desenhar').waitFor({ state: 'detached' })
  expect(await viewsOf(page)).toEqual(BOTH)
})

test('a surface that turns by itself stops once the system asks for less motion', async () => {
  const page = await ui.open('#/visualizador', { width: 1100, height: 700 })
  await openBall(page, 'lh.white.gii')
  const start = page.getByRole('button', { name: 'Girar sozinha' })
  await start.click()
  // The button goes away once the surface turns, so its absence is the sign that the turning has
  // begun.
  await start.waitFor({ state: 'detached' })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  expect(await page.getByRole('button', { name: 'O sistema pede menos movimento' }).isDisabled()).toBe(true)
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  // The button's return shows that the turning doesn't resume by itself when the wish for less
  // motion ends.
  await start.waitFor()
})

test('a card without room for the surface leaves the drawing to the page', async () => {
  const page = await ui.open('#/visualizador', { width: 1100, height: 700 })
  // 1285 is WebGL's OUT_OF_MEMORY. It is set on the prototype, before the ball opens, so that the
  // viewer's context reports it from its first check.
  await page.evaluate('WebGL2RenderingContext.prototype.getError = () => 1285')
  await openBall(page, 'rh.white.gii')
  await page.getByText('não cabe na memória da placa gráfica').waitFor()
  expect(await sidesIn(page)).toEqual({ seen: 'RAS', read: 'RAS' })
})

/** Writes a surface and maps of it, and tells what nibabel then reads for each vertex. */
const NIBABEL = `
import json, sys
import numpy as np
from nibabel.freesurfer import io
at = lambda name: sys.argv[1] + '/' + name
down, turn = np.mgrid[0.1:3:40j, 0:6.2:80j]
places = np.stack([30 * np.sin(down) * np.cos(turn) - 35, 80 * np.sin(down) * np.sin(turn), 50 * np.cos(down)], -1)
corner = np.arange(39 * 80).reshape(39, 80)[:, :-1]
faces = np.stack([corner, corner + 1, corner + 80, corner + 1, corner + 81, corner + 80], -1).reshape(-1, 3)
io.write_geometry(at('lh.pial'), places.reshape(-1, 3), faces)
io.write_morph_data(at('rh.thickness'), np.random.default_rng(1).normal(2.5, 0.5, 40 * 80).astype('f4'))
colours = np.array([[25, 5, 25, 0, 0], [200, 40, 10, 0, 0], [10, 90, 250, 0, 0]])
names = ['fora', 'ínsula', 'giro pré-central']
io.write_annot(at('lh.aparc.annot'), np.arange(40 * 80) // 7 % 3, colours, names, fill_ctab=True)
places, _ = io.read_geometry(at('lh.pial'))
regions, _, names = io.read_annot(at('lh.aparc.annot'))
regions = [names[region].decode() for region in regions]
print(json.dumps([places.tolist(), io.read_morph_data(at('rh.thickness')).tolist(), regions]))
`

/** What the panel tells of the vertices at ten places of the picture: index, coordinates, and value or region. */
async function readVertices(page: Page): Promise<string[][]> {
  // Panels that are hidden may still be in the document, so only the one on show is read.
  const panel = page.locator('.panel:not([hidden])')
  const { x, y, width, height } = (await panel.locator('.scene').boundingBox())!
  const size = Math.min(width, height)
  const read: string[][] = []
  // The places go from left to right, from -0.22 to 0.23 of the size, while the height cycles
  // through -0.1, 0 and 0.1. The fifth, for one, lies at -0.02 and 0.
  for (let i = 0; i < 10; i++) {
    await page.mouse.move(
      x + width / 2 + size * (0.05 * i - 0.22),
      y + height / 2 + size * (0.1 * (i % 3) - 0.1),
    )
    await page.evaluate(NEXT_FRAME)
    const facts = panel
      .locator('section', { has: page.getByRole('heading', { name: 'Vertex' }) })
      .locator('td')
    // allInnerTexts takes what is there without waiting, which is why a frame is awaited first.
    read.push(await facts.allInnerTexts())
  }
  return read
}

test('vertices, values and regions are those that nibabel reads, also of a map opened alone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'surfaces-'))
  // After -c, the folder arrives as sys.argv[1]. The script reads its own files back before it
  // prints, so the expected numbers have been through the same rounding as the files.
  const told = execFileSync('/usr/bin/python3', ['-c', NIBABEL, folder], { encoding: 'utf8' })
  const [places, thickness, regions] = JSON.parse(told) as [number[][], number[], string[]]
  // The panel itself says which vertex it hit; the test then checks that place and value belong to
  // that one. "1,234" is read as 1234, and with 3200 vertices there is one comma at most. A place
  // like [-35, 12.34, 5] is expected as "-35.0, 12.3, 5.0 mm".
  const expected = (read: string[][], value: (vertex: number) => string) =>
    read.map(([index]) => {
      const vertex = Number(index!.replace(',', ''))
      return [index, `${places[vertex]!.map((part) => part.toFixed(1)).join(', ')} mm`, value(vertex)]
    })

  const { page, close } = await openApp({ environment: { LUMACREST_CHOOSE: join(folder, 'rh.thickness') } })
  const open = async (name: string) => {
    await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(join(folder, name))}'`)
    await page.getByRole('button', { name: 'Convert now' }).click()
    await page.locator('.panel:not([hidden]) .scene canvas').waitFor()
  }
  await open('lh.pial')
  await page.getByText(join(folder, 'lh.pial'), { exact: true }).last().waitFor()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  // The thickness is of the right hemisphere and the surface of the left. That brings a warning,
  // but the values are shown all the same.
  await page.getByText('The map belongs to the other hemisphere').waitFor()
  const values = await readVertices(page)
  // Four significant digits without trailing zeros: 2.45678 is shown as 2.457, and 2.5 stays 2.5.
  expect(values).toEqual(expected(values, (vertex) => String(Number(thickness[vertex]!.toPrecision(4)))))

  // An annotation holds no coordinates, yet those of lh.pial are expected, the one surface in the
  // folder.
  await open('lh.aparc.annot')
  const names = await readVertices(page)
  // Takes off a number in brackets behind the region's name, as in "ínsula (12)", which nibabel's
  // list doesn't have.
  expect(names.map(([index, place, region]) => [index, place, region!.replace(/ \(\d+\)$/, '')])).toEqual(
    expected(names, (vertex) => regions[vertex]!),
  )
  // Without this, a pointer stuck on one vertex would pass the comparisons above.
  expect(new Set(names.map(([index]) => index)).size).toBeGreaterThan(5)
  await close()
})
