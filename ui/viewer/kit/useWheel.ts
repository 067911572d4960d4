import { type RefCallback, useCallback, useLayoutEffect, useRef } from 'react'

/** The `ref` of an element whose wheel events go to `handler`. It may keep the page from scrolling; React's can't. */
export function useWheel(handler: (event: WheelEvent) => void): RefCallback<HTMLElement> {
  const latest = useRef(handler)
  useLayoutEffect(() => {
    latest.current = handler
  })
  return useCallback((element) => {
    if (!element) return
    const onWheel = (event: WheelEvent) => latest.current(event)
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => element.removeEventListener('wheel', onWheel)
  }, [])
}
