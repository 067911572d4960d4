/** C(u) / 2 × cos((2x + 1) u π / 16) at u × 8 + x. */
const COSINES = Float64Array.from({ length: 64 }, (_, i) => {
  const u = i >> 3
  const x = i & 7
  return ((u === 0 ? Math.SQRT1_2 : 1) / 2) * Math.cos(((2 * x + 1) * u * Math.PI) / 16)
})
const JUST_BELOW_HALF = 0.5 - 2 ** -54

const rows = new Float64Array(64)
const values = new Float64Array(64)

/**
 * Draws a block of 8 × 8 samples from its waves, whose strengths are in natural order, at a place in lines of
 * samples. Halves are common and round as their last bit says, so the sums have one fixed order, rows first, from
 * which only zeros may be left out.
 */
export function drawBlock(
  waves: Float64Array,
  precision: number,
  lines: Uint8Array | Uint16Array,
  at: number,
  lineLength: number,
): void {
  let lastWave = 63
  while (lastWave > 0 && waves[lastWave] === 0) lastWave--
  // Many blocks are even: those of the dark around a head.
  if (lastWave === 0) values.fill(waves[0]! * COSINES[0]! * COSINES[0]!)
  else {
    for (let y = 0; y < 64; y += 8) addWaves(waves, y, 1, rows)
    for (let x = 0; x < 8; x++) addWaves(rows, x, 8, values)
  }
  const middle = 1 << (precision - 1)
  const last = 2 * middle - 1
  for (let i = 0; i < 64; i++) {
    const value = round(values[i]!) + middle
    lines[at + (i >> 3) * lineLength + (i & 7)] = value < 0 ? 0 : Math.min(value, last)
  }
}

/** Adds up one row or column, whose values are `step` apart. */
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

/** Does what `Math.round` does, which branches on every fraction and so takes three times as long. */
function round(value: number): number {
  // Only here would the sum itself round up.
  return value === JUST_BELOW_HALF ? 0 : Math.floor(value + 0.5)
}
