/** C(u) / 2 × cos((2x + 1) u π / 16) at u × 8 + x. */
const COSINES = Float64Array.from({ length: 64 }, (_, i) => {
  const u = i >> 3
  const x = i & 7
  return ((u === 0 ? Math.SQRT1_2 : 1) / 2) * Math.cos(((2 * x + 1) * u * Math.PI) / 16)
})

const waves = new Float64Array(64)
const rows = new Float64Array(64)
const values = new Float64Array(64)

/**
 * The 64 brightnesses of the block at `at`, around 0. Halves are common and round as their last bit says, so sums
 * are taken in one fixed order, of rows first; only zeros may be left out.
 */
export function inverseDct(coefficients: Int16Array, at: number, quantization: Uint16Array): Float64Array {
  for (let i = 0; i < 64; i++) waves[i] = coefficients[at + i]! * quantization[i]!
  for (let y = 0; y < 64; y += 8) addWaves(waves, y, 1, rows)
  for (let x = 0; x < 8; x++) addWaves(rows, x, 8, values)
  return values
}

/** One row or column, whose values are `step` apart. */
function addWaves(from: Float64Array, at: number, step: number, to: Float64Array): void {
  const a = from[at]!
  const b = from[at + step]!
  const c = from[at + 2 * step]!
  const d = from[at + 3 * step]!
  const e = from[at + 4 * step]!
  const f = from[at + 5 * step]!
  const g = from[at + 6 * step]!
  const h = from[at + 7 * step]!
  for (let x = 0; x < 8; x++) {
    to[at + x * step] =
      a * COSINES[x]! +
      b * COSINES[x + 8]! +
      c * COSINES[x + 16]! +
      d * COSINES[x + 24]! +
      e * COSINES[x + 32]! +
      f * COSINES[x + 40]! +
      g * COSINES[x + 48]! +
      h * COSINES[x + 56]!
  }
}
