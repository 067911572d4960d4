import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { readCards } from '../tools/cards.mjs'
import { runCard } from '../tools/run-card.mjs'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'cards-bench-'))
const head = join(folder, 'head.nii.gz')

/** The example head, brought to 256³ voxels with fresh noise. */
const MAKE = `
import nibabel, numpy as np
from scipy.ndimage import zoom
small = nibabel.load("examples/cabeca-t1.nii.gz")
large = zoom(np.asarray(small.dataobj, np.float32), [256 / n for n in small.shape], order=1)
large += np.random.default_rng(1).normal(0, 3, large.shape)
nibabel.save(nibabel.Nifti1Image(np.maximum(large, 0).astype(np.int16), np.diag([0.7, 0.8, 0.7, 1])), "${head}")
`
python(MAKE)

const INSPECT = `
import time
start = time.perf_counter()
import nibabel, numpy as np
import matplotlib
matplotlib.use("Agg")
from matplotlib import pyplot
voxels = np.asarray(nibabel.load("${head}").dataobj)
inside = voxels[voxels > 0.1 * voxels.max()]
for values in (voxels, inside):
    values.mean(), values.std(), np.percentile(values, [2, 50, 98])
pyplot.hist(inside, 80)
pyplot.savefig("${folder}/histogram.png")
_, axes = pyplot.subplots(3, 4)
for axis, place in zip(axes.flat, np.linspace(20, 236, 12, dtype=int)):
    axis.imshow(voxels[:, :, place].T, cmap="gray")
pyplot.savefig("${folder}/slices.png")
print(1000 * (time.perf_counter() - start))
`

function python(code: string): string {
  return execFileSync('/usr/bin/python3', ['-c', code], { encoding: 'utf8' })
}

async function run(id: string, files: string[]): Promise<number> {
  const card = readCards('r-library').find((each) => each.id === id)!
  const { seconds, exitCode, console, folder: job } = await runCard({ card, files })
  if (exitCode !== 0) throw new Error(console)
  rmSync(job, { recursive: true })
  return 1000 * seconds
}

const benchmarks: Benchmark[] = [
  {
    name: 'The card "inspecao-nifti" on a 256³ volume',
    ours: () => run('inspecao-nifti', [head]),
    beside: 'nibabel, numpy and matplotlib',
    theirs: () => Number(python(INSPECT)),
    runs: 3,
    end: () => rmSync(folder, { recursive: true }),
  },
]
export default benchmarks
