/** Nothing up to here is told from 0: the smallest half floats would have fewer digits. */
const MENOR_MEIO_FLOAT = 2 ** -14
const ONE = 0x3c00

const single = new Float32Array(1)
const bits = new Int32Array(single.buffer)

/**
 * The half float of a number from 0 up, as its 16 bits: 1 for what is greater. NaN and infinity are no measurement and
 * become 0.
 */
export function paraMeioFloat01(u: number): number {
  single[0] = u
  // The highest bit that falls away rounds, also into the exponent, which counts from 15 instead of 127.
  return u > MENOR_MEIO_FLOAT && u < Infinity ? Math.min(((bits[0]! + 0x1000) >> 13) - 0x1c000, ONE) : 0
}

/** Brings values into a range from 0 to 1, and each to its place. */
export function packHalves(
  values: Float32Array,
  from: number,
  count: number,
  min: number,
  scale: number,
  halves: Uint16Array,
  to: number,
  step: number,
) {
  // Said to be whole, the indexes are never taken for floating-point numbers, with which this takes twice the time.
  const end = (from + count) | 0
  for (let i = from | 0, at = to | 0; i < end; i++, at = (at + step) | 0) {
    halves[at] = paraMeioFloat01((values[i]! - min) * scale)
  }
}

export function deMeioFloat01(half: number): number {
  if (half === 0) return 0
  if (half >= ONE) return 1
  return (1 + (half & 1023) / 1024) * 2 ** ((half >> 10) - 15)
}

/** For graphics cards that take no half floats. */
export function rebaixarParaBytes(halves: Uint16Array): Uint8Array {
  const bytes = new Uint8Array(halves.length)
  for (let i = 0; i < halves.length; i++) bytes[i] = Math.round(deMeioFloat01(halves[i]!) * 255)
  return bytes
}
