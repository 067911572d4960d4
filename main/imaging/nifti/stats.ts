/*
 * Works out the range, mean, deviation, percentiles and histogram of a volume, pausing between
 * pieces of each long pass. Samples of one or two bytes are first counted by bit pattern, so that
 * the common computation sees each possible number once, with its count; other volumes enter it
 * value by value. One pass finds the range, a second fills bins laid over it, and the percentiles
 * are read from those bins. Where far-off values make the bins too coarse, a sorted sample gives
 * the percentiles instead.
 */
import type { NiftiStats, SmallSamples } from '../../../shared/imaging'
import { type Scaling, writeFloats } from '../../../shared/samples'
import { pause } from '../../app'

const STAT_BINS = 512
/**
 * Has to divide `STAT_BINS` evenly, as whole groups of the fine bins are merged for display.
 */
const DISPLAY_BINS = 128
const STEP = 1 << 18
/** So many times wider than the other values' is the range of all, where some are taken for failed. */
const FAR = 100
const SAMPLE_SIZE = 1 << 14
/**
 * Multiples of this fraction, taken modulo 1, spread evenly however many are drawn.
 */
const GOLDEN = (Math.sqrt(5) - 1) / 2

interface Totals {
  count: number
  min: number
  max: number
  sum: number
  sumOfSquares: number
  nonZero: number
}

/** The same as `computeStats` for what the samples stand for, and far faster. */
export async function computeStatsOfSmall(
  samples: SmallSamples,
  scaling: Scaling | null,
): Promise<NiftiStats> {
  const { BYTES_PER_ELEMENT: width, buffer, byteOffset, length } = samples
  const Patterns = width === 1 ? Uint8Array : Uint16Array
  // The same memory read as unsigned numbers, so that each sample can serve as an index: an Int16
  // of -1 becomes 65535.
  const patterns = new Patterns(buffer as ArrayBuffer, byteOffset, length)
  const counts = new Uint32Array(256 ** width)
  for (let from = 0; from < length; from += STEP) {
    countPatterns(patterns.subarray(from, from + STEP), counts)
    await pause.ifDue()
  }
  const every = Patterns.from(counts.keys())
  // Reads the patterns back in the samples' own type, whatever the cast says: place 65535 holds -1
  // for Int16. Place i thus belongs to `counts[i]`.
  const numbers = new (samples.constructor as Int16ArrayConstructor)(every.buffer)
  const values = new Float32Array(numbers.length)
  // Scaling is applied once per possible number, not once per voxel.
  writeFloats(numbers, scaling, values)
  return computeStats(values, counts)
}

function countPatterns(patterns: Uint8Array | Uint16Array, counts: Uint32Array): void {
  for (let i = 0; i < patterns.length; i++) counts[patterns[i]!]!++
}

/** Over the finite values only; `counts` says how often each occurs, if not once. */
export async function computeStats(values: Float32Array, counts?: Uint32Array): Promise<NiftiStats> {
  const totals: Totals = { count: 0, min: Infinity, max: -Infinity, sum: 0, sumOfSquares: 0, nonZero: 0 }
  for (let from = 0; from < values.length; from += STEP) {
    addUp(values, counts, from, Math.min(from + STEP, values.length), totals)
    await pause.ifDue()
  }
  const { count, min, max, nonZero } = totals
  if (count === 0) {
    return { min: 0, max: 0, mean: 0, std: 0, p2: 0, p98: 0, histogram: emptyHistogram(0), nonZeroVoxels: 0 }
  }
  const mean = totals.sum / count
  // Rounding can push the variance of nearly equal values just below zero, and its root would be
  // NaN.
  const std = Math.sqrt(Math.max(0, totals.sumOfSquares / count - mean * mean))
  // With a single value the range is zero and can't be divided into bins.
  if (!(max > min)) {
    const histogram = emptyHistogram(min)
    histogram.counts[0] = count
    return { min, max, mean, std, p2: min, p98: max, histogram, nonZeroVoxels: nonZero }
  }
  const bins = new Uint32Array(STAT_BINS)
  for (let from = 0; from < values.length; from += STEP) {
    countBins(values, counts, from, Math.min(from + STEP, values.length), min, max - min, bins)
    await pause.ifDue()
  }
  const percentile = (fraction: number) =>
    percentileFromHistogram(bins, count, min, (max - min) / STAT_BINS, fraction)
  const low = percentile(0.02)
  const high = percentile(0.98)
  // Say the values run from 0 to 100 and one failed voxel holds 1,000,000. Each bin is about 1953
  // wide, so all others share the first, and its percentiles come out near 39 and 1914. A hundred
  // times that distance is still less than the range, so a sample is taken; it gives about 2 and
  // 98, which confirms the outlier.
  const isFarOut = (p2: number, p98: number) => (p98 - p2) * FAR < max - min
  const others = isFarOut(low, high) ? percentilesOf(spreadSample(values, counts, count)) : null
  // Equal percentiles, as when nearly all voxels are background, have no width to compare with, so
  // the histogram's stay.
  const hasOutliers = others !== null && others.p98 > others.p2 && isFarOut(others.p2, others.p98)
  return {
    min,
    max,
    mean,
    std,
    ...(hasOutliers ? { ...others, hasOutliers } : { p2: Math.min(low, high), p98: Math.max(low, high) }),
    histogram: displayHistogram(bins, min, max),
    nonZeroVoxels: nonZero,
  }
}

/**
 * Some of the finite values, from all over the volume. When a few failed voxels leave all others in one bin, sorting
 * takes a hundredth of the time of counting all once more, and tells the percentiles to a tenth.
 */
function spreadSample(values: Float32Array, counts: Uint32Array | undefined, total: number): Float32Array {
  const sample = new Float32Array(Math.min(SAMPLE_SIZE, total))
  let size = 0
  if (counts) {
    let before = 0
    for (let i = 0; i < values.length; i++) {
      // `total` leaves these out; counting them here would move `end` past its share.
      if (!Number.isFinite(values[i])) continue
      before += counts[i]!
      // Rounding the running total, not each count, keeps errors from adding up, and the last end
      // is exactly the sample's length. With 32,768 values for 16,384 places, counts of 10 and 30
      // end at 5 and 20.
      const end = Math.round((before / total) * sample.length)
      sample.fill(values[i]!, size, end)
      size = end
    }
    return sample
  }
  for (let i = 0; size < sample.length; i++) {
    // Even steps might stay in one column of voxels.
    const at = total <= SAMPLE_SIZE ? i : Math.floor(((i * GOLDEN) % 1) * values.length)
    if (Number.isFinite(values[at])) sample[size++] = values[at]!
  }
  return sample
}

function percentilesOf(sample: Float32Array): Pick<NiftiStats, 'p2' | 'p98'> {
  // Typed arrays sort by number without a comparator, and in place.
  sample.sort()
  const at = (share: number) => sample[Math.round(share * (sample.length - 1))]!
  return { p2: at(0.02), p98: at(0.98) }
}

function addUp(
  values: Float32Array,
  counts: Uint32Array | undefined,
  from: number,
  to: number,
  totals: Totals,
): void {
  let { count, min, max, sum, sumOfSquares, nonZero } = totals
  for (let i = from; i < to; i++) {
    const value = values[i]!
    const times = counts ? counts[i]! : 1
    // A pattern that no voxel has must not touch the range, or every Int16 volume would span all
    // 65,536 numbers.
    if (times === 0 || value - value !== 0) continue // NaN or infinite
    count += times
    if (value < min) min = value
    if (value > max) max = value
    sum += times * value
    sumOfSquares += times * value * value
    if (value !== 0) nonZero += times
  }
  Object.assign(totals, { count, min, max, sum, sumOfSquares, nonZero })
}

function countBins(
  values: Float32Array,
  counts: Uint32Array | undefined,
  from: number,
  to: number,
  min: number,
  range: number,
  bins: Uint32Array,
): void {
  for (let i = from; i < to; i++) {
    const value = values[i]!
    const times = counts ? counts[i]! : 1
    if (times === 0 || value - value !== 0) continue
    const bin = (((value - min) * STAT_BINS) / range) | 0
    // The maximum itself comes out as 512, one past the end, and belongs in the last bin.
    bins[bin < STAT_BINS ? bin : STAT_BINS - 1]! += times
  }
}

function percentileFromHistogram(
  counts: Uint32Array,
  total: number,
  min: number,
  binWidth: number,
  fraction: number,
): number {
  const target = total * fraction
  let before = 0
  for (let bin = 0; bin < counts.length; bin++) {
    const count = counts[bin]!
    // Assumes that values lie evenly within a bin. With counts of 3, 0 and 10 and a target of 4,
    // the third bin is reached and a tenth of it is needed: `min` plus 2.1 widths. Skipping empty
    // bins also avoids a division by zero.
    if (count > 0 && before + count >= target) return min + (bin + (target - before) / count) * binWidth
    before += count
  }
  return min + counts.length * binWidth
}

function displayHistogram(bins: Uint32Array, min: number, max: number): NiftiStats['histogram'] {
  // Four fine bins make one for display, which is labelled with its middle: over a range from 0 to
  // 128 the first is 0.5.
  const merged = STAT_BINS / DISPLAY_BINS
  const each = Array.from({ length: DISPLAY_BINS }, (_, i) => i)
  return {
    bins: each.map((i) => min + ((i + 0.5) * (max - min)) / DISPLAY_BINS),
    counts: each.map((i) =>
      bins.subarray(i * merged, (i + 1) * merged).reduce((sum, count) => sum + count, 0),
    ),
  }
}

/**
 * All bins share one position, as there is no range to spread them over.
 */
function emptyHistogram(center: number): NiftiStats['histogram'] {
  return { bins: new Array(DISPLAY_BINS).fill(center), counts: new Array(DISPLAY_BINS).fill(0) }
}
