/*
 * Times two steps of drawing slices, colouring a megapixel and taking the maximum through a
 * volume, beside numpy. The page's functions are loaded through Vite and work on arrays made
 * beforehand. Both sides run their work twice and report the second time, and numpy makes similar
 * random data of its own.
 */
import { execFileSync } from 'node:child_process'
import { runnerImport } from 'vite'
import type { Benchmark } from './frame'

/** The page's sources are compiled for a browser, so their types don't reach here. */
type FromPage = Record<string, (...args: unknown[]) => unknown>
const { extrairPlano } = (await runnerImport<FromPage>('./ui/viewer/kit/extract.ts')).module
const { sliceToImageData } = (await runnerImport<FromPage>('./ui/viewer/kit/colour.ts')).module

const SIDE = 1024
const slice = Float32Array.from({ length: SIDE ** 2 }, (_, i) => noisyCone(i % SIDE, Math.floor(i / SIDE)))
/**
 * The picture is made once and handed in, so its allocation isn't timed.
 */
const picture = { width: SIDE, height: SIDE, data: new Uint8ClampedArray(4 * SIDE ** 2) }
/**
 * A nearly grey ramp of 256 steps with three values each. The array rounds what it is given, so
 * indices 3, 4 and 5 become 1, 1 and 2.
 */
const colours = Uint8ClampedArray.from({ length: 768 }, (_, i) => i / 3)

function noisyCone(x: number, y: number): number {
  // About 1,000 in the middle, 0 at the middle of an edge and -414 in the corners, plus noise of
  // up to 60. Values therefore fall on both sides of the range from 0 to 800 used below.
  return 1000 * (1 - Math.hypot((2 * x) / SIDE - 1, (2 * y) / SIDE - 1)) + 60 * Math.random()
}

const SIZE = 256
const volume = new Float32Array(SIZE ** 3).map(() => Math.random())
const plane = new Float32Array(SIZE ** 2)

/** Of the second time: the first one only warms up. */
function milliseconds(work: () => void): number {
  work()
  const start = performance.now()
  work()
  return performance.now() - start
}

/** The same for a line of Python. */
function pythonMilliseconds(work: string): number {
  // The clock is set anew inside the loop, so the time printed is that of the second pass. The
  // work must fit on one line to keep the indentation valid.
  const code = `
import time
import numpy as np
volume = np.random.rand(${SIZE}, ${SIZE}, ${SIZE}).astype(np.float32)
y, x = np.mgrid[-1:1:${SIDE}j, -1:1:${SIDE}j]
slice = (1000 * (1 - np.hypot(x, y)) + 60 * np.random.rand(${SIDE}, ${SIDE})).astype(np.float32)
colours = np.arange(256, dtype=np.uint32)
for _ in range(2):
    start = time.perf_counter()
    ${work}
print(1000 * (time.perf_counter() - start))
`
  return Number(execFileSync('/usr/bin/python3', ['-c', code]))
}

const benchmarks: Benchmark[] = [
  {
    name: 'Colour a slice of a megapixel',
    ours: () => milliseconds(() => sliceToImageData!(slice, SIDE, SIDE, 0, 800, colours, false, picture)),
    beside: 'numpy: clip, then look up',
    // The factor takes 800 to 255, matching the limits 0 and 800 given on the other side.
    theirs: () => pythonMilliseconds('colours[np.clip(slice * (255 / 800), 0, 255).astype(np.uint8)]'),
  },
  {
    name: 'Maximum of a 256³ volume in its three planes',
    ours: () =>
      milliseconds(() => {
        for (const name of ['axial', 'coronal', 'sagittal']) {
          // From slice 0 to the last, so the whole depth counts. One plane serves all three
          // directions because the volume is a cube.
          extrairPlano!(volume, SIZE, SIZE, SIZE, name, 0, SIZE - 1, 'maxima', plane)
        }
      }),
    beside: 'numpy; 4 times as long is allowed',
    theirs: () => pythonMilliseconds('[volume.max(axis=axis) for axis in range(3)]'),
  },
]
export default benchmarks
