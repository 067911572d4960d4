import { t } from '../../app'
import type { BitSource } from '../jpeg/bit-source'
import type { Parameters } from './parameters'

/** A line of one component, or of all of them beside each other. One more pixel stands at both ends. */
export interface Lines {
  current: Uint16Array
  above: Uint16Array
  /** Where in `RUN_ORDER` the next run begins. */
  runIndex: number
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
 * Decodes lines of samples. Each is predicted from its neighbours: a to the left, b above, c above left and d above
 * right. How these differ from each other is its context, and the errors so far in a context tell how the next one
 * is coded.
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
  /** For samples that end a run, by whether a and b differ: sum of the errors' sizes, negative errors, count. */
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

  decodeLine(lines: Lines): void {
    const { current, above } = lines
    const step = this.#step
    const end = current.length - step
    let at = step
    while (at < end) {
      let flat = true
      for (let i = at; i < at + step; i++) flat &&= this.#contextAt(current, above, i) === 0
      if (flat) {
        at = this.#decodeRun(lines, at, end)
        continue
      }
      for (const next = at + step; at < next; at++) {
        const context = this.#contextAt(current, above, at)
        const prediction = predict(current[at - step]!, above[at]!, above[at - step]!)
        current[at] = this.#decodeSample(context, prediction)
      }
    }
  }

  #contextAt(current: Uint16Array, above: Uint16Array, at: number): number {
    const step = this.#step
    const { maxval } = this.#parameters
    const steepness = this.#steepness
    const aboveLeft = above[at - step]!
    return (
      81 * steepness[maxval + above[at + step]! - above[at]!]! +
      9 * steepness[maxval + above[at]! - aboveLeft]! +
      steepness[maxval + aboveLeft - current[at - step]!]!
    )
  }

  /** A context and its mirror image share their past. */
  #decodeSample(context: number, predicted: number): number {
    const contexts = this.#contexts
    const { maxval, near, reset, limit } = this.#parameters
    const mirror = context >> 31
    const at = 4 * ((context ^ mirror) - mirror)
    let size = contexts[at]!
    let bias = contexts[at + 1]!
    let correction = contexts[at + 2]!
    let count = contexts[at + 3]!
    const corrected = predicted + ((correction ^ mirror) - mirror)
    const prediction = corrected < 0 ? 0 : Math.min(corrected, maxval)
    const k = codeLength(size, count)
    const mapped = this.#readValue(k, limit)
    let error = (mapped >>> 1) ^ -(mapped & 1)
    if (k === 0 && near === 0 && 2 * bias <= -count) error = ~error

    size += error < 0 ? -error : error
    bias += error * (2 * near + 1)
    if (count === reset) {
      size >>= 1
      bias >>= 1
      count >>= 1
    }
    count++
    if (bias + count <= 0) {
      bias = Math.max(bias + count, 1 - count)
      if (correction > MIN_CORRECTION) correction--
    } else if (bias > 0) {
      bias = Math.min(bias - count, 0)
      if (correction < MAX_CORRECTION) correction++
    }
    contexts[at] = size
    contexts[at + 1] = bias
    contexts[at + 2] = correction
    contexts[at + 3] = count
    return this.#reconstruct(prediction, (error ^ mirror) - mirror)
  }

  #reconstruct(prediction: number, error: number): number {
    const { maxval, near, range } = this.#parameters
    const width = 2 * near + 1
    let value = prediction + error * width
    if (value < -near) value += range * width
    else if (value > maxval + near) value -= range * width
    return value < 0 ? 0 : Math.min(value, maxval)
  }

  /** Decodes equal pixels and the one that ends them, and answers where the line goes on. */
  #decodeRun(lines: Lines, from: number, end: number): number {
    const { current, above } = lines
    const step = this.#step
    const at = from + step * this.#readRunLength(lines, (end - from) / step)
    for (let i = from; i < at; i++) current[i] = current[i - step]!
    if (at === end) return end
    const order = RUN_ORDER[lines.runIndex]!
    for (let i = at; i < at + step; i++) {
      const left = current[i - step]!
      const up = above[i]!
      if (step === 1 && Math.abs(left - up) <= this.#parameters.near) {
        current[i] = this.#reconstruct(left, this.#readRunEnd(1, order))
      } else {
        const error = this.#readRunEnd(0, order)
        current[i] = this.#reconstruct(up, up < left ? -error : error)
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

function steepnessTable({ maxval, near, thresholds: [t1, t2, t3] }: Parameters): Int8Array {
  return Int8Array.from({ length: 2 * maxval + 1 }, (_, i) => {
    const size = Math.abs(i - maxval)
    const steepness = size <= near ? 0 : size < t1 ? 1 : size < t2 ? 2 : size < t3 ? 3 : 4
    return i < maxval ? -steepness : steepness
  })
}

/** From the gradient at the place: an edge to the left or above, else what lies on the plane of the neighbours. */
function predict(a: number, b: number, c: number): number {
  const least = Math.min(a, b)
  const most = Math.max(a, b)
  return c >= most ? least : c <= least ? most : a + b - c
}

/** The smallest k for which count × 2^k reaches the size. */
function codeLength(size: number, count: number): number {
  const k = Math.clz32(count) - Math.clz32(size)
  if (k < 0) return 0
  return count << k < size ? k + 1 : k
}
