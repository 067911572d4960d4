import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { sampleView } from '../../planes/dev/sampleView'
import { amostrarLinha, amostrarTrilinear, resumirPerfil } from './profile'
import { drawRegion, measuringOf, profileOf, statisticsOf, type Tool } from './region'

/** Along x, one value a voxel. */
function profile(values: number[], end: number, start = 0) {
  const dims: Triple = [values.length, 1, 1]
  return amostrarLinha(Float32Array.from(values), dims, [2, 1, 1], [start, 0, 0], [end, 0, 0])
}

test('a line is read about twice a voxel, in millimetres, between the voxels too', () => {
  const dims: Triple = [4, 5, 2]
  const data = Float32Array.from({ length: 40 }, (_, i) => (i % 4) + 10 * (Math.floor(i / 4) % 5))
  const line = amostrarLinha(data, dims, [1, 1, 1], [0, 0, 1], [3, 4, 1])
  expect(line).toHaveLength(11)
  expect(line.at(-1)).toEqual({ mm: 5, valor: 43, x: 3, y: 4, z: 1 })
  expect(line[3]!.valor).toBeCloseTo(0.9 + 12)
  expect(amostrarLinha(data, dims, [1, 1, 1], [1, 2, 0], [1, 2, 0])).toEqual([])
  const values = [2.999, 3, 3.001].map((x) => amostrarTrilinear(data, dims, x, 0, 0))
  expect(values).toEqual([expect.closeTo(2.999), 3, Number.NaN])
})

test('a peak has a width where it falls on both sides', () => {
  const cases: [what: string, values: number[], summary: object | null][] = [
    [
      'a plateau',
      [0, 0, 0, 1, 1, 1, 1, 1, 0, 0, 0],
      { amostras: 21, comprimentoMm: 20, peakMm: 6, halfHeightWidthMm: 10, steepestGradient: 0.5 },
    ],
    ['a step', [0, 0, 0, 1, 1], { peakMm: 6, halfHeightWidthMm: null }],
    ['above its own minimum', [10, 10, 30, 10, 10], { minimo: 10, maximo: 30, halfHeightWidthMm: 2 }],
    ['all the same', [7, 7, 7], { desvio: 0, peakMm: 0, halfHeightWidthMm: null, steepestGradient: 0 }],
    ['nothing', [Number.NaN, Number.NaN], null],
  ]
  for (const [what, values, summary] of cases) {
    const found = resumirPerfil(profile(values, values.length - 1))
    if (summary) expect(found, what).toMatchObject(summary)
    else expect(found, what).toBeNull()
  }
  // Beyond the volume's edge there is nothing to sum up.
  expect(resumirPerfil(profile([1, 2, 3], 5))).toMatchObject({ amostras: 5, comprimentoMm: 4, maximo: 3 })
})

test('a region follows the pointer and is measured in what its plane shows', () => {
  const dims: Triple = [10, 10, 6]
  const data = Float32Array.from({ length: 600 }, (_, i) => Math.floor(i / 100))
  const view = sampleView({ dims, pixDims: [1, 2, 3], data })
  const store = measuringOf(view)
  const drag = (ferramenta: Tool, ...points: [colF: number, rowF: number][]) => {
    store.setState({ ferramenta })
    const [first, ...others] = points.map(([colF, rowF]) => ({
      ...{ plane: 'axial' as const, colF, rowF, column: Math.floor(colF), row: Math.floor(rowF) },
    }))
    expect(drawRegion.takes(view)).toBe(true)
    const held = drawRegion.press(view, first!)
    for (const at of others) held?.move?.(at)
    return store.getState().regiao!
  }
  expect(statisticsOf(view, drag('retangulo', [3.2, 4.2]))).toMatchObject({ n: 1, media: 3, volumeMl: 0.006 })
  const box = drag('retangulo', [6, 6], [9, 9], [2, 3])
  expect(statisticsOf(view, box)).toMatchObject({ n: 12, areaMm2: 24 })
  view.setState({ projection: 'maxima', wholeVolume: true })
  expect(statisticsOf(view, box)).toMatchObject({ media: 5, volumeMl: (24 * 18) / 1000 })

  expect(drag('circulo', [5, 5], [5, 6.72834])).toMatchObject({ raioMm: expect.closeTo(3.45668) })
  expect(store.getState().raioMm).toBe(3.46)
  expect(drag('circulo', [5, 5], [5.1, 5])).toMatchObject({ raioMm: 0.5 })

  // From the pixel that was pressed to the one where the button was released.
  const line = profileOf(view, drag('linha', [1.9, 9.9], [4.9, 9.1]))
  expect([line[0], line.at(-1)]).toMatchObject([
    { x: 1, y: 0, z: 3 },
    { x: 4, y: 0, z: 3 },
  ])
  expect(view.getState().marks.region).toBe('keep')
  store.setState({ regiao: null })
  expect(view.getState().marks.region).toBeNull()
})
