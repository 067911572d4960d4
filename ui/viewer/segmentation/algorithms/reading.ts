import { MASK_MAX_VALUE } from '../../../../shared/constants'

export interface ReadLabels {
  /** By number in the file, in ascending order, the label that it got. */
  ids: Map<number, number>
  /** How many voxels held no whole number. */
  rounded: number
  /** Those that a mask can't hold: how many, in how many voxels, and which. */
  dropped: { quantos: number; voxels: number; valores: string } | null
}

const INTEGER_TOLERANCE = 0.001

type Samples = ArrayLike<number>

/** Takes a file's samples for labels, rounded to whole numbers. `out` is empty at first. */
export function readLabels(samples: Samples, out: Uint8Array): ReadLabels {
  const voxels = countValues(samples, out.length)
  let rounded = 0
  forEachRun(samples, Math.min(samples.length, out.length), (sample, from, to) => {
    if (!isWhole(sample)) rounded += to - from
  })
  const ids = idsOf([...voxels.keys()].sort((a, b) => a - b))
  writeLabels(samples, ids, out)
  return { ids, rounded, dropped: summaryOf(new Map([...voxels].filter(([value]) => !ids.has(value)))) }
}

/** Resampling in single precision leaves traces. */
export function isWhole(sample: number): boolean {
  return Math.abs(sample - Math.round(sample)) <= INTEGER_TOLERANCE
}

/** The label for each number, as long as some of the 255 are left. A number keeps itself when it can. */
export function idsOf(values: readonly number[], taken = new Set<number>()): Map<number, number> {
  const ids = new Map<number, number>()
  for (const value of values) {
    if (value < 1 || value > MASK_MAX_VALUE) continue
    const id = value <= 255 && !taken.has(value) ? value : freeId(taken)
    taken.add(id)
    if (id) ids.set(value, id)
  }
  return ids
}

/** The lowest that isn't taken, taken by this; 0 when none is left. */
export function freeId(taken: Set<number>): number {
  for (let id = 1; id <= 255; id++) if (!taken.has(id) && taken.add(id)) return id
  return 0
}

export function writeLabels(samples: Samples, ids: ReadonlyMap<number, number>, out: Uint8Array) {
  forEachRun(samples, Math.min(samples.length, out.length), (sample, from, to) => {
    const id = ids.get(Math.round(sample))
    if (id) out.fill(id, from, to)
  })
}

/** How many voxels each number has, without the background, as long as there are not too many kinds. */
export function countValues(samples: Samples, n: number, mostKinds = Infinity): Map<number, number> {
  const voxels = new Map<number, number>()
  forEachRun(samples, Math.min(samples.length, n), (sample, from, to) => {
    const value = Math.round(sample)
    const before = voxels.get(value)
    if (value !== 0 && (before !== undefined || voxels.size < mostKinds)) {
      voxels.set(value, (before ?? 0) + to - from)
    }
  })
  return voxels
}

/** Gives each stretch of equal finite samples, until the visitor answers false. In label maps stretches are long. */
export function forEachRun(
  samples: Samples,
  n: number,
  visit: (sample: number, from: number, to: number) => unknown,
) {
  let from = 0
  while (from < n) {
    const sample = samples[from]!
    let to = from + 1
    while (to < n && samples[to] === sample) to++
    if (Number.isFinite(sample) && visit(sample, from, to) === false) return
    from = to
  }
}

function summaryOf(dropped: Map<number, number>): ReadLabels['dropped'] {
  if (dropped.size === 0) return null
  let voxels = 0
  for (const count of dropped.values()) voxels += count
  const valores = stretches([...dropped.keys()].sort((a, b) => a - b))
  return { quantos: dropped.size, voxels, valores }
}

/** Beyond these nobody reads on. */
const MOST = 30

/** 256, 257, 258 and 300 give "256–258, 300". */
function stretches(ascending: number[]): string {
  const found: [first: number, last: number][] = []
  for (const value of ascending) {
    const latest = found.at(-1)
    if (latest && value === latest[1] + 1) latest[1] = value
    else found.push([value, value])
  }
  const texts = found
    .slice(0, MOST)
    .map(([first, last]) => (first === last ? `${first}` : `${first}–${last}`))
  return texts.join(', ') + (found.length > MOST ? '…' : '')
}
