import type { NiftiVolume } from '../../../shared/imaging'

/** Of the voxels, those that may have failed. */
const MOST_FAILED = 1 / 20_000
/** How many times wider than the span of all others the gap is that parts failed voxels from them. */
const FAR = 10

/** A map whose lowest and highest value leave out a few failed voxels: those far from all others, with nothing between. */
export function withoutFailed<T extends Pick<NiftiVolume, 'data' | 'stats'>>(volume: T): T {
  const { data, stats } = volume
  // Of probabilities, those of a small lesion lie far from all others, too.
  if (!stats.hasOutliers || (stats.min >= 0 && stats.max <= 1)) return volume
  const { p2, p98 } = stats
  const most = Math.max(1, data.length * MOST_FAILED)
  const finite = (value: number) => Number.isFinite(value)
  const max = lastBefore(data.filter((value) => value > p98 && finite(value)).sort(), p2, p98, most)
  const below = data.filter((value) => value < p2 && finite(value)).map((value) => -value)
  const min = -lastBefore(below.sort(), -max, -p2, most)
  return { ...volume, stats: { ...stats, min, max } }
}

/** The last of rising values before the gap; `from` and `to` are where all others lie. */
function lastBefore(values: Float32Array, from: number, to: number, most: number): number {
  let last = to
  for (const [i, value] of values.entries()) {
    if (value - last > FAR * (last - from) && values.length - i <= most) return last
    last = value
  }
  return last
}
