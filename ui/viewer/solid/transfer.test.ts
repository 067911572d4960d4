/*
 * Follows a transfer function from preset to table: a preset's points are fitted to a window,
 * points in any order become 256 entries of red, green, blue and opacity, and a histogram is
 * counted over a window of its own. Label colours are checked in a table laid out the same way,
 * four bytes for each label. The tests share nothing but constants, so their order doesn't matter.
 */
import { expect, test } from 'vitest'
import { construirCoresRotulo, corDaTabela, corParaRgb } from './colours'
import { PREDEFINICOES, pareceTC, pontosDaPredefinicao } from './presets'
import { calcularHistograma, construirTabela, novoPonto } from './transfer'

const CT = { min: -1024, max: 3071 }
const MR = { min: 0, max: 1000 }
const bone = PREDEFINICOES.find(({ id }) => id === 'osso_tc')!

test('Hounsfield units are known by their range', () => {
  expect([CT, { min: -500, max: 800 }, { min: -499, max: 3071 }].map(pareceTC)).toEqual([true, true, false])
})

/**
 * Points outside the window move to its edge and keep their opacity: from 0 to 400, the point for
 * 700 lands at 1 still with 0.62, not with a value mixed for 400.
 */
const windows = [
  { of: 'CT', range: CT, low: -1000, high: 2000, places: [0, 0.38, 0.4333, 0.5667, 0.8333] },
  { of: 'CT', range: CT, low: 0, high: 400, places: [0, 0.35, 0.75, 1], opacities: [0, 0, 0.18, 0.62] },
  { of: 'CT', range: CT, low: 200, high: 300, places: [0, 1], opacities: [0, 0.18] },
  { of: 'CT, nothing of it', range: CT, low: 2000, high: 3000, places: [0, 1], opacities: [0, 0.9] },
  { of: 'MR', range: MR, low: 100, high: 600, places: [0, 0.9, 1], opacities: [0, 0, 0.2] },
]
test.each(windows)('bone keeps to its values in a window of $of from $low to $high', (each) => {
  const { range, low, high, places, opacities = [0, 0, 0.18, 0.62, 0.95] } = each
  const points = pontosDaPredefinicao(bone, range, { low, high })
  expect(points.map(({ posicao }) => Number(posicao.toFixed(4)))).toEqual(places)
  expect(points.map(({ opacidade }) => opacidade)).toEqual(opacities)
})

test('a curve becomes a table, flat beyond its points, with steps where two share a place', () => {
  const entries = (table: Uint8Array, ...at: number[]) => at.map((i) => [...table.subarray(4 * i, 4 * i + 4)])
  const ramp = construirTabela([novoPonto(0.8, 1, '#ffffff'), novoPonto(0.2, 0, '#000')])
  const grey = [0, 2, 128, 253, 255].map((value) => Array(4).fill(value))
  // Entry 52 stands for 52 / 255 = 0.2039, which is 0.0039 / 0.6 of the way up the ramp; times 255
  // that rounds to 2.
  expect(entries(ramp, 51, 52, 128, 203, 204)).toEqual(grey)

  const red = [255, 0, 0, 255]
  const blue = [0, 0, 255, 0]
  // Points that share a place keep the order they are given in, so red holds up to the step and
  // blue follows it.
  const colours = [novoPonto(0, 1, '#f00'), novoPonto(0.5, 1, '#f00'), novoPonto(0.5, 0, '#00f')]
  expect(entries(construirTabela(colours), 0, 127, 128, 255)).toEqual([red, red, blue, blue])
  const atEnd = [novoPonto(0, 1, '#f00'), novoPonto(1, 1, '#f00'), novoPonto(1, 0, '#00f')]
  expect(entries(construirTabela(atEnd), 254, 255)).toEqual([red, blue])
  expect(construirTabela([])).toEqual(new Uint8Array(1024))
})

test('colours are read in both lengths', () => {
  const known = { '#abc': [170, 187, 204], '#ABCDEF': [171, 205, 239], red: [255, 255, 255] }
  expect(Object.keys(known).map(corParaRgb)).toEqual(Object.values(known))
})

test('hiding or naming a label leaves the colours of the others', () => {
  const colours = (...more: [declared?: Record<number, string>, hidden?: Set<number>]) => {
    const table = construirCoresRotulo([3, 7, 9], ...more)
    return [3, 7, 9].map((label) => `${corDaTabela(table, label)} ${table[4 * label + 3]}`)
  }
  expect(colours()).toEqual(['#d65151 255', '#51d678 255', '#9f51d6 255'])
  // A hidden label loses its colour along with its opacity.
  expect(colours({ 9: '#010203' }, new Set([3]))).toEqual(['#000000 0', '#51d678 255', '#010203 255'])
})

test('the histogram counts what lies beyond the window at its ends', () => {
  // Each bar is one unit wide: -9 and 0 share the first, the three 900s fill the last, and NaN and
  // Infinity count nowhere.
  const bars = calcularHistograma(Float32Array.of(-9, 0, NaN, 63.5, 900, 900, 900, Infinity), 0, 128)
  const tallest = Math.log(4)
  const expected = { 0: Math.log(3) / tallest, 63: Math.log(2) / tallest, 127: 1 }
  for (const [i, height] of bars.entries()) {
    expect(height).toBeCloseTo(expected[i as keyof typeof expected] ?? 0)
  }
  expect(calcularHistograma(Float32Array.of(1, 2), 5, 5)).toEqual(new Float32Array(128))
})
