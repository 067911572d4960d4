/*
 * Checks the solid's store and curve functions without drawing anything: how curves follow the
 * window, how points are edited by hand, what clip planes leave, how the window is normalised and
 * how hidden segments carry over. Most tests build a sample view, act through the exported
 * functions or a store, and compare the resulting state.
 */
import { expect, test } from 'vitest'
import { sampleView } from '../planes/dev/sampleView'
import { editorOf } from '../segmentation/state'
import { withChange, withoutPoint, withPoint } from './curve'
import {
  caixaRecorte,
  choosePreset,
  editarPontos,
  NO_CLIPS,
  normalisedWindow,
  setClip,
  setWindow,
  solidOf,
} from './state'
import { novoPonto } from './transfer'

// This range has no negative values, so the store starts with the `cerebro_mri` curve.
test('a preset keeps to its values as the window moves; a curve made by hand moves along', () => {
  const view = sampleView({ stats: { min: 0, max: 1000 } })
  const places = () =>
    solidOf(view)
      .getState()
      .pontos.map(({ posicao }) => Number(posicao.toFixed(3)))
  setWindow(view, { low: 0, high: 1000 })
  expect(places()).toEqual([0, 0.12, 0.22, 0.36, 0.55, 0.78, 1])
  // Set on the planes, the window reaches the solid by subscription. Intensity 120 moves to 0.04,
  // while 780 and 1000 both lie beyond the end and leave one point at 1, so seven points become
  // six.
  view.setState({ window: { low: 100, high: 600 } })
  expect(places()).toEqual([0, 0.04, 0.24, 0.52, 0.9, 1])

  editarPontos(view, [novoPonto(0.25, 0, '#000000'), novoPonto(0.5, 1, '#ffffff')])
  setWindow(view, { low: 0, high: 10 })
  expect(places()).toEqual([0.25, 0.5])
  // In the window from 0 to 10, all points of this preset but the first lie at 1, and one of those
  // is kept.
  choosePreset(view, 'cinza')
  expect(solidOf(view).getState()).toMatchObject({ curvaPropria: false, pontoSel: null })
  expect(places()).toEqual([0, 1])
})

test('points added, moved and removed by hand', () => {
  // Out of order on purpose: the darker colour at 0.2 stands second.
  const [dark, light] = [novoPonto(0.8, 1, '#eeeeee'), novoPonto(0.2, 0, '#111111')]
  const colourAt = (place: number) => withPoint([dark, light], place, 0.5).at(-1)!.cor
  // A new point takes the colour of the one to its left, not the nearest: 0.7 is closer to 0.8 but
  // gets the colour from 0.2. Left of all points, the first one gives it.
  expect([0, 0.2, 0.7, 0.8, 1].map(colourAt)).toEqual(['#111111', '#111111', '#111111', '#eeeeee', '#eeeeee'])
  expect(withPoint([], 0.5, 0.5)[0]!.cor).toBe('#ffffff')
  expect(withChange([dark, light], dark.id, { posicao: 0.1 })).toEqual([{ ...dark, posicao: 0.1 }, light])

  const three = withPoint([dark, light], 0.5, 0.5)
  expect(withoutPoint(three, dark.id)).toEqual(three.slice(1))
  // Two points are the least a curve keeps, so this removal changes nothing.
  expect(withoutPoint([dark, light], dark.id)).toEqual([dark, light])
})

test('clip planes leave a slab at least, and nothing is lost by switching them off', () => {
  const view = sampleView()
  const box = () => caixaRecorte(solidOf(view).getState())
  const whole = { min: [0, 0, 0], max: [1, 1, 1] }
  expect(solidOf(view).getState().clips).toEqual(NO_CLIPS)
  setClip(view, 0, { isOn: true, pos: 1 })
  setClip(view, 1, { isOn: true, pos: 0, isInverted: true })
  // Moved but not switched on, this plane leaves its axis whole in both results.
  setClip(view, 2, { pos: 0.3 })
  expect(box()).toEqual(whole)
  solidOf(view).setState({ cortesAtivos: true })
  expect(box()).toEqual({ min: [0.999, 0, 0], max: [1, 0.001, 1] })
})

test('the window reaches the texture in order, whatever the range', () => {
  const range = { min: 100, max: 300 }
  expect(normalisedWindow({ low: 250, high: 150 }, range)).toEqual({ baixo: 0.25, alto: 0.75 })
  // A range without width puts both ends at 0, and the upper one is raised so that the window is
  // never empty.
  expect(normalisedWindow({ low: 5, high: 5 }, { min: 5, max: 5 })).toEqual({ baixo: 0, alto: 0.0001 })
  expect(normalisedWindow({ low: 0, high: 1e-9 }, { min: 0, max: 4e-9 }).alto).toBeCloseTo(0.25)
})

test('segments hidden in the planes are hidden in the solid', () => {
  const view = sampleView()
  // Creates the store before the editor changes, so that its subscription is what gets tested.
  solidOf(view)
  const segmentos = [
    { id: 1, visivel: true },
    { id: 4, visivel: false },
  ]
  editorOf(view).setState({ estado: { segmentos } as never })
  expect(solidOf(view).getState().ocultos).toEqual(new Set([4]))
})
