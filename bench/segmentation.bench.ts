/*
 * Times the viewer's segmentation algorithms on a made-up 256³ volume: distances, connected pieces
 * and the comparison of a review. The page's modules are loaded through Vite, and the labels are
 * computed once for all three benchmarks. The first two are set beside scipy, which builds the
 * same shape in its own process; the third is set beside itself with a single segment.
 */
import { execFileSync } from 'node:child_process'
import { runnerImport } from 'vite'
import type { Benchmark } from './frame'

/** The page's sources are compiled for a browser, so their types don't reach here. */
type FromPage = Record<string, (...args: unknown[]) => unknown>
const algorithms = './ui/viewer/segmentation/algorithms'
const { edtQuadrada } = (await runnerImport<FromPage>(`${algorithms}/distances.ts`)).module
const { rotularComponentes } = (await runnerImport<FromPage>(`${algorithms}/components.ts`)).module
const measures = await runnerImport<FromPage>('./ui/viewer/segmentation/review/measures.ts')
const { countEdits, compararSegmentos } = measures.module

const SIZE = 256
const DIMS = [SIZE, SIZE, SIZE]
const labels = Uint8Array.from({ length: SIZE ** 3 }, (_, i) => {
  // The index runs along x first, then y, then z: 65,793 is 65,536 + 256 + 1 and so gives (1, 1,
  // 1).
  const [x, y, z] = [i % SIZE, Math.floor(i / SIZE) % SIZE, Math.floor(i / SIZE ** 2)]
  return isInside(x, y, z) ? 1 : 0
})

/** What a review compares after part of the proposal was deleted. */
function measure(segments: number) {
  // Background stays 0. Inside the shape the number changes after 4,096 voxels, or 16 rows; with
  // 30 segments, voxel 122,880 is back at segment 1.
  const proposed = labels.map((label, i) => label && 1 + (Math.floor(i / 4096) % segments))
  // Clears the first 40 % of the voxels, which lie in the lowest slices along z.
  const current = proposed.slice().fill(0, 0, labels.length / 2.5)
  const list = Array.from({ length: segments }, (_, i) => ({ id: i + 1, nome: '' }))
  return () => void compararSegmentos!(countEdits!(proposed, current), list)
}

/** A folded ball, with loose pieces around it. */
function isInside(x: number, y: number, z: number): boolean {
  // The wave adds between -40 and 40, so voxels nearer than 50 to the centre are always in and
  // those beyond 130 always out.
  return Math.hypot(x - 128, y - 128, z - 128) + 40 * Math.sin(x / 5) * Math.cos(y / 6) * Math.sin(z / 7) < 90
}

/** The time of a line of Python on the same labels. */
function scipyMilliseconds(work: string): number {
  // The mask must follow the same formula as isInside, or the two sides would work on different
  // shapes. The clock starts after the mask is ready and leaves out Python's start.
  const code = `
import time
import numpy as np
from scipy import ndimage
z, y, x = np.ogrid[:${SIZE}, :${SIZE}, :${SIZE}]
radius = np.sqrt((x - 128) ** 2 + (y - 128) ** 2 + (z - 128) ** 2)
mask = radius + 40 * np.sin(x / 5) * np.cos(y / 6) * np.sin(z / 7) < 90
start = time.perf_counter()
${work}
print(1000 * (time.perf_counter() - start))
`
  return Number(execFileSync('/usr/bin/python3', ['-c', code]))
}

export default [
  {
    name: 'Distances to a segment in a 256³ volume',
    ours() {
      // Zero marks the segment, and 1e20 exceeds any squared distance in this volume. Filling the
      // field stays out of the time returned.
      const field = Float32Array.from(labels, (label) => (label ? 0 : 1e20))
      const start = performance.now()
      edtQuadrada!(field, DIMS, [1, 1, 1.5])
      return performance.now() - start
    },
    beside: 'scipy: distance_transform_edt; a quarter of its time is allowed',
    // The array's axes are z, y, x, so the spacing is given in reverse. The mask is inverted
    // because scipy measures to the nearest zero.
    theirs: () => scipyMilliseconds('ndimage.distance_transform_edt(~mask, (1.5, 1, 1))'),
    runs: 3,
  },
  {
    name: 'The pieces of a segment there',
    ours: () => void rotularComponentes!(labels, DIMS, 1, 26),
    beside: 'scipy: label; 3 times as long is allowed',
    // The full 3×3×3 structure joins voxels that touch by a face, an edge or a corner, which makes
    // 26 neighbours.
    theirs: () => scipyMilliseconds('ndimage.label(mask, np.ones((3, 3, 3)))'),
  },
  {
    name: 'What a review changed in 30 segments there',
    ours: measure(30),
    beside: 'the same in one segment; 1.5 times as long is allowed',
    theirs: measure(1),
  },
] satisfies Benchmark[]
