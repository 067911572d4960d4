import { t } from '../../app'
import type { BitSource } from '../jpeg/bit-source'
import type { Parameters } from './parameters'

/**
 * A line of one component, or of all of them beside each other. One more pixel stands at both ends.
 * As plain objects, those of the second picture made V8 discard what it had compiled for the first.
 */
export class Lines {
  current: Uint16Array
  above: Uint16Array
  /** Where in `RUN_ORDER` the next run begins. */
  runIndex = 0

  constructor(size: number) {
    this.current = new Uint16Array(size)
    this.above = new Uint16Array(size)
  }
}

/** Runs of equal pixels are counted in steps of 2 to the power of these; long runs lead to longer steps. */
const RUN_ORDER = Uint8Array.of(
  ...[0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3],
  ...[4, 4, 5, 5, 6, 6, 7, 7, 8, 9, 10, 11, 12, 13, 14, 15],
)
const CONTEXTS = 365
const MIN_CORRECTION = -128
const MAX_CORRECTION = 127
/** What one look at the coded data shows. */
const LOOK_BITS = 25

/**
 * Decodes lines of samples. Each is predicted from its neighbours to the left, above, above left and above right.
 * How these differ from each other is its context, and the errors so far in a context tell how the next is coded.
 */
export class ScanDecoder {
  readonly #source: BitSource
  readonly #parameters: Parameters
  /** How many components stand beside each other in a line. */
  readonly #step: number
  /** By a difference between neighbours, from -maxval on: its size from 0 to 4, with its sign. */
  readonly #steepness: Int8Array
  /** Four numbers for each: sum of the errors' sizes, sum of errors, correction of the prediction, count. */
  readonly #contexts = new Int32Array(4 * CONTEXTS)
  /** For samples that end a run, by whether their neighbours are alike: sum of sizes, negative errors, count. */
  readonly #runEnds = new Int32Array(6)

  constructor(source: BitSource, parameters: Parameters, step: number) {
    this.#source = source
    this.#parameters = parameters
    this.#step = step
    this.#steepness = steepnessTable(parameters)
    this.reset()
  }

  /** Forgets all contexts, as at the scan's beginning. */
  reset(): void {
    const size = Math.max(2, Math.floor((this.#parameters.range + 32) / 64))
    for (let at = 0; at < this.#contexts.length; at += 4) this.#contexts.set([size, 0, 0, 1], at)
    this.#runEnds.set([size, 0, 1, size, 0, 1])
  }

  /**
   * Signs are bit masks here, because branches on noise cost more than all the rest. `| 0` saves a tenth of the time:
   * it tells V8 that variables of the loop stay whole numbers.
   */
  decodeLine(lines: Lines): void {
    const { current, above } = lines
    const source = this.#source
    const { view } = source
    const steepness = this.#steepness
    const contexts = this.#contexts
    const parameters = this.#parameters
    const { maxval, near, reset, limit, errorBits } = parameters
    const spread = 2 * near + 1
    const lossless = near === 0 ? -1 : 0
    const mostZeros = limit - errorBits - 1
    const step = this.#step
    const end = current.length - step
    let bit = source.bit | 0
    for (let at = step | 0; at < end; at = (at + 1) | 0) {
      const left = current[at - step]!
      const up = above[at]!
      const aboveLeft = above[at - step]!
      const context =
        81 * steepness[maxval + above[at + step]! - up]! +
        9 * steepness[maxval + up - aboveLeft]! +
        steepness[maxval + aboveLeft - left]!
      if (context === 0 && (step === 1 || this.#isFlat(lines, at))) {
        source.bit = bit
        at = (this.#decodeRun(lines, at, end) - 1) | 0
        bit = source.bit | 0
        continue
      }
      // A context and its mirror image share their past.
      const mirror = context >> 31
      const place = ((context ^ mirror) - mirror) << 2
      const count = contexts[place + 3]!
      const correction = (contexts[place + 2]! ^ mirror) - mirror
      const prediction = clamp(predict(left, up, aboveLeft) + correction, 0, maxval)
      const k = codeLength(contexts[place]!, count)
      const window = view.getInt32(bit >>> 3) << (bit & 7)
      const zeros = Math.clz32(window)
      let mapped = 0
      if (zeros + k < LOOK_BITS && zeros < mostZeros) {
        mapped = (zeros << k) | (((window << (zeros + 1)) >>> 1) >>> (31 - k))
        bit = (bit + zeros + 1 + k) | 0
      } else {
        source.bit = bit
        mapped = this.#readLongValue(k, mostZeros) | 0
        bit = source.bit | 0
      }
      // Where lossless errors are small and mostly negative, their codes change places with those of positive ones.
      const swapped = (lossless & (k - 1) & (2 * contexts[place + 1]! + count - 1)) >> 31
      const error = (mapped >>> 1) ^ -(mapped & 1) ^ swapped
      current[at] = reconstruct(parameters, prediction, (error ^ mirror) - mirror)
      learn(contexts, place, error, spread, reset)
    }
    source.bit = bit
  }

  /** Whether a pixel begins here whose components are all like their neighbours. */
  #isFlat({ current, above }: Lines, start: number): boolean {
    const step = this.#step
    const { near } = this.#parameters
    if (start % step > 0) return false
    for (let at = start; at < start + step; at++) {
      const up = above[at]!
      const aboveLeft = above[at - step]!
      if (Math.abs(above[at + step]! - up) > near) return false
      if (Math.abs(up - aboveLeft) > near || Math.abs(aboveLeft - current[at - step]!) > near) return false
    }
    return true
  }

  /** Decodes equal pixels and the one that ends them, and answers where the line goes on. */
  #decodeRun(lines: Lines, from: number, end: number): number {
    const { current, above } = lines
    const parameters = this.#parameters
    const step = this.#step
    const at = from + step * this.#readRunLength(lines, (end - from) / step)
    for (let i = from; i < at; i++) current[i] = current[i - step]!
    if (at === end) return end
    const order = RUN_ORDER[lines.runIndex]!
    for (let i = at; i < at + step; i++) {
      const left = current[i - step]!
      const up = above[i]!
      if (step === 1 && Math.abs(left - up) <= parameters.near) {
        current[i] = reconstruct(parameters, left, this.#readRunEnd(1, order))
      } else {
        const error = this.#readRunEnd(0, order)
        current[i] = reconstruct(parameters, up, up < left ? -error : error)
      }
    }
    if (lines.runIndex > 0) lines.runIndex--
    return at + step
  }

  #readRunLength(lines: Lines, most: number): number {
    let length = 0
    while (length < most) {
      const order = RUN_ORDER[lines.runIndex]!
      if (this.#readBits(1) === 0) {
        length += this.#readBits(order)
        if (length > most) throw this.#invalid('corrida_invalida')
        break
      }
      length += 1 << order
      if (length <= most && lines.runIndex < RUN_ORDER.length - 1) lines.runIndex++
    }
    return Math.min(length, most)
  }

  /** The error of the sample after a run; `kind` is 1 when its neighbours to the left and above are alike. */
  #readRunEnd(kind: 0 | 1, order: number): number {
    const runEnds = this.#runEnds
    const { limit, reset } = this.#parameters
    const at = 3 * kind
    const count = runEnds[at + 2]!
    const k = codeLength(runEnds[at]! + kind * (count >> 1), count)
    const mapped = this.#readValue(k, limit - order - 1)
    const odd = (mapped + kind) & 1
    const size = (mapped + kind + odd) >> 1
    const oddIsPositive = k === 0 && 2 * runEnds[at + 1]! < count
    const error = (odd === 1) === oddIsPositive ? size : -size
    if (error < 0) runEnds[at + 1]!++
    runEnds[at]! += (mapped + 1 - kind) >> 1
    if (count === reset) for (let i = at; i < at + 3; i++) runEnds[i]! >>= 1
    runEnds[at + 2]!++
    return error
  }

  /** A number of zeros that ends with a one, and `k` further bits. */
  #readValue(k: number, limit: number): number {
    const source = this.#source
    const { bit } = source
    const mostZeros = limit - this.#parameters.errorBits - 1
    const window = source.view.getInt32(bit >>> 3) << (bit & 7)
    const zeros = Math.clz32(window)
    if (zeros + k < LOOK_BITS && zeros < mostZeros) {
      source.bit = bit + zeros + 1 + k
      return (zeros << k) | (((window << (zeros + 1)) >>> 1) >>> (31 - k))
    }
    return this.#readLongValue(k, mostZeros)
  }

  /** After the most zeros that there may be, the value stands by itself. */
  #readLongValue(k: number, mostZeros: number): number {
    let zeros = 0
    while (zeros <= mostZeros && this.#readBits(1) === 0) zeros++
    if (zeros > mostZeros || k >= LOOK_BITS) throw this.#invalid('codigo_invalido')
    return zeros === mostZeros
      ? this.#readBits(this.#parameters.errorBits) + 1
      : (zeros << k) | this.#readBits(k)
  }

  #readBits(count: number): number {
    const source = this.#source
    const window = source.view.getInt32(source.bit >>> 3) << (source.bit & 7)
    source.bit += count
    return (window >>> 1) >>> (31 - count)
  }

  #invalid(why: 'codigo_invalido' | 'corrida_invalida'): Error {
    this.#source.expectData(this.#source.bit)
    return new Error(t(`erro.jpegls.${why}`))
  }
}

function steepnessTable({ maxval, near, thresholds }: Parameters): Int8Array {
  const table = new Int8Array(2 * maxval + 1)
  for (const [i, least] of [near + 1, ...thresholds].entries()) {
    table.fill(-i - 1, 0, maxval - least + 1)
    table.fill(i + 1, maxval + least)
  }
  return table
}

/** From the gradient at the place: an edge to the left or above, else what lies on the plane of the neighbours. */
function predict(a: number, b: number, c: number): number {
  const least = lesser(a, b)
  const most = a + b - least
  return greater(lesser(a + b - c, most), least)
}

function lesser(a: number, b: number): number {
  const difference = a - b
  return b + (difference & (difference >> 31))
}

function greater(a: number, b: number): number {
  const difference = a - b
  return a - (difference & (difference >> 31))
}

/** For values that are seldom beyond the limits: then branches cost nothing, while Math.min() gives fractions. */
function clamp(value: number, least: number, most: number): number {
  if (value < least) return least
  if (value > most) return most
  return value
}

function reconstruct({ maxval, near, range }: Parameters, prediction: number, error: number): number {
  const spread = 2 * near + 1
  let value = prediction + Math.imul(error, spread)
  if (value + near < 0) value += range * spread
  else if (value > maxval + near) value -= range * spread
  return clamp(value, 0, maxval)
}

/** The smallest k for which count × 2^k reaches the size. */
function codeLength(size: number, count: number): number {
  const k = greater(Math.clz32(count) - Math.clz32(size), 0)
  return k + (((count << k) - size) >>> 31)
}

function learn(contexts: Int32Array, at: number, error: number, spread: number, reset: number): void {
  const negative = error >> 31
  let size = contexts[at]! + ((error ^ negative) - negative)
  let bias = contexts[at + 1]! + Math.imul(error, spread)
  let count = contexts[at + 3]!
  if (count === reset) {
    size >>= 1
    bias >>= 1
    count >>= 1
  }
  count++
  const low = (bias + count - 1) >> 31
  const high = -bias >> 31
  bias += (count & low) - (count & high)
  contexts[at] = size
  contexts[at + 1] = greater(lesser(bias, 0), 1 - count)
  contexts[at + 2] = clamp(contexts[at + 2]! + low - high, MIN_CORRECTION, MAX_CORRECTION)
  contexts[at + 3] = count
}
