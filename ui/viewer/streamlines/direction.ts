/** Of what runs nowhere. */
export const CINZA_INDEFINIDO = [128, 128, 128] as const

/** The colour of a direction in the body: red for left and right, green for front and back, blue for up and down. */
export function corDeDirecao(x: number, y: number, z: number): readonly [number, number, number] {
  const length = Math.sqrt(x * x + y * y + z * z)
  if (!(length > 0 && length < Infinity)) return CINZA_INDEFINIDO
  const scale = 255 / length
  return [
    Math.round(Math.abs(x) * scale),
    Math.round(Math.abs(y) * scale),
    Math.round(Math.abs(z) * scale),
  ]
}
