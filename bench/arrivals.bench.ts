/*
 * Measures, through framesMissed, two screens of the application while 5,000 files are being
 * downloaded. On load a local server starts, its address goes into the environment and the data
 * set is published there. For each screen, prepare starts the download in the page, opens the
 * screen and waits for its first row, and play then moves the mouse.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { startStandIn } from '../e2e/stand-in'
import { publishedFiles } from '../e2e/stand-in/openneuro'
import type { Benchmark } from './frame'
import { framesMissed } from './frames'

const files = Object.fromEntries(Array.from({ length: 5000 }, (_, i) => [`sub-${i % 50}/scan-${i}.nii`, 500]))
const DATASET = { id: 'ds000001', versions: [{ tag: '1.0.0', created: '2024-01-01T00:00:00Z', files }] }

const standIn = await startStandIn()
process.env.LUMACREST_STAND_IN = standIn.address
standIn.publish(DATASET)
// Three come at a time, and each tells of itself at least twice.
for (const { address, content } of publishedFiles(DATASET)) standIn.answer(address, { content, delayMs: 400 })

function whileFilesArrive(screen: string, address: string, row: string): Benchmark {
  return framesMissed({
    name: `${screen} while 5,000 files arrive`,
    async prepare({ page }) {
      const started = await page.evaluate(
        (datasetId) => lumacrest.downloads.dataset({ datasetId, tag: '1.0.0', maxFiles: 5000 }),
        DATASET.id,
      )
      if (!started.ok) throw new Error(started.error)
      await page.evaluate(`location.hash = '${address}'`)
      await page.locator(row).first().waitFor()
    },
    // Forty steps with 100 ms between them last about four seconds, far less than the delayed
    // answers need, so files still arrive when the mouse stops.
    async play({ mouse }) {
      for (let step = 0; step < 40; step++) {
        await mouse.move(400 + 10 * step, 300 + 5 * step)
        await pause(100)
      }
    },
  })
}

export default [
  whileFilesArrive('Dashboard', '#/painel', '.dashboard .entry'),
  whileFilesArrive('History', '#/historico?aba=downloads', '.downloads tbody tr'),
] satisfies Benchmark[]
