/*
 * Checks the arithmetic behind a figure, its layout, magnification and scale bars, from plain
 * sizes and without drawing on a canvas.
 */
import { expect, test } from 'vitest'
import { arrange, possibleScale, scaleBar } from './figure'

const panel = (width: number, height: number, rotulo = '') => ({ width, height, rotulo })

test('panels stand on a grid, each in the middle of its cell', () => {
  const three = Array(3).fill(panel(256, 256, 'Axial'))
  expect(arrange(three, { legenda: 't1.nii' })).toMatchObject({ width: 816, height: 320 })
  // The second row starts at 12 + 256 + 18 + 12 = 298. The small panel has no label, yet the
  // label's 18 units stay reserved: y is 298 + 18 + 124.
  expect(arrange([...three, panel(9, 9)], {}).places.at(-1)).toEqual({
    cell: { x: 12, y: 298 },
    ...{ x: 136, y: 440 },
  })
  const two = [panel(300, 200), panel(200, 300)]
  expect(arrange(two, { colunas: 5, margem: 0 })).toMatchObject({
    ...{ width: 600, height: 300, lines: [] },
    places: [
      { cell: { x: 0, y: 0 }, x: 0, y: 50 },
      { cell: { x: 300, y: 0 }, x: 350, y: 0 },
    ],
  })
  expect(arrange(two, { colunas: 1, margem: 0 })).toMatchObject({ width: 300, height: 600 })
  // 84 units at 7 a letter leave 12 letters a line, so the long word is cut after its twelfth.
  expect(
    arrange([panel(84, 50)], { margem: 0, legenda: 'inverso  de norma mínimaextraordinária' }),
  ).toMatchObject({
    lines: ['inverso  de', 'norma', 'mínimaextrao', 'rdinária'],
    height: 50 + 4 * 16 + 6,
  })
})

test('a figure is never enlarged beyond what a canvas can hold', () => {
  // In turn: the wish fits, the pixel count limits, the width limits, and a side too long forces
  // shrinking.
  const cases: [width: number, height: number, wanted: number, possible: number][] = [
    [1000, 1000, 4, 4],
    [10_000, 10_000, 4, 1],
    [30_000, 100, 4, 2],
    [100, 131_070, 1, 0.5],
  ]
  for (const [width, height, ampliacao, possible] of cases)
    expect(possibleScale([panel(width, height)], { ampliacao, margem: 0 })).toBe(possible)
})

test('a scale bar is as long as it says', () => {
  // A fifth of 512 units at 0.5 mm is 51.2 mm, rounded down to 50 mm, or 100 units.
  const cases: [panelWidth: number, mmPorPixel: number, bar: ReturnType<typeof scaleBar>][] = [
    [512, 0.5, { length: 100, text: '5 cm' }],
    [300, 0.01, { length: 50, text: '0.5 mm' }],
    [800, 0.05, { length: 100, text: '5 mm' }],
    [30, 1, null],
    [512, Number.NaN, null],
  ]
  for (const [panelWidth, mmPorPixel, bar] of cases) expect(scaleBar(panelWidth, mmPorPixel)).toEqual(bar)
})
