/*
 * Pins the texts that describe a viewport and a slab, and the choice of display windows that
 * `presetsFor` makes from a volume's statistics.
 */
import { expect, test } from 'vitest'
import { descreverViewport, rotuloProjecao } from './caption'
import { presetsFor } from './presets'
import { VIEWPORT_INICIAL } from './viewport'

test('captions say how a picture lies and what it is made of', () => {
  expect(descreverViewport({ ...VIEWPORT_INICIAL, zoom: 0.125 })).toBe('13%')
  expect(descreverViewport({ ...VIEWPORT_INICIAL, rotation: 180, flipH: true, flipV: true })).toBe(
    '100% · 180° · espelhado ↔ · espelhado ↕',
  )
  // Both ends of the slab count: 6 - 0 + 1 = 7 slices of 3 mm give 21,0 mm.
  expect(rotuloProjecao('maxima', { from: 0, to: 6 }, 3)).toBe('Máxima intensidade · 7 cortes · 21,0 mm')
  expect(rotuloProjecao('fatia', { from: 0, to: 0 }, 3)).toBeNull()
})

test('a CT volume offers the windows of its tissues, any other one those from zero up', () => {
  const windows = (min: number) =>
    presetsFor({ stats: { min, max: 800, p98: 500 } }, (key) => key).map(({ low, high }) => [low, high])
  // With `max` and `p98` held fixed, the minimum decides: -300 still gets the tissue windows,
  // -299.9 doesn't.
  expect(windows(-300)).toEqual([
    [0, 80],
    [20, 50],
    [-32.5, 182.5],
    [-500, 1500],
    [-150, 250],
  ])
  expect(windows(-299.9)).toEqual([
    [0, 800],
    [0, 500],
    [0, 400],
    [0, 200],
  ])
})
