import { type DependencyList, type RefCallback, useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { createPainter, type Paint, type Painter } from './painter'

/**
 * The `ref` of a canvas that `paint` draws, again whenever something of `shown` is another: keys, numbers and values,
 * never arrays that are filled anew.
 */
export function useCanvas(paint: Paint, shown: DependencyList): RefCallback<HTMLCanvasElement> {
  const latest = useRef(paint)
  const painter = useRef<Painter>(null)
  useLayoutEffect(() => {
    latest.current = paint
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller lists them
  useEffect(() => painter.current?.request(), shown)
  return useCallback((canvas) => {
    if (!canvas) return
    const made = createPainter(canvas, (...surface) => latest.current(...surface))
    painter.current = made
    return () => {
      made.stop()
      painter.current = null
    }
  }, [])
}
