import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { runCard } from '../tools/card-runner'
import { readCards } from '../tools/cards.mjs'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'image-models-bench-'))
const programs = resolve('r-library/lib/python')
const weights = join(folder, 'synthstrip', 'model.safetensors')
mkdirSync(join(folder, 'synthstrip'))
writeFileSync(join(folder, 'synthstrip', 'provenance.json'), '{}')
const python = (words: string[], cwd = '.') =>
  execFileSync('/usr/bin/python3', ['-B', ...words], { cwd, encoding: 'utf8' })
python(['strip.py', weights, programs, 'full'], 'r-library/tests')
process.env.TV_MODELOS_DIR = folder
process.env.TV_PYTHON = '/usr/bin/python3'

const NETWORK = `
import sys, time
start = time.perf_counter()
sys.path.insert(0, "${programs}")
import nibabel, numpy as np, strip, torch
from nibabel.processing import conform, resample_from_to
head = nibabel.load("examples/cabeca-t1.nii.gz")
ready = conform(head, (192, 256, 256), (1, 1, 1), orientation="LIA")
voxels = ready.get_fdata(dtype=np.float32)
voxels = np.clip(voxels / np.percentile(voxels, 99), 0, 1)
with torch.inference_mode():
    distance = strip.fill_network("${weights}")(torch.from_numpy(voxels)[None, None])[0, 0].numpy()
mask = resample_from_to(nibabel.Nifti1Image(distance, ready.affine), head, order=1).get_fdata() < 1
nibabel.save(nibabel.Nifti1Image(mask.astype(np.uint8), head.affine), "${folder}/mask.nii.gz")
print(1000 * (time.perf_counter() - start))
`

async function extract(): Promise<number> {
  const card = readCards('r-library').find(({ id }) => id === 'extrair-encefalo-synthstrip')!
  const {
    seconds,
    exitCode,
    console,
    folder: job,
  } = await runCard({ card, files: ['examples/cabeca-t1.nii.gz'] })
  if (exitCode !== 0) throw new Error(console)
  rmSync(job, { recursive: true })
  return 1000 * seconds
}

const benchmarks: Benchmark[] = [
  {
    name: 'The card "extrair-encefalo-synthstrip" on a head',
    ours: extract,
    beside: 'nibabel and the network alone',
    theirs: () => Number(python(['-c', NETWORK])),
    runs: 1,
    end: () => rmSync(folder, { recursive: true }),
  },
]
export default benchmarks
