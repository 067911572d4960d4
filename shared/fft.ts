/** Transforms two arrays of the same length, a power of two, in place. */
export function fft(real: Float64Array, imaginary: Float64Array) {
  toFrequencies(real, imaginary)
  for (const values of [real, imaginary]) reorder(values)
}

// Whoever only weighs frequencies and goes back needs them in no order: putting them there would take as long as the
// transform. Four values are joined at a time, which takes a third of the time that pairs do.

/** Like `fft`, but the frequencies stand where `reorder` finds them. */
export function toFrequencies(real: Float64Array, imaginary: Float64Array) {
  split(real, imaginary, 0, real.length)
}

/** Takes them back from there: the samples, times their number. */
export function toSamples(real: Float64Array, imaginary: Float64Array) {
  // With the parts exchanged, the way back is the way there.
  join(imaginary, real, 0, real.length)
}

/** From the transform's order to that of the frequencies, or back. */
export function reorder(values: Float64Array) {
  const { length } = values
  for (let i = 1, j = 0; i < length; i++) {
    let bit = length >> 1
    for (; j & bit; bit >>= 1) j ^= bit
    j ^= bit
    if (i >= j) continue
    const value = values[i]!
    values[i] = values[j]!
    values[j] = value
  }
}

export function proximaPotenciaDeDois(n: number): number {
  let power = 1
  while (power < n) power *= 2
  return power
}

/** Of the finite values; 0 when there is none. */
export function meanOf(samples: ArrayLike<number>, start = 0, end = samples.length): number {
  let sum = 0
  let count = 0
  for (let i = start; i < end; i++) {
    const value = samples[i]!
    if (!Number.isFinite(value)) continue
    sum += value
    count++
  }
  return count ? sum / count : 0
}

/** So many values stay near the processor while all of their stages are worked out. */
const NEAR = 4096

function split(real: Float64Array, imaginary: Float64Array, start: number, length: number) {
  let quarter = length / 4
  if (length > NEAR) {
    splitStage(real, imaginary, start, length, quarter)
    for (let part = 0; part < 4; part++) split(real, imaginary, start + part * quarter, quarter)
    return
  }
  for (; quarter >= 1; quarter /= 4) splitStage(real, imaginary, start, length, quarter)
  if (quarter === 0.5) pairs(real, imaginary, start, length)
}

function join(real: Float64Array, imaginary: Float64Array, start: number, length: number) {
  let quarter = length / 4
  if (length > NEAR) {
    for (let part = 0; part < 4; part++) join(real, imaginary, start + part * quarter, quarter)
    return joinStage(real, imaginary, start, length, quarter)
  }
  const isOdd = Math.log2(length) % 2 === 1
  if (isOdd) pairs(real, imaginary, start, length)
  for (quarter = isOdd ? 2 : 1; quarter < length; quarter *= 4)
    joinStage(real, imaginary, start, length, quarter)
}

function pairs(real: Float64Array, imaginary: Float64Array, start: number, length: number) {
  for (let a = start; a < start + length; a += 2) {
    const re = real[a + 1]!
    const im = imaginary[a + 1]!
    real[a + 1] = real[a]! - re
    imaginary[a + 1] = imaginary[a]! - im
    real[a]! += re
    imaginary[a]! += im
  }
}

/** Each four values, a quarter of a block apart, become one of each of its quarters. */
function splitStage(
  real: Float64Array,
  imaginary: Float64Array,
  start: number,
  length: number,
  quarter: number,
) {
  const turns = turnsOf(quarter)
  for (let block = start; block < start + length; block += 4 * quarter) {
    for (let k = 0; k < quarter; k++) {
      const a = block + k
      const b = a + quarter
      const c = b + quarter
      const d = c + quarter
      const re1 = turns[2 * k]!
      const im1 = turns[2 * k + 1]!
      const re2 = re1 * re1 - im1 * im1
      const im2 = 2 * re1 * im1
      const re3 = re2 * re1 - im2 * im1
      const im3 = re2 * im1 + im2 * re1
      const sumReal = real[a]! + real[c]!
      const sumImaginary = imaginary[a]! + imaginary[c]!
      const offReal = real[a]! - real[c]!
      const offImaginary = imaginary[a]! - imaginary[c]!
      const otherSumReal = real[b]! + real[d]!
      const otherSumImaginary = imaginary[b]! + imaginary[d]!
      const otherOffReal = real[b]! - real[d]!
      const otherOffImaginary = imaginary[b]! - imaginary[d]!
      real[a] = sumReal + otherSumReal
      imaginary[a] = sumImaginary + otherSumImaginary
      const secondReal = sumReal - otherSumReal
      const secondImaginary = sumImaginary - otherSumImaginary
      real[b] = secondReal * re2 - secondImaginary * im2
      imaginary[b] = secondReal * im2 + secondImaginary * re2
      const firstReal = offReal + otherOffImaginary
      const firstImaginary = offImaginary - otherOffReal
      real[c] = firstReal * re1 - firstImaginary * im1
      imaginary[c] = firstReal * im1 + firstImaginary * re1
      const thirdReal = offReal - otherOffImaginary
      const thirdImaginary = offImaginary + otherOffReal
      real[d] = thirdReal * re3 - thirdImaginary * im3
      imaginary[d] = thirdReal * im3 + thirdImaginary * re3
    }
  }
}

/** One of each quarter of a block become four values, a quarter apart. */
function joinStage(
  real: Float64Array,
  imaginary: Float64Array,
  start: number,
  length: number,
  quarter: number,
) {
  const turns = turnsOf(quarter)
  for (let block = start; block < start + length; block += 4 * quarter) {
    for (let k = 0; k < quarter; k++) {
      const a = block + k
      const b = a + quarter
      const c = b + quarter
      const d = c + quarter
      const re1 = turns[2 * k]!
      const im1 = turns[2 * k + 1]!
      const re2 = re1 * re1 - im1 * im1
      const im2 = 2 * re1 * im1
      const re3 = re2 * re1 - im2 * im1
      const im3 = re2 * im1 + im2 * re1
      const secondReal = real[b]! * re2 - imaginary[b]! * im2
      const secondImaginary = real[b]! * im2 + imaginary[b]! * re2
      const firstReal = real[c]! * re1 - imaginary[c]! * im1
      const firstImaginary = real[c]! * im1 + imaginary[c]! * re1
      const thirdReal = real[d]! * re3 - imaginary[d]! * im3
      const thirdImaginary = real[d]! * im3 + imaginary[d]! * re3
      const sumReal = real[a]! + secondReal
      const sumImaginary = imaginary[a]! + secondImaginary
      const offReal = real[a]! - secondReal
      const offImaginary = imaginary[a]! - secondImaginary
      const otherSumReal = firstReal + thirdReal
      const otherSumImaginary = firstImaginary + thirdImaginary
      const otherOffReal = firstReal - thirdReal
      const otherOffImaginary = firstImaginary - thirdImaginary
      real[a] = sumReal + otherSumReal
      imaginary[a] = sumImaginary + otherSumImaginary
      real[b] = offReal + otherOffImaginary
      imaginary[b] = offImaginary - otherOffReal
      real[c] = sumReal - otherSumReal
      imaginary[c] = sumImaginary - otherSumImaginary
      real[d] = offReal - otherOffImaginary
      imaginary[d] = offImaginary + otherOffReal
    }
  }
}

const turnsByQuarter = new Map<number, Float64Array>()

/** Cosines and sines of the first quarter of a full turn, backwards. */
function turnsOf(quarter: number): Float64Array {
  let turns = turnsByQuarter.get(quarter)
  if (!turns) {
    turns = new Float64Array(2 * quarter)
    for (let k = 0; k < quarter; k++) {
      const angle = (-Math.PI * k) / (2 * quarter)
      turns[2 * k] = Math.cos(angle)
      turns[2 * k + 1] = Math.sin(angle)
    }
    turnsByQuarter.set(quarter, turns)
  }
  return turns
}
