export interface ReadLabels {
  /** Those that occur, in ascending order. */
  ids: number[]
  /** Those that a mask can't hold: how many, in how many voxels, and which. */
  dropped: { quantos: number; voxels: number; valores: string } | null
}

/** Takes a file's samples for labels, rounded to whole numbers. `out` is empty at first. */
export function readLabels(samples: ArrayLike<number>, out: Uint8Array): ReadLabels {
  const occurs = new Uint8Array(256)
  const dropped = new Map<number, number>()
  for (let i = 0; i < out.length; i++) {
    const label = Math.floor(samples[i]! + 0.5)
    if (label === 0) continue
    if (label >= 1 && label <= 255) {
      out[i] = label
      occurs[label] = 1
    } else if (Number.isFinite(label)) dropped.set(label, (dropped.get(label) ?? 0) + 1)
  }
  return { ids: [...occurs.keys()].filter((id) => occurs[id]), dropped: summaryOf(dropped) }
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
