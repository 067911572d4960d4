interface Angles {
  cos: Float64Array
  sin: Float64Array
}

// A recording is read in windows of one or two lengths.
const anglesByLength = new Map<number, Angles>()

/** Transforms two arrays of the same length, a power of two, in place. Only the inverse transform is scaled. */
export function fft(real: Float64Array, imaginary: Float64Array, inverse = false) {
  const { length } = real
  if (length < 2) return
  reorder(real, imaginary)
  const { cos, sin } = anglesOf(length)
  const sign = inverse ? 1 : -1
  for (let size = 2; size <= length; size *= 2) combine(real, imaginary, size, cos, sin, sign)
  if (!inverse) return
  for (let i = 0; i < length; i++) {
    real[i]! /= length
    imaginary[i]! /= length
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

function reorder(real: Float64Array, imaginary: Float64Array) {
  const { length } = real
  for (let i = 1, j = 0; i < length; i++) {
    let bit = length >> 1
    for (; j & bit; bit >>= 1) j ^= bit
    j ^= bit
    if (i >= j) continue
    const a = real[i]!
    const b = imaginary[i]!
    real[i] = real[j]!
    imaginary[i] = imaginary[j]!
    real[j] = a
    imaginary[j] = b
  }
}

/** One stage: joins the transforms of neighbouring halves into those of `size` values. */
function combine(
  real: Float64Array,
  imaginary: Float64Array,
  size: number,
  cos: Float64Array,
  sin: Float64Array,
  sign: number,
) {
  const { length } = real
  const half = size >> 1
  const stride = length / size
  for (let start = 0; start < length; start += size) {
    for (let k = 0; k < half; k++) {
      const c = cos[k * stride]!
      const s = sign * sin[k * stride]!
      const a = start + k
      const b = a + half
      const re = real[b]! * c - imaginary[b]! * s
      const im = real[b]! * s + imaginary[b]! * c
      real[b] = real[a]! - re
      imaginary[b] = imaginary[a]! - im
      real[a]! += re
      imaginary[a]! += im
    }
  }
}

function anglesOf(length: number): Angles {
  let angles = anglesByLength.get(length)
  if (!angles) {
    const angleAt = (k: number) => (2 * Math.PI * k) / length
    angles = {
      cos: Float64Array.from({ length: length / 2 }, (_, k) => Math.cos(angleAt(k))),
      sin: Float64Array.from({ length: length / 2 }, (_, k) => Math.sin(angleAt(k))),
    }
    anglesByLength.set(length, angles)
  }
  return angles
}
