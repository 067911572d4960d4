/*
 * Checks measurements from their geometry to the text that is copied. The expected values are
 * written out as numbers and strings, not worked out by the functions under test. Points come from
 * `at` and known pixel sizes from `mm`; partial objects are cast to the full types, so they hold
 * just the fields that a case needs.
 */
import { expect, test } from 'vitest'
import type { DicomInstance, DicomSeries } from '../../../shared/imaging'
import { t } from '../../shell'
import { definirIdiomaDaTela } from '../../shell/language'
import {
  anguloGraus,
  areaRegiao,
  detalheMedida,
  distancia,
  estatisticasRegiao,
  lerEspacamento,
  type Measured,
  proportions,
  type RegionKind,
  rotuloMedida,
  spacingOf,
} from './measures'
import type { MedidaDicom } from './state'
import { CHAVES_COLUNAS_TABELA, linhasTabela, tableText } from './table'

// The labels expected below are Portuguese with decimal commas, so the language is set before any
// test runs.
definirIdiomaDaTela('pt')

const at = (x: number, y: number) => ({ x, y })
/**
 * One argument means square pixels, since `y` takes the value of `x`.
 */
const mm = (x: number, y = x) => ({ x, y, conhecido: true })

test('lengths, angles and areas are those on the body', () => {
  // From NumPy, for the corners (10, 10) and (3.5, 0) and the vertex (0, 0).
  const cases = [
    [mm(1), 11.926860441876563, 45, 65, 51.050880620834135],
    [mm(0.6, 0.3), 4.920365840057018, 26.56505117707798, 11.7, 9.189158511750144],
    [mm(0.0125), 0.14908575552345704, 45, 0.01015625, 0.007976700097005334],
  ] as const
  // The corners lie 6.5 and 10 pixels apart. With pixels of 0.6 by 0.3 that makes 3.9 by 3, hence
  // a length of 4.92 and an area of 11.7; the ellipse has π/4 of it.
  const [a, b] = [at(10, 10), at(3.5, 0)]
  for (const [size, ...expected] of cases) {
    const found = [
      distancia(a, b, size),
      anguloGraus(a, at(0, 0), b, size),
      areaRegiao('retangulo', a, b, size),
      areaRegiao('elipse', a, b, size),
    ]
    expect(found).toEqual(expected.map((value) => expect.closeTo(value, 12)))
  }
  // With the vertex on a point, one arm has no direction, and the angle is 0 by convention.
  expect(anguloGraus(a, a, b, mm(1))).toBe(0)
})

test('an image has the proportions of the body, whatever its pixels are', () => {
  // Both pairs give the vertical value first. A spacing of [0.5, 0.25] makes pixels twice as high
  // as wide, so 100 rows count as 200 units; a ratio of [2, 3] stretches 200 columns to 300.
  const cases: [instance: Partial<DicomInstance>, size: [number, number]][] = [
    [{}, [200, 100]],
    [{ pixelSpacingMm: [0.5, 0.25] }, [200, 200]],
    [{ pixelAspectRatio: [2, 3] }, [300, 100]],
  ]
  const series = { tags: [] } as unknown as DicomSeries
  const frame = { width: 200, height: 100 }
  for (const [instance, size] of cases) {
    const { unitsW, unitsH } = proportions({ series, instance: instance as DicomInstance, frame })
    expect([unitsW, unitsH]).toEqual(size)
  }
})

test('the values of a region are those of its pixels', () => {
  const [width, height] = [12, 10]
  // Small differences on top of a million show whether the deviation keeps its digits.
  // `Float32Array` still holds whole numbers of this size exactly.
  const data = Float32Array.from(
    { length: width * height },
    (_, at) => ((7 * (at % width) ** 2 + 13 * Math.floor(at / width)) % 101) + 1e6,
  )
  // This pixel, column 4 of row 3, must be skipped: the first rectangle covers 7 by 5 pixels but
  // counts 34. The second has its corners reversed and is cut at the image's edge, which leaves 3
  // by 10. An ellipse without width has no pixels and gives zeros.
  data[3 * width + 4] = Number.NaN
  // From NumPy, on the same samples: count, mean, sample standard deviation, least and greatest.
  const cases: [RegionKind, [number, number], [number, number], number[]][] = [
    ['retangulo', [2.2, 1.1], [7.6, 5], [34, 1000054.5588235294, 31.666052156529325, 1000001, 1000100]],
    ['retangulo', [11.9, 9.9], [9.5, 0], [30, 1000049.4333333333, 29.493053926052784, 1000000, 1000097]],
    ['retangulo', [3, 2], [3, 6], [5, 1000034.2, 33.90722636843067, 1000001, 1000089]],
    ['elipse', [9.4, 8.2], [1, 1.5], [41, 1000048.756097561, 31.661317477171476, 1000001, 1000100]],
    ['elipse', [5.2, 5.2], [5.9, 5.9], [1, 1000038, 0, 1000038, 1000038]],
    ['elipse', [3, 2], [3, 6], [0, 0, 0, 0, 0]],
  ]
  for (const [tipo, a, b, expected] of cases) {
    const { n, media, desvio, minimo, maximo } = estatisticasRegiao(
      { data, width, height },
      tipo,
      at(...a),
      at(...b),
    )
    expect([n, media, desvio, minimo, maximo]).toEqual(expected.map((value) => expect.closeTo(value, 8)))
  }
})

test('the size of a pixel comes from the image, and from the text of its series only without it', () => {
  const said = (value: string) => ({ tags: [{ tag: 'x00280030', name: '', value }] }) as DicomSeries
  const unknown = { x: 1, y: 1, conhecido: false }
  const texts: [string, ReturnType<typeof lerEspacamento>][] = [
    ['0,488 × 0,488 mm', mm(0.488)],
    ['0,3 × 0,6 mm', mm(0.6, 0.3)],
    ['2 mm', mm(2)],
    ['0.5x-1', mm(0.5)],
    ['0 × -1 mm', unknown],
    ['?', unknown],
  ]
  // Rows come first in the text, so "0,3 × 0,6" gives y 0.3 and x 0.6. Parts that are not positive
  // are dropped: "0.5x-1" leaves 0.5 for both directions, and "0 × -1" leaves nothing, so pixels
  // are the unit.
  for (const [text, expected] of texts) expect(lerEspacamento(said(text)), text).toEqual(expected)
  const instance = { pixelSpacingMm: [0.0125, 0.00025] } as DicomInstance
  expect(spacingOf(said('0,013 × 0 mm'), instance)).toEqual(mm(0.00025, 0.0125))
  expect(spacingOf(undefined, undefined)).toEqual(unknown)

  // Beside an image that has a size, one without it still has none, but proportions: a right angle stays one.
  const oblong = { pixelAspectRatio: [2, 1] } as DicomInstance
  // One instance has a size of its own, which rules out the series' text for the others.
  const mixed = { ...said('0,5 × 0,5 mm'), instances: [instance, oblong] }
  expect(spacingOf(mixed, {} as DicomInstance)).toEqual(unknown)
  // Pixels twice as high as wide turn the arms into (-4, 4) and (4, 4), a right angle; counted in
  // square pixels it would be about 127 degrees.
  expect(anguloGraus(at(-4, 2), at(0, 0), at(4, 2), spacingOf(mixed, oblong))).toBeCloseTo(90, 9)
})

test('every measurement says its size with its unit, and keeps to its columns when it is copied', () => {
  const stats = { n: 1814, media: 68.034, desvio: 3.878, minimo: 56, maximo: 81 }
  const drawn: [Omit<Measured, 'espacamento' | 'unidade'>, Measured['espacamento'], string][] = [
    [{ tipo: 'regua', a: at(0, 0), b: at(10, 0) } as Measured, mm(1.23456), '12,35 mm'],
    [{ tipo: 'regua', a: at(0, 0), b: at(10, 0) } as Measured, mm(0.00025), '0,0025 mm'],
    [{ tipo: 'angulo', a: at(9, 9), v: at(0, 0), b: at(9, 0) } as Measured, mm(1), '45,0°'],
    [
      { tipo: 'elipse', a: at(0, 0), b: at(10, 10), stats } as Measured,
      { x: 1, y: 1, conhecido: false },
      '78,54 px²',
    ],
    [{ tipo: 'texto', a: at(0, 0), texto: '"lesão" 1' } as Measured, mm(1), '"lesão" 1'],
  ]
  // The tab and the line break in the series' name would split a row of the table; they must come
  // out as spaces. Index 13 counts from 0 and is shown as 14.
  const medidas = drawn.map(([sketch, espacamento]) => ({
    id: '',
    pane: 'b',
    serieUid: '',
    serieRotulo: 'Crânio\t5,0\r\nH31s',
    instanciaIndice: 13,
    instanciaTotal: 32,
    unidade: 'HU',
    espacamento,
    ...sketch,
  })) as MedidaDicom[]
  expect(medidas.map(rotuloMedida)).toEqual(drawn.map(([, , label]) => label))
  // The ellipse alone carries `stats`, so the other kinds have no detail.
  expect(medidas.map((medida) => detalheMedida(medida, t))).toEqual([
    ...[null, null, null],
    '68,03 ± 3,878 HU · 56 a 81 · n 1.814',
    null,
  ])

  // The table has its own number format: 12,346 mm where the label says 12,35, and 1814 without
  // the separator of thousands. Quotes in an annotation are doubled and the whole is quoted. The
  // header row is cut off before comparing.
  const text = tableText([CHAVES_COLUNAS_TABELA.map((chave) => t(chave)), ...linhasTabela(medidas, true, t)])
  const where = ['B', 'Crânio 5,0 H31s', '14/32']
  expect(
    text
      .split('\n')
      .map((line) => line.split('\t'))
      .slice(1),
  ).toEqual([
    ['Régua', ...where, '12,346 mm', '', '', '', '', '', '', '', '', ''],
    ['Régua', ...where, '0,00250 mm', '', '', '', '', '', '', '', '', ''],
    ['Ângulo', ...where, '', '45,00 °', '', '', '', '', '', '', '', ''],
    ['Elipse', ...where, '', '', '78,540 px²', '1814', '68,03', '3,878', '56', '81', 'HU', ''],
    ['Texto', ...where, '', '', '', '', '', '', '', '', '', '"""lesão"" 1"'],
  ])
})
