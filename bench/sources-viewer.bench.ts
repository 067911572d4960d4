/*
 * Measures the viewer on a surface of many vertices with a time series: frames missed while it
 * plays, and the speed of turning, beside NiiVue. While the module loads, writeResult stores the
 * same ball twice, as a result for the application and as a mesh for NiiVue. Both benchmarks open
 * that result through the same address.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { writeBall } from '../e2e/ball'
import type { Benchmark } from './frame'
import { framesMissed } from './frames'
import { sizeScene, turning } from './turning'

const SIZE = { width: 1800, height: 1200 }
const SCENE = '.panels > .scene:not(.time)'
const INSTANTS = 40
const PLAYED_MS = 2000

const folder = mkdtempSync(join(tmpdir(), 'sources-'))
const map = join(folder, 'superficie-fonte')
const mesh = join(folder, 'ball.mz3')
writeResult()

function writeResult() {
  const { vertices, faces } = writeBall(map, 400, 410)
  const count = vertices.length / 3
  // Scattered values from 0 up to just under 1, the same in every run. Index 1 gives 7,919 % 1,009
  // = 856, so about 0.85.
  const series = Float32Array.from({ length: INSTANTS * count }, (_, i) => ((i * 7919) % 1009) / 1009)
  writeFileSync(join(map, 'serie-fonte.f32'), Buffer.from(series.buffer))
  const tempos = Array.from({ length: INSTANTS }, (_, k) => k / 100)
  writeFileSync(join(map, 'serie-fonte.json'), JSON.stringify({ n_pos: count, n_eletrodos: 64, tempos }))
  // NiiVue's own format: that it has faces and vertices, how many, then both.
  const head = Buffer.alloc(16)
  head.writeUInt16LE(0x5a4d, 0)
  head.writeUInt16LE(3, 2)
  head.writeUInt32LE(faces.length / 3, 4)
  head.writeUInt32LE(count, 8)
  // The header's two counts have to match these arrays, which follow it directly, faces before
  // vertices.
  writeFileSync(mesh, Buffer.concat([head, Buffer.from(faces.buffer), Buffer.from(vertices.buffer)]))
}

const show = `location.hash = '#/visualizador?path=${encodeURIComponent(join(map, 'malha.json'))}'`

const { picturesPerSecond, close } = turning({
  ...SIZE,
  async show({ page }) {
    await page.evaluate(show)
    return SCENE
  },
  // Waits a fixed half second and looks at nothing in the page.
  isWhole: () => pause(500),
  file: mesh,
  add: "nv.addMesh(await niivue.NVMesh.readMesh(bytes.buffer, 'ball.mz3', nv.gl))",
})

export default [
  framesMissed({
    name: 'Playing 20 instants a second on 164,000 vertices',
    async prepare({ page }) {
      await page.evaluate(show)
      await sizeScene(page, SCENE, SIZE)
      await page.getByLabel('Speed').selectOption({ label: '20 inst./s' })
      await page.getByRole('button', { name: 'Play', exact: true }).click()
      // Lets the playing get under way before the gesture begins.
      await pause(500)
    },
    // Nothing is moved here, as the series plays by itself. Two seconds at 20 instants a second
    // are 40, the length of the series.
    play: () => pause(PLAYED_MS),
  }),
  {
    name: 'Turning 164,000 vertices',
    ours: () => picturesPerSecond('app'),
    beside: 'NiiVue; three times as many are promised',
    theirs: () => picturesPerSecond('niivue'),
    unit: 'pictures/s',
    runs: 3,
    async end() {
      // The application and NiiVue are closed before the files they were given are removed.
      await close()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
