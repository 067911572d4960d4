/** Of what runs nowhere. */
const CINZA_INDEFINIDO = [128, 128, 128] as const

/** The colour of a direction in the body: red for left and right, green for front and back, blue for up and down. */
export function corDeDirecao(x: number, y: number, z: number): [number, number, number] {
  const colour: [number, number, number] = [0, 0, 0]
  paintDirection(colour, 0, x, y, z)
  return colour
}

/** Writes the same colour into the three places from `at`. */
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
  out[at] = has ? Math.round(Math.abs(x) * scale) : CINZA_INDEFINIDO[0]
  out[at + 1] = has ? Math.round(Math.abs(y) * scale) : CINZA_INDEFINIDO[1]
  out[at + 2] = has ? Math.round(Math.abs(z) * scale) : CINZA_INDEFINIDO[2]
}
