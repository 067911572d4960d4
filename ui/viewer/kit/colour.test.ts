/*
 * Paints short rows of samples or labels and compares the bytes that come out, colour and alpha.
 * The painters create an `ImageData`, so a small class takes that global name before the tests
 * run. Rows hold values on, just inside and beyond the window's edges, next to NaN and the
 * infinities.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { getColormap } from '../../shell/colormaps'
import {
  corParaRgb,
  fatiaParaImagemComAlfa,
  rotulosParaImagem,
  signedToImageData,
  sliceToImageData,
} from './colour'

beforeAll(() => {
  vi.stubGlobal(
    'ImageData',
    class {
      data: Uint8ClampedArray
      constructor(
        readonly width: number,
        readonly height: number,
      ) {
        // The painters lay a `Uint32Array` over this buffer, so it needs four bytes for each
        // pixel.
        this.data = new Uint8ClampedArray(4 * width * height)
      }
    },
  )
})

const grey = getColormap('grayscale')

test('a slice takes its colours from the window, and what is no number the first one', () => {
  const shown = (samples: number[], low: number, high: number, invert = false) => {
    const { data } = sliceToImageData(samples, samples.length, 1, low, high, grey, invert)
    return Array.from(samples, (_, i) => (data[4 * i + 3] === 255 ? data[4 * i] : 'transparent'))
  }
  const samples = [-3, 0, 1.99, 254.99, 255, 1e9, NaN, Infinity, -Infinity]
  expect(shown(samples, 0, 255)).toEqual([0, 0, 1, 254, 255, 255, 0, 0, 0])
  expect(shown(samples, 0, 255, true)).toEqual([255, 255, 254, 1, 0, 0, 255, 255, 255])
  // A window may run backwards: its scale is 255 / (0 - 102) = -2.5, so 51 lands on 127.5 and
  // takes entry 127.
  expect(shown([0, 51, 102, Infinity, -Infinity], 102, 0)).toEqual([255, 127, 0, 0, 0])
  expect(shown([6, 7, 8], 7, 7)).toEqual([0, 0, 0])
  expect(shown([1, 2], NaN, 5)).toEqual([0, 0])

  const [red, green, blue] = getColormap('hot').slice(3 * 92)
  const hot = sliceToImageData([92], 1, 1, 0, 255, getColormap('hot'))
  expect([...hot.data]).toEqual([red, green, blue, 255])
  // The same size returns the very same object, painted over; another size gets a new one.
  expect(sliceToImageData([5], 1, 1, 0, 255, grey, false, hot)).toBe(hot)
  expect([...hot.data]).toEqual([5, 5, 5, 255])
  expect(sliceToImageData([5, 6], 2, 1, 0, 255, grey, false, hot)).toMatchObject({ width: 2, height: 1 })
})

test('an overlay lets the picture below shine through under its threshold', () => {
  // 2 lies on the threshold and is painted; 3 gives (3 - 2) * 127.5, cut to entry 127.
  const { data } = fatiaParaImagemComAlfa([1.9, 2, 3, 9, NaN, Infinity], 6, 1, 2, 4, getColormap('cool'))
  const pixels = Array.from({ length: 6 }, (_, i) => [...data.slice(4 * i, 4 * i + 4)].join(' '))
  expect(pixels).toEqual([
    '0 0 0 0',
    '0 255 255 255',
    '127 128 255 255',
    '255 0 255 255',
    '0 0 0 0',
    '0 0 0 0',
  ])
})

test('labels are painted over a preview, which shows where none is visible', () => {
  const labels = Uint8Array.of(0, 1, 2, 0, 2)
  const preview = Uint8Array.of(0, 1, 1, 9, 0)
  // Label 2 has no colour, so the preview shows at pixel 2. Pixel 3 is white because 3 % 3 is 0.
  const { data } = rotulosParaImagem(labels, preview, 5, 1, { 1: '#4cd964' }, '#0000ff')
  const pixels = Array.from({ length: 5 }, (_, i) => [...data.slice(4 * i, 4 * i + 4)].join(' '))
  expect(pixels).toEqual(['0 0 0 0', '76 217 100 255', '0 0 255 255', '255 255 255 255', '0 0 0 0'])
  expect([' #00FF00 ', '00ff00', 'red', '#0f0'].map(corParaRgb)).toEqual([
    [0, 255, 0],
    [0, 255, 0],
    [255, 0, 255],
    [255, 0, 255],
  ])
})

test('of a map around zero both signs are painted, by how strong they are', () => {
  // Each entry's red is its place.
  const table = Uint8ClampedArray.from({ length: 768 }, (_, i) => (i % 3 ? 0 : i / 3))
  const samples = [-9, -8, -5, -2, -1.9, 0, Number.NaN, Infinity, 1.9, 2, 5, 8, 9]
  // The scale is 128 / (8 - 2), so an amount of 5 is 64 steps from the middle: 127 - 64 = 63 for
  // -5, 128 + 64 = 192 for 5.
  const { data } = signedToImageData(samples, 13, 1, 2, 8, table)
  const painted = samples.map((_, i) => (data[4 * i + 3] ? data[4 * i] : null))
  expect(painted).toEqual([0, 0, 63, 127, null, null, null, null, null, 128, 192, 255, 255])
  // Even with `low` at 0, zero stays transparent.
  expect([...signedToImageData([0, -1], 2, 1, 0, 8, table).data]).toEqual([0, 0, 0, 0, 111, 0, 0, 255])
})
