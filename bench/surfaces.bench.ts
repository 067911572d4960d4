/*
 * Measures the surface viewer with one large sphere, against numpy and NiiVue. On loading, the
 * module builds the sphere and writes it twice: as a FreeSurfer file for the two viewers and as
 * raw arrays for numpy. The windows come from `turning`, which opens them at the first use and
 * keeps them for all later benchmarks. The last entry closes them and removes the folder, so it
 * has to stay last.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { calcularNormais } from '../main/imaging/surface/geometry'
import { areaTotal } from '../ui/viewer/surfaces/mesh'
import type { Benchmark } from './frame'
import { turning } from './turning'

const READINGS = 40

const folder = mkdtempSync(join(tmpdir(), 'surfaces-'))
const sphere = join(folder, 'lh.sphere')
const { vertices, faces } = makeSphere(7)
// Both functions are hoisted, but freesurferFile reads `vertices` and `faces`, so it can run only
// below their declaration.
writeFileSync(sphere, freesurferFile())
writeFileSync(join(folder, 'vertices.f32'), vertices)
writeFileSync(join(folder, 'faces.u32'), faces)

/** An icosahedron whose triangles were split in four so many times: 163,842 vertices after seven. */
function makeSphere(times: number) {
  const golden = (1 + Math.sqrt(5)) / 2
  const places: number[][] = []
  // Pushes the place out to a radius of 100 and answers its index, which is the new length less
  // one.
  const add = (place: number[]) => places.push(place.map((part) => (100 * part) / Math.hypot(...place))) - 1
  // Two signs, two signs and three turns give the 12 corners.
  for (const a of [-1, 1])
    for (const b of [-golden, golden]) for (const turn of [0, 1, 2]) add(turned([a, b, 0], turn))
  // At a radius of 100 neighbouring corners lie about 105 apart and the next ones about 170, so
  // 120 tells them apart.
  const near = (i: number, j: number) =>
    i !== j && Math.hypot(...places[i]!.map((part, k) => part - places[j]![k]!)) < 120
  let triangles: number[][] = []
  // With a < b < c each of the 20 triangles is found once.
  for (let a = 0; a < 12; a++)
    for (let b = a + 1; b < 12; b++)
      for (let c = b + 1; c < 12; c++) if (near(a, b) && near(b, c) && near(a, c)) triangles.push([a, b, c])
  // Each round makes four triangles of one: 20 × 4^7 = 327,680 after seven.
  for (let time = 0; time < times; time++) {
    const between = new Map<number, number>()
    const middle = (a: number, b: number) => {
      // The smaller index goes first, so that both triangles at an edge find the same middle: 12
      // and 3 give 3000012, as do 3 and 12. This holds while there are fewer than a million
      // vertices.
      const key = Math.min(a, b) * 1e6 + Math.max(a, b)
      // The sum needs no halving, because `add` scales every place to the radius anyway.
      const known = between.get(key) ?? add(places[a]!.map((part, i) => part + places[b]![i]!))
      between.set(key, known)
      return known
    }
    triangles = triangles.flatMap(([a, b, c]) => {
      const [ab, bc, ca] = [middle(a!, b!), middle(b!, c!), middle(c!, a!)]
      return [
        [a!, ab, ca],
        [ab, b!, bc],
        [ca, bc, c!],
        [ab, bc, ca],
      ]
    })
  }
  return { vertices: Float32Array.from(places.flat()), faces: Uint32Array.from(triangles.flat()) }
}

/**
 * Moves the parts round in a circle: [a, b, 0] becomes [b, 0, a] after one turn and [0, a, b]
 * after two.
 */
function turned(place: number[], turn: number): number[] {
  return place.map((_, i) => place[(i + turn) % 3]!)
}

function freesurferFile(): Buffer {
  const head = Buffer.concat([
    Buffer.from([255, 255, 254]),
    Buffer.from('created for a benchmark\n\n'),
    Buffer.alloc(8),
  ])
  // The last eight bytes of the head hold the number of vertices and then of triangles, each a
  // third of the array's length.
  head.writeInt32BE(vertices.length / 3, head.length - 8)
  head.writeInt32BE(faces.length / 3, head.length - 4)
  // swap32 works in place on the memory it is given, so without the copy by `slice` it would spoil
  // the arrays that the benchmarks still use.
  const bigEndian = (values: Float32Array | Uint32Array) =>
    Buffer.from(values.slice().buffer as ArrayBuffer).swap32()
  // NiiVue also reads what FreeSurfer writes behind the triangles.
  return Buffer.concat([head, bigEndian(vertices), bigEndian(faces), Buffer.alloc(12)])
}

const { picturesPerSecond, turnApp, close } = turning({
  width: 900,
  height: 600,
  async show({ page }) {
    await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(sphere)}'`)
    await page.getByRole('button', { name: 'Convert now' }).click()
    return '.scene'
  },
  isWhole: (page) => page.locator('.scene canvas').waitFor(),
  file: sphere,
  add: "nv.addMesh(await niivue.NVMesh.readMesh(bytes.buffer, 'lh.sphere', nv.gl))",
})

/** How often the read-out tells another vertex while the pointer passes over the surface. */
async function readingsPerSecond(): Promise<number> {
  // The gesture has ended with the button released, so the movements below only hover. Changes
  // that reach the observer together count as one reading. 40 readings in 500 ms would give 80 a
  // second.
  const page = await turnApp()
  await page.evaluate(`{
    globalThis.readings = 0
    const seen = new MutationObserver(() => globalThis.readings++)
    seen.observe(document.querySelector('.reading'), { subtree: true, characterData: true, childList: true })
  }`)
  const begun = performance.now()
  const { x, y } = (await page.locator('canvas').first().boundingBox())!
  for (let i = 1; i <= READINGS; i++) await page.mouse.move(x + 400 + 2 * i, y + 300 + i)
  return (1000 * (await page.evaluate<number>('readings'))) / (performance.now() - begun)
}

/** In the page, so that only its own time counts. */
function millisecondsFor(page: Page, work: string): Promise<number> {
  // `work` is pasted into an async function, so it may await, and its own names don't leak into
  // the page.
  return page.evaluate<number>(`(async () => {
    const begun = performance.now()
    ${work}
    return performance.now() - begun
  })()`)
}

async function firstPicture(): Promise<number> {
  const page = await turnApp()
  await page.keyboard.press('Control+w')
  await page.evaluate(`location.hash = '#/visualizador'`)
  // The old scene must be gone first, or FIRST_PICTURE would find its canvas at once and measure
  // nothing. The button is awaited here but clicked there, so that the time begins with the click.
  await page.locator('.scene').waitFor({ state: 'detached' })
  await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(sphere)}'`)
  await page.getByRole('button', { name: 'Convert now' }).waitFor()
  return millisecondsFor(page, FIRST_PICTURE)
}

/**
 * Looks for the canvas once a frame, then gives it one more frame to draw. getContext answers the
 * context that the canvas already has.
 */
const FIRST_PICTURE = `
  document.querySelector('.conversion .button').click()
  let canvas
  do await new Promise(requestAnimationFrame)
  while (!(canvas = document.querySelector('.scene canvas')))
  await new Promise(requestAnimationFrame)
  const gl = canvas.getContext('webgl2')
  // Waits for the card.
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
`

/**
 * Both kinds start from the cross product of two edges, whose length is twice the triangle's area.
 * For the normals, bincount adds it up at each corner, so larger triangles weigh more. The files
 * are read before the clock starts.
 */
const NUMPY = `
import sys, time
import numpy as np
folder, what = sys.argv[1:]
v = np.fromfile(folder + '/vertices.f32', 'f4').reshape(-1, 3)
f = np.fromfile(folder + '/faces.u32', 'u4').reshape(-1, 3)
begun = time.perf_counter()
cross = np.cross(v[f[:, 1]] - v[f[:, 0]], v[f[:, 2]] - v[f[:, 0]])
if what == 'area':
    np.linalg.norm(cross, axis=1).sum() / 2
else:
    normals = np.stack([sum(np.bincount(f[:, c], cross[:, axis], len(v)) for c in range(3)) for axis in range(3)], 1)
    normals /= np.linalg.norm(normals, axis=1)[:, None]
print(1000 * (time.perf_counter() - begun))
`
const numpy = (what: 'area' | 'normals') =>
  Number(execFileSync('/usr/bin/python3', ['-c', NUMPY, folder, what], { encoding: 'utf8' }))

export default [
  {
    name: 'The normals of 163,842 vertices',
    ours: () => calcularNormais(vertices, faces),
    beside: 'numpy',
    theirs: () => numpy('normals'),
  },
  {
    name: 'Their area',
    ours: () => void areaTotal(vertices, faces),
    beside: 'numpy',
    theirs: () => numpy('area'),
  },
  {
    name: 'Turning 163,842 vertices',
    ours: () => picturesPerSecond('app'),
    beside: 'NiiVue; as many are promised',
    theirs: () => picturesPerSecond('niivue'),
    unit: 'pictures/s',
    runs: 3,
  },
  {
    name: 'Reading off the vertex under the pointer',
    ours: readingsPerSecond,
    beside: 'pictures of NiiVue',
    theirs: () => picturesPerSecond('niivue'),
    unit: 'a second',
    runs: 3,
  },
  {
    name: 'The first picture of a surface, from the cache',
    ours: firstPicture,
    beside: 'reading it alone; twice as long is promised',
    // turnApp is awaited while the arguments are made, so opening and turning stay outside the
    // measured time.
    theirs: async () =>
      millisecondsFor(await turnApp(), `await lumacrest.img.surface(${JSON.stringify(sphere)})`),
    runs: 5,
    async end() {
      await close()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
