/*
 * Runs the segmentation tools on small made-up scans whose right result is known beforehand.
 * Labels are often written as strings of digits, one per voxel, so that a failure can be read at a
 * glance. The tools change the label array in place, which is why the cases build a new one for
 * each call and look at both the array and the returned counts. Noise comes from a formula, never
 * from a random generator, so that results repeat exactly.
 */
import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { cliqueParaSegmentar } from './click'
import { contornoSugerido } from './contour'
import { type PropagationOptions, type PropagationResult, propagarPorIntensidade } from './propagation'
import { FAIXA_VAZIA } from './range'
import { separarEmComponentes } from './split'

// Position -0.5 still counts as voxel 0, whereas -0.6 and 4.5 lie outside the five voxels. Segment
// 3 is locked: neither a click on its voxel 2 nor one that labels with 3 may change anything.
test('a click does nothing outside the scan, on a locked segment, or without a radius', () => {
  const volume = new Float32Array(5)
  const cases: [at: number, target: number, radius: number, after: string][] = [
    [-0.5, 1, 1, '11302'],
    [-0.6, 1, 1, '01302'],
    [4.5, 1, 1, '01302'],
    [2, 1, 1, '01302'],
    [0, 3, 1, '01302'],
    [0, 1, 0, '01302'],
  ]
  for (const [at, target, raioMm, after] of cases) {
    const labels = Uint8Array.of(0, 1, 3, 0, 2)
    const options = { raioMm, bloqueados: [3] }
    const result = cliqueParaSegmentar(volume, labels, [5, 1, 1], [1, 1, 1], [at, 0, 0], target, options)
    expect(labels.join('')).toBe(after)
    if (after === '01302') expect(result).toEqual({ alterados: 0, voxels: 0, faixa: FAIXA_VAZIA })
  }
})

// The click at the first voxel must take the third column off the lesion drawn too large. Then
// that lesion meets the second one only at a corner, from (1, 1) to (2, 2), and the second must
// stay as it is, like the one far off.
test('a click corrects the lesion that it meets, and spares what lies apart or touches it at a corner', () => {
  // Marked are three lesions, of which one was drawn too large.
  const scan = ['990000', '990000', '009900', '009900', '000000', '000099']
  const marked = ['111000', '111000', '001100', '001100', '000000', '000011']
  const labels = Uint8Array.from(marked.join(''), Number)
  const options = { raioMm: 9 }
  const volume = Float32Array.from(scan.join(''), Number)
  cliqueParaSegmentar(volume, labels, [6, 6, 1], [1, 1, 1], [0, 0, 0], 1, options)
  expect(labels.join('')).toBe(scan.join('').replaceAll('9', '1'))
})

test.each([1, 3, 5])(
  'a click finds the lesion that it meets in slices of %s mm, wherever it meets it',
  (thick) => {
    const dims: Triple = [31, 31, 11]
    const pixDims: Triple = [1, 1, thick]
    // In millimetres, from the lesion's centre unless another point is given. 961 is 31 · 31, the
    // voxels of one slice.
    const away = (i: number, [x, y, z]: Triple = [15, 15, 5]) =>
      Math.hypot((i % 31) - x, (Math.floor(i / 31) % 31) - y, thick * (Math.floor(i / 961) - z))
    /** Voxels at the border hold some of both. */
    const share = (i: number) => Math.max(0, Math.min(1, 0.5 + 3 * (4.06 - away(i))))
    // Fluid that hardly varies, as 8 bits hold it.
    for (const [inside, noise] of [
      [180, 12],
      [30, 1],
    ] as const) {
      // The noise term runs from -0.5 to just below 0.5, so a noise of 12 moves a voxel by 6 at
      // most. The squared index stays small enough for the product to be exact.
      const volume = Float32Array.from({ length: 31 * 31 * 11 }, (_, i) =>
        Math.round(100 + (inside - 100) * share(i) + noise * (((i * i * 7919) % 101) / 101 - 0.5)),
      )
      // A voxel exactly 4 mm away holds 0.5 + 3 · 0.06 = 0.68 of the lesion, and the next ones, at
      // √17 ≈ 4.12 mm, about 0.31. Counting up to 4 mm thus takes just those that hold more than
      // half.
      const lesion = volume.reduce((count, _, i) => count + (away(i) <= 4 ? 1 : 0), 0)
      for (const x of [12, 15, 17]) {
        const labels = new Uint8Array(volume.length)
        const options = { raioMm: 8, span: 255 }
        const { voxels } = cliqueParaSegmentar(volume, labels, dims, pixDims, [x, 15, 5], 1, options)
        expect(voxels).toBe(lesion)
        // With the count equal and nothing marked beyond 4 mm, the marked voxels are the lesion's
        // own.
        expect(labels.every((label, i) => !label || away(i) <= 4)).toBe(true)
      }
    }
  },
)

test.each([
  [40, 2.7],
  [40, 3.2],
  [50, 2.2],
  [60, 2.2],
])(
  'a click on a speck of contrast %s and radius %s in thick slices marks no healthy tissue',
  (inside, radius) => {
    const dims: Triple = [21, 21, 5]
    // Counted in voxels, from a centre that lies between them, so that the speck isn't symmetric
    // on the grid.
    const away = (i: number) => Math.hypot((i % 21) - 10.3, (Math.floor(i / 21) % 21) - 10.2)
    // The speck lies in the middle slice alone, 441 being 21 · 21, and fades out over its outer
    // 1.5 voxels.
    const share = (i: number) =>
      Math.floor(i / 441) === 2 ? Math.max(0, Math.min(1, (radius - away(i)) / 1.5)) : 0
    const volume = Float32Array.from({ length: 2205 }, (_, i) =>
      Math.round(240 + inside * share(i) + 28 * (((i * i * 7919) % 101) / 101 - 0.5)),
    )
    const labels = new Uint8Array(volume.length)
    cliqueParaSegmentar(volume, labels, dims, [0.9, 0.9, 5], [10, 10, 2], 1, { raioMm: 8, span: 600 })
    const marked = labels.filter(Boolean).length
    // A few voxels of noise may join.
    expect(labels.filter((label, i) => label && !share(i)).length).toBeLessThanOrEqual(marked / 2)
  },
)

// Index 171 is 3 + 3 · 7 + 3 · 49, the clicked middle of the cube; the rest varies from 100 to
// 102. A ball of radius 3 holds 123 voxels, so a stray of 108 must yield the whole ball, itself
// included, and one of 180 nothing.
test('a click on a stray voxel marks the tissue around it, unless it is far from being that', () => {
  const click = (stray: number) => {
    const volume = Float32Array.from({ length: 343 }, (_, i) => (i === 171 ? stray : 100 + (i % 3)))
    const options = { raioMm: 3 }
    return cliqueParaSegmentar(volume, new Uint8Array(343), [7, 7, 7], [1, 1, 1], [3, 3, 3], 1, options)
      .voxels
  }
  expect(click(108)).toBe(123)
  expect(click(180)).toBe(0)
})

// Each row gives the structure's area in each slice, the slices already drawn, the options, the
// areas labelled afterwards and the part of the result that matters. With a limit of 0.3, going
// from 100 to 130 or 70 is just allowed, and 131 or 69 is too much.
test.each<
  [
    string,
    number[],
    drawn: number[],
    Partial<PropagationOptions>,
    after: number[],
    Partial<PropagationResult>,
  ]
>([
  ['grows as far as allowed', [100, 130], [0], {}, [100, 130], { paradaMais: 'borda', variacaoMaior: 0.3 }],
  ['stops before it grows more', [100, 131], [0], {}, [100, 0], { paradaMais: 'variacao' }],
  ['shrinks as far as allowed', [100, 70], [0], {}, [100, 70], { paradaMenos: 'borda' }],
  ['stops before it shrinks more', [100, 69], [0], {}, [100, 0], { paradaMais: 'variacao', fatias: 0 }],
  ['ends with the structure', [9, 9, 0], [0], {}, [9, 9, 0], { paradaMais: 'vazio', ultima: 1 }],
  [
    'starts on the fullest slice',
    [5, 9, 9, 9],
    [1, 2],
    {},
    [0, 9, 9, 0],
    { paradaMais: 'anotada', fatias: 0 },
  ],
  ['goes one way', [9, 9, 9], [1], { sentido: -1 }, [9, 9, 0], { paradaMais: 'nenhum', primeira: 0 }],
  ['goes the other', [9, 9, 9], [1], { sentido: 1 }, [0, 9, 9], { paradaMenos: 'nenhum', ultima: 2 }],
  [
    'spends its slices upward first',
    [9, 9, 9, 9, 9],
    [2],
    { maxFatias: 2 },
    [0, 0, 9, 9, 9],
    { paradaMenos: 'limite' },
  ],
  ['needs a drawn slice', [9, 9], [0], { fatiaInicial: 1 }, [9, 0], { fatiaInicial: -1, areaInicial: 0 }],
  ['leaves a locked segment', [9, 9], [0], { bloqueados: [1] }, [9, 0], { fatiaInicial: -1 }],
])('propagation %s', (_, areas, drawn, options, after, expected) => {
  // A slice is a single row of 140 voxels, of which the first ones, as many as its area, are
  // bright. No area in the table may exceed 140.
  const dims: Triple = [140, 1, areas.length]
  const volume = Float32Array.from({ length: 140 * areas.length }, (_, i) =>
    i % 140 < areas[Math.floor(i / 140)]! ? 50 : 0,
  )
  const labels = Uint8Array.from(volume, (value, i) => (value && drawn.includes(Math.floor(i / 140)) ? 1 : 0))
  // The row's options come last, so that they can replace the defaults.
  const result = propagarPorIntensidade(volume, labels, dims, 1, { eixo: 2, variacaoMaxima: 0.3, ...options })
  expect(areas.map((_, z) => labels.subarray(140 * z, 140 * (z + 1)).filter(Boolean).length)).toEqual(after)
  expect(result).toMatchObject(expected)
})

// The pieces hold 2, 5, 3 and 3 voxels. The first is below the minimum and vanishes, the largest
// keeps id 1, and the two equal ones take free ids in the order of their positions. Of the ids
// offered, 0, 256 and 3.5 can't be labels and are passed over.
test('pieces take the free ids by size, small ones go, and the others stay with the segment', () => {
  const before = '1101111101110111'
  const split = (idsLivres: number[], bloqueados: number[] = []) => {
    const labels = Uint8Array.from(before, Number)
    const options = { minVoxels: 3, idsLivres, bloqueados }
    const { componentes, ...counts } = separarEmComponentes(labels, [16, 1, 1], [1, 2, 0.5], 1, options)
    return { labels: labels.join(''), ids: componentes.map(({ id }) => id), ...counts }
  }
  const dropped = { descartados: 1, voxelsDescartados: 2 }
  const all = { labels: '0001111107770999', ids: [1, 7, 9], ...dropped, semIdentificador: 0 }
  expect(split([0, 256, 3.5, 7, 9])).toEqual(all)
  // With a single free id the last piece has none left: it keeps label 1 and is counted in
  // `semIdentificador`.
  expect(split([7])).toEqual({ ...all, labels: '0001111107770111', ids: [1, 7, 1], semIdentificador: 1 })
  const nothing = { labels: before, ids: [], descartados: 0, voxelsDescartados: 0, semIdentificador: 0 }
  expect(split([7], [1])).toEqual(nothing)
})

test('a contour is put into the array given, if that fits the scan', () => {
  const options = { tolerancia: 1, vizinhancaMm: 9, margemMm: 0, suavizarVoxels: 0, conectividade: 6 }
  const suggest = (scribble: number[], saida?: Uint8Array, volume = [5, 5, 5, 0, 5]) =>
    contornoSugerido(Float32Array.from(volume), [5, 1, 1], [1, 1, 1], Uint8Array.from(scribble), {
      ...options,
      saida,
    })
  // Filled with ones, so that leftovers would show at the last two voxels if the array weren't
  // cleared.
  const given = new Uint8Array(5).fill(1)
  const expected = { previa: Uint8Array.of(1, 1, 1, 0, 0), voxels: 3 }
  // The last voxel is as bright as the scribbled one, but the 0 before it cuts it off.
  const proposal = suggest([0, 7, 0, 0, 0], given)
  expect(proposal).toMatchObject(expected)
  expect(proposal.previa).toBe(given)
  // An array of the wrong length is not used, and the proposal comes in another one.
  expect(suggest([0, 1, 0, 0, 0], new Uint8Array(4))).toMatchObject(expected)
  expect(suggest([0, 0, 0, 0, 0])).toEqual({ voxels: 0, faixa: FAIXA_VAZIA })
  // A scan without a finite sample under the scribble gives no range, hence no `previa`, even
  // though an array was given.
  expect(suggest([0, 1, 0, 0, 0], given, new Array(5).fill(Number.NaN))).toEqual({
    voxels: 0,
    faixa: FAIXA_VAZIA,
  })
})
