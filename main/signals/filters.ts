import { meanOf, proximaPotenciaDeDois, reorder, toFrequencies, toSamples } from '../../shared/fft'
import type { DisplayFilters } from '../../shared/signals'

/** From 0 at `a` to 1 at `b`, along half a cosine. */
function rampaCosseno(x: number, a: number, b: number): number {
  if (x <= a) return 0
  return x >= b ? 1 : 0.5 - 0.5 * Math.cos((Math.PI * (x - a)) / (b - a))
}

const NOTCH_WIDTH_HZ = 1.5
/** Further away a notch changes nothing that anybody could see. */
const NOTCH_REACH_HZ = 6 * NOTCH_WIDTH_HZ

/** How much of each frequency passes, from 0 to 1. The name tells one from another. */
export interface Gain {
  name: string
  at(hz: number): number
}

/** What a high-pass takes away: it ends at `trendEnd`. */
export function trendGain(corner: number): Gain {
  return { name: `${corner}`, at: (hz) => 1 - rampaCosseno(hz, 0.5 * corner, trendEnd(corner)) }
}

export function trendEnd(corner: number): number {
  return 1.25 * corner + 0.05
}

/** What a low-pass and a notch leave. */
export function fastGain({ passaBaixa, notch }: DisplayFilters): Gain {
  return {
    name: `${passaBaixa} ${notch}`,
    at(hz) {
      let gain = passaBaixa === null ? 1 : 1 - rampaCosseno(hz, 0.9 * passaBaixa, 1.2 * passaBaixa + 0.5)
      if (notch === null) return gain
      const first = Math.max(1, Math.ceil((hz - NOTCH_REACH_HZ) / notch))
      for (let harmonic = first * notch; harmonic <= hz + NOTCH_REACH_HZ; harmonic += notch)
        gain *= 1 - Math.exp(-((hz - harmonic) ** 2) / (2 * NOTCH_WIDTH_HZ ** 2))
      return gain
    },
  }
}

/** Neighbouring values of a signal. */
export interface Stretch {
  data: Float32Array
  rate: number
  /** The moment of the first one, in seconds. */
  start: number
  /** How many more were wanted before them, where the recording has none, and how many in all. */
  missing: number
  wanted: number
}

/** Two transforms of this length take half the time of one that is four times as long. */
const LONGEST = 65_536

/** Filters one or two stretches of one length and rate. What lies more than `reachSeconds` away changes nothing. */
export function filterTogether(signals: Stretch[], gain: Gain, reachSeconds: number): Stretch[] {
  const { data, rate, wanted } = signals[0]!
  const reach = Math.ceil(reachSeconds * rate)
  if (wanted <= LONGEST || 4 * reach > LONGEST) return filterAtOnce(signals, gain)
  const step = LONGEST - 2 * reach
  const filtered = signals.map((signal) => ({ ...signal, data: new Float32Array(data.length) }))
  for (let from = 0; from < data.length; from += step) {
    const first = Math.max(0, from - reach)
    const parts = signals.map((signal) => ({
      ...signal,
      data: signal.data.subarray(first, from + step + reach),
      missing: first - (from - reach),
      wanted: LONGEST,
    }))
    filterAtOnce(parts, gain).forEach((part, i) => {
      filtered[i]!.data.set(part.data.subarray(from - first, from - first + step), from)
    })
  }
  return filtered
}

/**
 * One or two stretches of one length, which cost as much as one: as the parts of a complex signal neither ever meets
 * the other, because gains are real. Where the recording ends, it goes on mirrored.
 */
function filterAtOnce(signals: Stretch[], gain: Gain): Stretch[] {
  const { data, rate, missing, wanted } = signals[0]!
  const size = proximaPotenciaDeDois(Math.max(wanted, missing + data.length))
  const parts = memoryOf(size)
  const means = signals.map((signal) => meanOf(signal.data))
  signals.forEach((signal, i) => {
    mirror(signal.data, means[i]!, missing, parts[i]!)
  })
  if (signals.length === 1) parts[1].fill(0)
  toFrequencies(...parts)
  const gains = gainsOf(size, rate, gain)
  for (const values of parts) weigh(values, gains)
  toSamples(...parts)
  return signals.map((signal, i) => ({
    ...signal,
    data: shifted(parts[i]!, missing, means[i]!, reused(`${gain.name} ${i}`, data.length)),
  }))
}

const knownMemory = new Map<string, Float32Array>()

/**
 * Memory for what is read before the next pair is filtered: new pages of it, which the system has to find first, would
 * take as long as the filter.
 */
export function reused(name: string, length: number): Float32Array {
  if (length > LONGEST) return new Float32Array(length)
  let memory = knownMemory.get(name)
  if (!memory || memory.length < length) {
    memory = new Float32Array(length)
    if (knownMemory.size >= MOST_GAINS) knownMemory.clear()
    knownMemory.set(name, memory)
  }
  return memory.subarray(0, length)
}

// One for all pairs, and one for their trends, which are shorter: as many new ones would take a third of the time.
let memories: (readonly [Float64Array, Float64Array])[] = []

function memoryOf(size: number) {
  const known = memories.find(([values]) => values.length === size)
  if (known) return known
  const memory = [new Float64Array(size), new Float64Array(size)] as const
  memories = [memory, ...memories.slice(0, 1)]
  return memory
}

/** A gap is as if nothing had changed there: only of infinities and NaN the difference is not 0. */
function mirror(samples: Float32Array, mean: number, before: number, out: Float64Array) {
  const own = Math.min(samples.length, out.length - before)
  for (let i = 0; i < own; i++) {
    const value = samples[i]! - mean
    out[before + i] = value - value === 0 ? value : 0
  }
  reflect(samples, mean, before, out, 0, before)
  reflect(samples, mean, before, out, before + own, out.length)
}

/** A function of its own: within the other one it takes as long as all the rest. */
function reflect(
  samples: Float32Array,
  mean: number,
  before: number,
  out: Float64Array,
  from: number,
  end: number,
) {
  const n = samples.length
  const period = Math.max(1, 2 * n - 2)
  for (let i = from; i < end; i++) {
    const k = Math.abs(i - before) % period
    const value = samples[k < n ? k : period - k]! - mean
    out[i] = value - value === 0 ? value : 0
  }
}

function weigh(values: Float64Array, gains: Float64Array) {
  for (let k = 0; k < values.length; k++) values[k]! *= gains[k]!
}

function shifted(values: Float64Array, from: number, by: number, out: Float32Array): Float32Array {
  for (let i = 0; i < out.length; i++) out[i] = values[from + i]! + by
  return out
}

// A page has channels of few lengths and rates, and the next page has the same.
const MOST_GAINS = 8
const knownGains = new Map<string, Float64Array>()

/** In the order of the transform, whose way back multiplies by the size. */
function gainsOf(size: number, rate: number, { name, at }: Gain): Float64Array {
  const key = `${size} ${rate} ${name}`
  const known = knownGains.get(key)
  if (known) return known
  const gains = new Float64Array(size)
  for (let k = 0; k <= size / 2; k++) gains[k] = gains[(size - k) % size] = at((k * rate) / size) / size
  reorder(gains)
  if (knownGains.size >= MOST_GAINS) knownGains.delete(knownGains.keys().next().value!)
  knownGains.set(key, gains)
  return gains
}
