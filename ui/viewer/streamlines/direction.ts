/** Of what runs nowhere, in each channel. */
const CINZA_INDEFINIDO = 128

/**
 * Writes the colour of a direction in the body into the three places from `at`: red for left and right, green for front
 * and back, blue for up and down.
 */
export function paintDirection(
  out: { [place: number]: number },
  at: number,
  x: number,
  y: number,
  z: number,
) {
  const length = Math.sqrt(x * x + y * y + z * z)
  const has = length > 0 && length < Infinity
  const scale = has ? 255 / length : 0
  out[at] = has ? Math.round(Math.abs(x) * scale) : CINZA_INDEFINIDO
  out[at + 1] = has ? Math.round(Math.abs(y) * scale) : CINZA_INDEFINIDO
  out[at + 2] = has ? Math.round(Math.abs(z) * scale) : CINZA_INDEFINIDO
}
