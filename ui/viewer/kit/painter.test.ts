import { afterEach, expect, test, vi } from 'vitest'
import { createLayer, createPainter } from './painter'

afterEach(() => vi.unstubAllGlobals())

const fakeCanvas = () => {
  const context = { setTransform: vi.fn(), clearRect: vi.fn(), putImageData: vi.fn() }
  return {
    canvas: { width: 0, height: 0, getContext: () => context } as unknown as HTMLCanvasElement,
    context,
  }
}

test('a canvas is painted once a frame however often it is asked, and never while it is hidden', () => {
  const frames = new Map<number, () => void>()
  let asked = 0
  let resize = (_width: number, _height: number) => {}
  vi.stubGlobal('window', { devicePixelRatio: 3 })
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => frames.set(++asked, action) && asked)
  vi.stubGlobal('cancelAnimationFrame', (id: number) => frames.delete(id))
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(tell: (entries: unknown[]) => void) {
        resize = (width, height) => tell([{ contentRect: { width, height } }])
      }
      observe() {}
      disconnect() {}
    },
  )
  const nextFrame = () => {
    const due = [...frames.values()]
    frames.clear()
    for (const action of due) action()
  }

  const { canvas } = fakeCanvas()
  const painted: string[] = []
  const painter = createPainter(canvas, (_, width, height) => painted.push(`${width} × ${height}`))
  resize(100, 50)
  expect(painted).toEqual(['100 × 50'])
  expect([canvas.width, canvas.height]).toEqual([200, 100])
  painter.request()
  painter.request()
  expect(painted).toHaveLength(1)
  nextFrame()
  nextFrame()
  expect(painted).toHaveLength(2)
  resize(0, 0)
  painter.request()
  nextFrame()
  resize(80, 50)
  painter.request()
  painter.stop()
  nextFrame()
  expect(painted).toEqual(['100 × 50', '100 × 50', '80 × 50'])
})

test('a layer is coloured only for a new key, and hands its last image back', () => {
  const { canvas, context } = fakeCanvas()
  vi.stubGlobal('document', { createElement: () => canvas })
  const layer = createLayer()
  const image = { width: 3, height: 2 } as ImageData
  const colour = vi.fn(() => image)
  for (const key of ['a', 'a', 'b']) layer.show(key, colour)
  expect(colour.mock.calls).toEqual([[undefined], [image]])
  expect(context.putImageData).toHaveBeenCalledTimes(2)
  expect([canvas.width, canvas.height]).toEqual([3, 2])
})
