/*
 * Times seeds growing through a noisy ball of 256³ voxels, and the longest wait while they do.
 * Volume and seeds are built once as the module loads, and both entries share them through `grow`.
 * SciPy builds its own volume by the same formula in a separate process, so the two differ only in
 * their noise.
 */
import { execFileSync } from 'node:child_process'
import { runnerImport } from 'vite'
import { type Benchmark, longestWaitDuring } from './frame'

/** The page's sources are compiled for a browser, so their types don't reach here. */
type FromPage = Record<string, (...args: unknown[]) => Promise<unknown>>
const { crescerDeSementes } = (await runnerImport<FromPage>('./ui/viewer/segmentation/algorithms/growth.ts'))
  .module

const SIZE = 256
const DIMS = [SIZE, SIZE, SIZE]
/** Seeds of 5 × 5 × 5 voxels, at 27 places, with four labels. */
const PLACES = [40, 120, 200]

const volume = new Float32Array(SIZE ** 3)
const seeds = new Uint8Array(SIZE ** 3)
for (let i = 0; i < volume.length; i++) {
  // x runs fastest: i = x + 256·y + 65,536·z.
  const place = [i % SIZE, Math.floor(i / SIZE) % SIZE, Math.floor(i / SIZE ** 2)]
  const radius = Math.hypot(...place.map((at) => at / 128 - 1))
  // From about 1000 at the centre the ball falls to 200 at its edge; the dark outside stays below
  // 6. Whole numbers, as `astype(np.uint16)` gives SciPy.
  volume[i] = Math.floor(radius < 0.8 ? 1000 * (1 - radius) + 60 * Math.random() : 6 * Math.random())
  const nearest = place.map((at) => PLACES.findIndex((start) => at >= start && at < start + 5))
  // A voxel is a seed only if all three coordinates fall in a place: (41, 122, 203) has the
  // indices 0, 1 and 2, so its label is 1 + 3 % 4 = 4.
  if (!nearest.includes(-1)) seeds[i] = 1 + (nearest.reduce((sum, index) => sum + index) % 4)
}

const WATERSHED = `
import time
import numpy as np
from scipy import ndimage
z, y, x = np.ogrid[:${SIZE}, :${SIZE}, :${SIZE}]
radius = np.sqrt((x / 128 - 1) ** 2 + (y / 128 - 1) ** 2 + (z / 128 - 1) ** 2)
noise = np.random.default_rng().random(radius.shape)
volume = np.where(radius < 0.8, 1000 * (1 - radius) + 60 * noise, 6 * noise).astype(np.uint16)
seeds = np.zeros(volume.shape, np.int16)
for i, a in enumerate(${JSON.stringify(PLACES)}):
    for j, b in enumerate(${JSON.stringify(PLACES)}):
        for k, c in enumerate(${JSON.stringify(PLACES)}):
            seeds[a:a + 5, b:b + 5, c:c + 5] = 1 + (i + j + k) % 4
start = time.perf_counter()
ndimage.watershed_ift(volume, seeds)
print(1000 * (time.perf_counter() - start))
`

const grow = () => crescerDeSementes!(volume, seeds, DIMS)

export default [
  {
    name: 'Seeds growing through a 256³ volume',
    ours: grow,
    beside: 'scipy: watershed_ift; 5 times as long is allowed',
    // The script prints its own milliseconds, so starting Python and building the volume don't
    // count.
    theirs: () => Number(execFileSync('/usr/bin/python3', ['-c', WATERSHED])),
    runs: 1,
  },
  {
    name: 'Longest wait of the page meanwhile',
    ours: () => longestWaitDuring(grow),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
    runs: 1,
  },
] satisfies Benchmark[]
