import { expect, test } from 'vitest'
import { scaleToFit } from './decode'
import { pareceCinza } from './pixels'

test('a picture is grey when every pixel looked at is; only a large one is sampled', () => {
  const grey = (count: number, coloured: number) => {
    const pixels = new Uint8Array(4 * count)
    pixels[4 * coloured + 2] = 1
    return pareceCinza(pixels, count)
  }
  expect(grey(39_999, 39_998)).toBe(false)
  expect(grey(40_000, 39_998)).toBe(false)
  expect(grey(40_000, 39_999)).toBe(true)
})

test('a picture that no canvas holds is drawn with fewer pixels', () => {
  expect(scaleToFit(16_384, 16_384)).toBe(1)
  expect(scaleToFit(65_535, 4096)).toBe(1)
  for (const [width, height] of [
    [16_385, 16_384],
    [70_000, 50],
    [80_000, 80_000],
  ] as const) {
    const scale = scaleToFit(width, height)
    expect(width * scale).toBeLessThanOrEqual(65_535)
    expect(width * scale * height * scale).toBeLessThanOrEqual(2 ** 28)
  }
})
