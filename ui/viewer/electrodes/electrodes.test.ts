/*
 * Checks how a sheet is read, how positions are projected and picked, and how distances are
 * coloured. One small sheet feeds the first two tests, and its coordinates are simple enough to
 * work out the expected pixels by hand.
 */
import { expect, test } from 'vitest'
import { VISTAS } from '../gpu'
import {
  ANGLES,
  anglesTowards,
  corDaDistancia,
  eletrodoNoPonto,
  matrizDaCamera,
  projetarEletrodos,
} from './camera'
import { lerFichaDeEletrodos } from './sheet'

/**
 * The second entry has a string for x and is dropped; the third has no name and is given one.
 */
const SHEET = {
  eletrodos: [
    { nome: 'C3', x: -50, y: 0, z: 60 },
    { x: '1', y: 0, z: 0 },
    { x: 1, y: 90, z: 0, papel: 'nasio' },
  ],
  centro_cabeca: [0, 0, 10],
}

test('positions without three numbers are passed over', () => {
  const sheet = lerFichaDeEletrodos(SHEET)!
  expect(sheet.posicoes.map(({ nome, papel }) => [nome, papel])).toEqual([
    ['C3', 'eletrodo'],
    ['#2', 'nasio'],
  ])
  expect(sheet).toMatchObject({ centro: [0, 0, 10], correregistrado: false, escala: null })
  // A sheet with no usable position at all counts as no sheet.
  expect(lerFichaDeEletrodos({ eletrodos: [{ nome: 'C3' }] })).toBeNull()
})

test('each view shows the side that it is named after', () => {
  const { posicoes } = lerFichaDeEletrodos(SHEET)!
  // One pixel per unit, with the mesh centre at 200, 200. From the left, C3 at height 60 lands at
  // 200 − 60 = 140, and the nasion, 90 to the front, at 200 − 90 = 110.
  const size = { width: 400, height: 400, scale: 1 }
  const seen = Object.fromEntries(
    VISTAS.map((vista) => {
      const camera = matrizDaCamera(ANGLES[vista])
      // The two centres differ on purpose of the call: the first places the marks, the second
      // decides which half of the head they are on.
      const marks = projetarEletrodos(posicoes, [0, 0, 0], [0, 0, 10], camera, size)
      return [vista, marks.map(({ px, py, frente }) => [Math.round(px), Math.round(py), frente])]
    }),
  )
  // C3 lies on the left, half way between front and back: it is seen from both. The nasion lies in front.
  expect(seen).toMatchObject({
    esquerda: [
      [200, 140, true],
      [110, 200, false],
    ],
    direita: [
      [200, 140, false],
      [290, 200, true],
    ],
    anterior: [
      [250, 140, true],
      [199, 200, true],
    ],
    posterior: [
      [150, 140, true],
      [201, 200, false],
    ],
    superior: [
      [150, 200, true],
      [201, 110, false],
    ],
  })
  const [c3, nasion] = posicoes
  // Seen straight on from the same centre, C3 has to land in the middle of the picture.
  const towards = matrizDaCamera(anglesTowards(c3!, [0, 0, 10])!)
  const [mark] = projetarEletrodos([c3!], [0, 0, 10], [0, 0, 10], towards, size)
  expect([mark!.px, mark!.py].map(Math.round)).toEqual([200, 200])
  // Both marks are 5 px from the click. The nasion has the greater z but lies behind, so C3 wins.
  const both = [
    { position: nasion!, px: 5, py: 0, z: 90, frente: false },
    { position: c3!, px: 0, py: 5, z: 10, frente: true },
  ]
  expect(eletrodoNoPonto(both, 0, 0, 9)).toBe(c3)
  expect(eletrodoNoPonto(both, 40, 0, 9)).toBeNull()
})

test('distances go from green over yellow to red', () => {
  // 2.5 of 10 is half way from green to yellow: red is 52 + 0.5 × 198 = 151, and green 207.5 is
  // cut to 207. Beyond the limit, 30 stays at the same red as 10.
  const colours = [2.5, 7.5, 10, 30].map((distance) => corDaDistancia(distance, 10))
  expect(colours).toEqual(['rgb(151 207 87)', 'rgb(247 133 57)', 'rgb(244 63 94)', 'rgb(244 63 94)'])
})
