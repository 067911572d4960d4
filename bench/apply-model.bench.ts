import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { launch } from '../tools/launch'
import { attachSignedIn } from '../tools/request/page'
import type { Benchmark } from './frame'
import { noisyBall } from './noisy-ball'

const folder = mkdtempSync(join(tmpdir(), 'apply-model-bench-'))
const names = ['ce-gd_T1w', 'T1w', 'T2w', 'FLAIR'].map((name) => `sub-01_${name}.nii.gz`)
const paths = names.map((name) => join(folder, name))
const ball = noisyBall()
for (const path of paths) writeFileSync(path, ball)

const PYTHON = `
import time
import nibabel, numpy as np
start = time.perf_counter()
for path in ${JSON.stringify(paths)}:
    image = nibabel.load(path)
    image.shape, image.header.get_zooms(), image.affine
    voxels = np.asanyarray(image.dataobj)
    faces = [np.take(voxels, side, axis) for axis in range(3) for side in (0, -1)]
    np.count_nonzero(voxels) / voxels.size, sum(map(np.count_nonzero, faces)) / sum(face.size for face in faces)
print(1000 * (time.perf_counter() - start))
`

const app = await launch()
// A testing tool would have every byte that reaches the page told to itself.
const page = await attachSignedIn(app)

/** Runs in the page: answers the first element with this text, as soon as it is there. */
const FIND = `async (selector, text) => {
  for (;;) {
    const found = [...document.querySelectorAll(selector)].find(({ textContent }) => textContent.includes(text))
    if (found) return found
    await new Promise(requestAnimationFrame)
  }
}`

for (const [i, path] of paths.entries()) {
  await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(path)}'`)
  await page.evaluate(`(${FIND})('[role=tab]', '${names[i]}').then(() => {})`)
}
await page.evaluate(`location.hash = '#/visualizador?acao=aplicar-ia'`)

let opened = 0

/** Answers the milliseconds from the press of the button until every demand is checked. */
function check(): Promise<unknown> {
  opened++
  for (const path of paths) utimesSync(path, 1, opened) // else the second time it would know them
  return page.evaluate(`(async () => {
    const find = ${FIND}
    const run = await find('[role=dialog] button', 'Run with the 4 volumes')
    const start = performance.now()
    run.click()
    await find('.reason', 'Confirm')
    const took = performance.now() - start
    ;(await find('[role=dialog] button', 'Cancel')).click()
    return took
  })()`)
}

export default [
  {
    name: 'Four volumes of 256³ checked before a model runs',
    ours: check,
    beside: 'nibabel and numpy',
    theirs: () => Number(execFileSync('/usr/bin/python3', ['-c', PYTHON])),
    async end() {
      await app.close()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
