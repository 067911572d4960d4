/*
 * Times the reading of one gzipped volume against nibabel and numpy, first in this process, then
 * through the signed-in page, and last by the wait it causes others. Loading the module already
 * writes the volume and launches the app. The benchmarks share both, so their order matters: the
 * app closes after the second, and the folder goes after the third, which reads in this process.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { readNifti } from '../main/imaging'
import { launch } from '../tools/launch'
import { attachSignedIn } from '../tools/request/page'
import { type Benchmark, longestWaitDuring } from './frame'
import { noisyBall } from './noisy-ball'

const folder = mkdtempSync(join(tmpdir(), 'volume-bench-'))
const path = join(folder, 'head.nii.gz')
writeFileSync(path, noisyBall())

const PYTHON = `
import time
import nibabel, numpy as np
start = time.perf_counter()
voxels = nibabel.load("${path}").get_fdata(dtype=np.float32)
voxels.min(), voxels.max(), voxels.mean(), voxels.std(), np.count_nonzero(voxels)
counts, edges = np.histogram(voxels, 512)
np.interp([0.02 * voxels.size, 0.98 * voxels.size], np.cumsum(counts), edges[1:]), counts.reshape(128, 4).sum(1)
print(1000 * (time.perf_counter() - start))
`

/**
 * Python prints its own measure, so its start and its imports are not counted; Number ignores the
 * line break at the end.
 */
const nibabel = () => Number(execFileSync('/usr/bin/python3', ['-c', PYTHON]))

const app = await launch()
const page = await attachSignedIn(app)

let opened = 0

async function open(): Promise<void> {
  utimesSync(path, 1, ++opened) // else the second time it would come from memory
  const read = await readNifti(path)
  if (!read.ok) throw new Error(read.error)
}

/** Answers the milliseconds that the page waits. */
function askFromPage(): Promise<unknown> {
  // Shares the counter with open, so no two readings see the same modification time.
  utimesSync(path, 1, ++opened)
  return page.evaluate(`(async () => {
    const start = performance.now()
    const read = await lumacrest.img.nifti(${JSON.stringify(path)})
    if (!read.ok) throw new Error(read.error)
    return performance.now() - start
  })()`)
}

const benchmarks: Benchmark[] = [
  {
    name: 'Open a gzipped 256³ volume, with statistics',
    ours: open,
    beside: 'nibabel and numpy',
    theirs: nibabel,
  },
  {
    name: 'The same, asked by the page, until it has the voxels',
    ours: askFromPage,
    beside: 'nibabel and numpy',
    theirs: nibabel,
    end: app.close,
  },
  {
    name: 'Longest wait of other requests meanwhile',
    ours: () => longestWaitDuring(open),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
    // Belongs to the last benchmark, since each one reads the volume in this folder.
    end: () => rmSync(folder, { recursive: true }),
  },
]
export default benchmarks
