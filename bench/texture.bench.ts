/*
 * Times how a volume of 256³ values is made ready as a texture, against the same flip, scaling and
 * conversion to half floats in numpy. Each call of `prepareNext` hands in the result of the one
 * before, as when a series plays, and three calls run before any is measured.
 */
import { execFileSync } from 'node:child_process'
import { runnerImport } from 'vite'
import type { Benchmark } from './frame'

/** The page's sources are compiled for a browser, so their types don't reach here. */
type FromPage = Record<string, (...args: unknown[]) => unknown>
const { prepararVolume } = (await runnerImport<FromPage>('./ui/viewer/solid/volume.ts')).module

const SIZE = 256
const frame = new Float32Array(SIZE ** 3).map(() => 1000 * Math.random())
let texture: unknown

/**
 * The first call passes undefined, each later one the previous texture. The range matches the
 * random values, which run from 0 to 1000.
 */
function prepareNext() {
  const range = { min: 0, max: 1000 }
  const dims = [SIZE, SIZE, SIZE]
  texture = prepararVolume!(frame, dims, [1, 1, 1], range, null, ['L', 'P', 'S'], 512, true, texture)
}
// A series plays on: neither new arrays nor compiling count.
for (let i = 0; i < 3; i++) prepareNext()

/**
 * Only the fourth pass is printed, so numpy gets three to warm up as well. The factor 0.001 brings
 * 0 to 1000 onto 0 to 1.
 */
const PYTHON = `
import time
import numpy as np
frame = np.random.default_rng(1).random((${SIZE}, ${SIZE}, ${SIZE}), dtype=np.float32) * np.float32(1000)
for _ in range(4):
    start = time.perf_counter()
    ((frame[:, ::-1, ::-1] - np.float32(0)) * np.float32(0.001)).astype(np.float16)
    took = time.perf_counter() - start
print(1000 * took)
`

export default [
  {
    name: 'Preparing the next time point of 256³ for the solid',
    ours: prepareNext,
    beside: 'numpy: flipped, scaled, as half floats',
    theirs: () => Number(execFileSync('/usr/bin/python3', ['-c', PYTHON])),
  },
] satisfies Benchmark[]
