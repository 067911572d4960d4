/**
 * Most volumes hold whole numbers, whose floats travel in half or a quarter of the bytes. Bytes that mean
 * something else are left as they are, unless they happen to look the same: what comes back is equal bit by
 * bit in any case.
 */

/** By the number that stands for it on the way; 0 is for bytes that stay as they are. */
const KINDS = [
  { Numbers: Uint8Array, lowest: 0, highest: 2 ** 8 - 1 },
  { Numbers: Int16Array, lowest: -(2 ** 15), highest: 2 ** 15 - 1 },
  { Numbers: Uint16Array, lowest: 0, highest: 2 ** 16 - 1 },
]

const MINUS_ZERO = 1 << 31

/** The most bytes that are narrowed or widened at once. */
export const MOST_BYTES = 2 ** 20
/** For one piece after the other: new memory is slow. */
const memory = new Float32Array(MOST_BYTES / 4)

/** Rewrites the bytes in place, when it can, and answers how long they are now. They begin at a multiple of 4. */
export function narrow({ buffer, byteOffset, length }: Uint8Array<ArrayBuffer>): {
  kind: number
  length: number
} {
  const count = length / 4
  if (!Number.isInteger(count)) return { kind: 0, length }
  const floats = new Float32Array(buffer, byteOffset, count)
  const range = rangeOfWhole(floats, new Int32Array(buffer, byteOffset, count))
  const kind = KINDS.findIndex(({ lowest, highest }) => range && range.low >= lowest && range.high <= highest)
  if (kind < 0) return { kind: 0, length }
  const numbers = new KINDS[kind]!.Numbers(buffer, byteOffset, count)
  memory.set(floats)
  numbers.set(memory.subarray(0, count))
  return { kind: kind + 1, length: numbers.byteLength }
}

/** Null when one of them is a fraction, too large, infinite, no number, or -0. */
function rangeOfWhole(floats: Float32Array, bits: Int32Array): { low: number; high: number } | null {
  let low = 0
  let high = 0
  for (let i = 0; i < floats.length; i++) {
    const value = floats[i]!
    const whole = value | 0
    if (whole !== value || bits[i] === MINUS_ZERO) return null
    if (whole < low) low = whole
    else if (whole > high) high = whole
  }
  return { low, high }
}

/** The bytes as they were. Use them before the next ones are widened. */
export function widen(kind: number, bytes: Uint8Array): Uint8Array {
  if (kind === 0) return bytes
  const { Numbers } = KINDS[kind - 1]!
  const { buffer, byteOffset, length } = bytes.byteOffset % 2 ? new Uint8Array(bytes) : bytes
  const numbers = new Numbers(buffer as ArrayBuffer, byteOffset, length / Numbers.BYTES_PER_ELEMENT)
  memory.set(numbers)
  return new Uint8Array(memory.buffer, 0, 4 * numbers.length)
}
