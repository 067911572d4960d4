import { expect, test } from 'vitest'
import { type Camera, camGirar, camOrtonormalizar, MATRIZ_VISTA, VISTAS } from './camera'

const rounded = (camera: Camera) => Array.from(camera, (part) => Math.round(1000 * part) / 1000 + 0)

test('a quarter turn leads from one standard view to the next', () => {
  const { anterior, esquerda, direita, superior } = MATRIZ_VISTA
  // To the right, as a drag does it: the near face follows the pointer.
  expect(rounded(camGirar(anterior(), 1, -Math.PI / 2))).toEqual(rounded(direita()))
  expect(rounded(camGirar(anterior(), 1, Math.PI / 2))).toEqual(rounded(esquerda()))
  // Downwards the top of the head comes up.
  const [, , , ...seen] = rounded(camGirar(MATRIZ_VISTA.posterior(), 0, -Math.PI / 2))
  expect(seen).toEqual(rounded(superior()).slice(3))
})

test('a thousand small turns neither skew nor mirror the body', () => {
  for (const { id } of VISTAS) {
    let camera = MATRIZ_VISTA[id]()
    for (let i = 0; i < 1000; i++) {
      camera = camOrtonormalizar(camGirar(camGirar(camera, 1, 0.013), 0, -0.007))
    }
    const [a, b, c, d, e, f, g, h, i] = camera as unknown as number[]
    const volume = a! * (e! * i! - f! * h!) - b! * (d! * i! - f! * g!) + c! * (d! * h! - e! * g!)
    expect(volume).toBeCloseTo(1, 5)
    expect(a! * d! + b! * e! + c! * f!).toBeCloseTo(0, 5)
  }
})
