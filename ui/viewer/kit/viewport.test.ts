/*
 * Checks the geometry of a view as plain functions, then the drags of `createViewport` without
 * React or a real DOM. Points go from the image to the view and back, so the two mappings must
 * stay inverses. The drag test hands presses to one store and sends moves and releases through a
 * stubbed `window`; its later expectations build on the earlier drags.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createViewport, type ViewportOptions } from './useViewport'
import {
  ajustarAJanela,
  imagemParaTela,
  rotacionar,
  telaParaImagem,
  VIEWPORT_INICIAL,
  type ViewportState,
  zoomEmTorno,
} from './viewport'

// A drag listens on `window`, for which a bare EventTarget is enough; a new one for each test
// carries no listeners over.
beforeEach(() => vi.stubGlobal('window', new EventTarget()))
afterEach(() => vi.unstubAllGlobals())

test('a point of the image is found again where it is drawn, however the image lies', () => {
  // Of a 400 × 300 view: what a person sees of an image's right upper corner after each change.
  const seen: [Partial<ViewportState>, x: number, y: number][] = [
    [{}, 249, 141],
    [{ zoom: 2, panX: 10, panY: -20 }, 308, 112],
    [{ flipH: true }, 151, 141],
    [{ flipV: true }, 249, 159],
    [{ rotation: 90 }, 209, 199],
    [{ rotation: 180 }, 151, 159],
    [{ rotation: 270, flipH: true }, 191, 199],
  ]
  for (const [change, x, y] of seen) {
    const state = { ...VIEWPORT_INICIAL, ...change }
    // The image's centre (50, 10) is drawn at (200, 150), so this point lies 49 right of it and 9
    // above. Turned by 90, that becomes 9 right and 49 below: (209, 199).
    expect(imagemParaTela(state, 99, 1, 400, 300, 100, 20)).toEqual({ x, y })
    expect(telaParaImagem(state, x, y, 400, 300, 100, 20)).toEqual({ x: 99, y: 1 })
  }
  // The left edge belongs to the image, the right one no longer.
  expect(telaParaImagem(VIEWPORT_INICIAL, 150, 150, 400, 300, 100, 20)).toEqual({ x: 0, y: 10 })
  expect(telaParaImagem(VIEWPORT_INICIAL, 250, 150, 400, 300, 100, 20)).toBeNull()
})

test('an image is fitted as it stands on the screen, within the limits of the zoom', () => {
  const turned = rotacionar({ ...VIEWPORT_INICIAL, panX: 5, flipH: true }, -90)
  expect(turned.rotation).toBe(270)
  // Turned, 512 × 256 stands as 256 × 512: the smaller of 1000 / 256 and 400 / 512, times the
  // margin 0.96, is 0.75. A fit may fall below ZOOM_MIN, as 0.048 does.
  const cases = [
    [VIEWPORT_INICIAL, 512, 256, 1000, 400, 1.5],
    [turned, 512, 256, 1000, 400, 0.75],
    [turned, 10, 10, 1000, 1000, 32],
    [VIEWPORT_INICIAL, 20_000, 15_000, 1000, 1000, 0.048],
    [turned, 512, 256, 0, 400, 1],
  ] as const
  for (const [state, width, height, areaWidth, areaHeight, zoom] of cases) {
    const fitted = ajustarAJanela(state, width, height, areaWidth, areaHeight)
    expect(fitted).toEqual({ ...state, panX: 0, panY: 0, zoom })
  }
})

test('zooming keeps the point under the pointer, and stops at the limits', () => {
  expect(zoomEmTorno(VIEWPORT_INICIAL, 1.12, 100, 0)).toMatchObject({ zoom: 1.12, panX: expect.closeTo(-12) })
  const largest = { ...VIEWPORT_INICIAL, zoom: 32, panX: 0.1 }
  // `toBe` wants the same object back, by which the store knows that there is nothing to tell its
  // subscribers.
  expect(zoomEmTorno(largest, 1.12, 0.3, 7)).toBe(largest)
  const fitted = { ...VIEWPORT_INICIAL, zoom: 0.05 }
  expect(zoomEmTorno(fitted, 0.5, 0, 0)).toBe(fitted)
  expect(zoomEmTorno(fitted, 1.2, 0, 0).zoom).toBeCloseTo(0.06)
})

test('each button drags what it should, until one is released anywhere', () => {
  const drags: string[] = []
  const options: ViewportOptions = {
    onPrimaryDrag: (dx, dy) => drags.push(`primary ${dx} ${dy}`),
    onSecondaryDrag: (dx, dy) => drags.push(`secondary ${dx} ${dy}`),
  }
  const store = createViewport(() => options)
  const element = {
    focus: vi.fn(),
    getBoundingClientRect: () => ({ left: 0, top: 0, width: 100, height: 100 }),
  }
  const press = (change: Partial<MouseEvent>) =>
    store.getState().onMouseDown({
      button: 0,
      shiftKey: false,
      altKey: false,
      clientX: 10,
      clientY: 10,
      preventDefault: vi.fn(),
      currentTarget: element as unknown as HTMLElement,
      ...change,
    })
  // `buttons` defaults to 1 because a move with 0 ends the drag.
  const send = (type: string, clientX = 0, clientY = 0, buttons = 1) =>
    window.dispatchEvent(Object.assign(new Event(type), { clientX, clientY, buttons }))

  press({})
  const { arrastando, onMouseDown } = store.getState()
  expect(arrastando).toBe(true)
  send('mousemove', 13, 10)
  // Options are read at each move, so this takes over mid-drag; the 890 below counts from the last
  // move, not the press.
  options.onPrimaryDrag = (dx, dy) => drags.push(`changed ${dx} ${dy}`)
  send('mousemove', 13, 900)
  send('mouseup')
  send('mousemove', 99, 99)
  press({ button: 2 })
  send('mousemove', 8, 10)
  // The release was lost outside the window.
  send('mousemove', 99, 99, 0)
  send('mousemove', 98, 99)
  expect(drags).toEqual(['primary 3 0', 'changed 0 890', 'secondary -2 0'])
  expect(store.getState().viewport).toBe(VIEWPORT_INICIAL)

  // Each press starts at (10, 10), so three pans of (1, 2) add up to (3, 6).
  for (const change of [{ altKey: true }, { shiftKey: true }, { button: 1 }]) {
    press(change)
    send('mousemove', 11, 12)
    send('mouseup')
  }
  expect(drags).toHaveLength(3)
  expect(store.getState()).toMatchObject({ arrastando: false, viewport: { panX: 3, panY: 6 } })
  expect(store.getState().onMouseDown).toBe(onMouseDown)
  expect(element.focus).toHaveBeenCalledTimes(5)
})
