import type { NiftiStats } from '../../../shared/imaging'
import { rangeToWindow, windowToRange } from '../../shell'

/** `low` is always below `high`. */
export interface Range {
  low: number
  high: number
}

const SMALLEST = 1e-6
/** Across this many pixels the pointer moves the window by the volume's whole span. */
const DRAG_PIXELS = 400

/** What a volume is first seen with: without its most extreme voxels, which would leave the rest in grey. */
export function initialWindow({ min, max, p2, p98 }: NiftiStats): Range {
  if (p98 > p2) return { low: p2, high: p98 }
  return { low: min, high: max > min ? max : min + 1 }
}

/** The window between two limits, in whatever order they come: it never closes. Null for what is no number. */
export function windowBetween(a: number, b: number): Range | null {
  if (!Number.isFinite(a) || !Number.isFinite(b)) return null
  const low = Math.min(a, b)
  const high = Math.max(a, b)
  return { low, high: high > low ? high : low + SMALLEST }
}

/** What there is to go through: all values, or those among which failed ones lie far out. */
export function reachOf({ min, max, p2, p98, hasOutliers }: NiftiStats): { min: number; max: number } {
  return hasOutliers ? { min: p2, max: p98 } : { min, max }
}

/** Pixels to the right widen the window, pixels down raise it. */
export function draggedWindow({ low, high }: Range, stats: NiftiStats, dx: number, dy: number): Range {
  const { min, max } = reachOf(stats)
  const span = max > min && Number.isFinite(max - min) ? max - min : 1
  const { center, width } = rangeToWindow(low, high)
  const perPixel = span / DRAG_PIXELS
  return windowToRange(center + dy * perPixel, Math.max(span / 1000, width + dx * perPixel))
}
