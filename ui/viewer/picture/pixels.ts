const AMOSTRAS_CINZA = 20_000

/** Whether the picture looks grey, as far as pixels spread evenly over it tell. */
export function pareceCinza(pixels: ArrayLike<number>, count: number): boolean {
  const step = 4 * Math.max(1, Math.floor(count / AMOSTRAS_CINZA))
  for (let i = 0; i < 4 * count; i += step) {
    if (pixels[i] !== pixels[i + 1] || pixels[i] !== pixels[i + 2]) return false
  }
  return true
}

/** How bright each pixel looks, from 0 to 255. */
export function luminancia(pixels: ArrayLike<number>, count: number): Float32Array {
  const luminance = new Float32Array(count)
  for (let i = 0; i < count; i++) {
    luminance[i] = 0.299 * pixels[4 * i]! + 0.587 * pixels[4 * i + 1]! + 0.114 * pixels[4 * i + 2]!
  }
  return luminance
}
