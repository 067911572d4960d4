/*
 * Compares reading an hour of samples from a compressed HDF5 file with h5py doing the same. The
 * file is written once as the module loads, with the same samples in two layouts. `page` walks
 * through a dataset in 120 pages of 300 rows, and `library` times a Python expression on the same
 * file.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { dataOf } from '../main/app'
import { openHdf5 } from '../main/signals/hdf5'
import type { Benchmark } from './frame'

const ROWS = 36_000
const PAGE_ROWS = 300
const CHANNELS = 200

const folder = mkdtempSync(join(tmpdir(), 'hdf5-bench-'))
/**
 * Scripts run inside the folder, so "hour.h5" needs no path. What they print must be one number,
 * hence the `print(0)` of the script that only writes.
 */
const python = (script: string) =>
  Number(execFileSync('/usr/bin/python3', ['-c', script], { cwd: folder, encoding: 'utf8' }))

/** An hour in chunks as the library chooses them, and in a single one. */
python(`
import h5py, numpy
samples = numpy.random.default_rng(1).normal(0, 1, (${ROWS}, ${CHANNELS})).cumsum(0).round(3)
with h5py.File("hour.h5", "w") as file:
    options = {"data": samples, "compression": "gzip", "shuffle": True}
    file.create_dataset("many", chunks=True, **options)
    file.create_dataset("one", chunks=samples.shape, **options)
print(0)`)

async function page(name: string): Promise<void> {
  const file = dataOf(await openHdf5(join(folder, 'hour.h5')))
  const dataset = (await file.dataset(name))!
  for (let row = 0; row < ROWS; row += PAGE_ROWS) {
    const values = await dataset.readRows(row, PAGE_ROWS)
    // A short page would make the reading look faster than it is. ROWS is a multiple of PAGE_ROWS,
    // so the last page is full too.
    if (values.length !== PAGE_ROWS * CHANNELS) throw new Error('A page is not whole')
  }
  await file.close()
}

/**
 * `reading` lands inside an indented `with` block, so it has to be a single line.
 */
const library = (reading: string) => () =>
  python(`
import h5py, time
start = time.perf_counter()
with h5py.File("hour.h5") as file:
    ${reading}
print(1000 * (time.perf_counter() - start))`)

const pages = `[file["many"][row:row + ${PAGE_ROWS}] for row in range(0, ${ROWS}, ${PAGE_ROWS})]`

export default [
  {
    name: 'An hour of 200 channels, compressed, by pages',
    ours: () => page('many'),
    beside: 'h5py',
    theirs: library(pages),
  },
  {
    name: 'The same in a single chunk',
    ours: () => page('one'),
    beside: 'h5py, all at once',
    theirs: library('file["one"][:]'),
    // Both entries read this file, so it can go only after the last of them.
    end: () => rmSync(folder, { recursive: true }),
  },
] satisfies Benchmark[]
