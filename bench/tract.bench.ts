/*
 * Times loading about a million streamline points from a TRK and a TCK file, against nibabel.
 * Python writes both files from the same lines while the module loads, so they exist before a
 * benchmark runs.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { tractLoad } from '../main/imaging'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'tract-bench-'))

/**
 * The upper bound 81 is left out, so lines have 20 to 80 points, 50 on average: 20,000 of them
 * make about a million. The seed fixes these lengths.
 */
const MAKE = `
import nibabel as nib, numpy as np
lengths = np.random.default_rng(3).integers(20, 81, 20000)
lines = [np.cumsum(np.random.normal(0, 1, (n, 3)), 0).astype("f4") for n in lengths]
tractogram = nib.streamlines.Tractogram(lines, affine_to_rasmm=np.eye(4))
place = {"voxel_to_rasmm": np.diag([2, 2, 2, 1]), "voxel_sizes": (2, 2, 2), "voxel_order": "RAS"}
nib.streamlines.save(tractogram, "${folder}/million.trk", header=place)
nib.streamlines.save(tractogram, "${folder}/million.tck")
`
execFileSync('/usr/bin/python3', ['-c', MAKE])

const READ = `
import sys, time
import nibabel
start = time.perf_counter()
nibabel.streamlines.load(sys.argv[1]).streamlines.get_data()
print(1000 * (time.perf_counter() - start))
`

const benchmarks = ['million.trk', 'million.tck'].map((name): Benchmark => {
  const path = join(folder, name)
  return {
    name: `Load a million points, ${name.slice(-3).toUpperCase()}`,
    ours: async () => {
      // A failed load answers with `ok` false rather than a time, so it has to throw here or it
      // would count as a quick one.
      const loaded = await tractLoad(path)
      if (!loaded.ok) throw new Error(loaded.error)
    },
    beside: 'nibabel',
    theirs: () => Number(execFileSync('/usr/bin/python3', ['-c', READ, path])),
    end: () => rmSync(path),
  }
})
export default benchmarks
