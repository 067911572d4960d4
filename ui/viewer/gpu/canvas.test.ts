/*
 * Opens more views than may hold a context at once, in a faked browser, and checks by the order of
 * reported states who gives way.
 */
import { expect, test, vi } from 'vitest'
import { createGpuCanvas } from './canvas'

/** As much of the browser as a canvas touches. */
function fakeBrowser() {
  // Without extensions, giving a context back only drops the canvas.
  const gl = { isContextLost: () => false, getExtension: () => null, getParameter: () => 2048 }
  const canvas = () => ({
    getContext: () => gl,
    addEventListener() {},
    removeEventListener() {},
    remove() {},
  })
  vi.stubGlobal('document', { createElement: canvas })
  // The callback is never called, so nothing is drawn.
  vi.stubGlobal('requestAnimationFrame', () => 1)
  vi.stubGlobal('cancelAnimationFrame', () => {})
}

test('the view that was hidden first gives its context to a thirteenth, and takes one again when it is shown', () => {
  fakeBrowser()
  const states: string[] = []
  const open = (name: string) =>
    createGpuCanvas({ prepend() {} } as unknown as HTMLElement, {
      setUp: () => ({ draw() {}, end() {} }),
      onState: ({ state }) => states.push(`${name} ${state}`),
    })
  const views = Array.from({ length: 12 }, (_, i) => open(String(i)))
  // Only the clock is faked: each hiding lies 1 ms after the last, which makes 7 the longest
  // hidden, then 3, then 5.
  vi.useFakeTimers({ toFake: ['performance'] })
  for (const hidden of [7, 3, 5]) {
    views[hidden]!.show(false)
    vi.advanceTimersByTime(1)
  }
  states.length = 0
  open('new')
  expect(states).toEqual(['7 resting', 'new ready'])
  states.length = 0
  views[7]!.show(true)
  expect(states).toEqual(['3 resting', '7 ready'])
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
