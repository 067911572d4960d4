import { type RefObject, useLayoutEffect, useState } from 'react'

export interface Size {
  width: number
  height: number
}

/** The inner size of an element, in layout pixels, for as long as it is there. */
export function useMedida(element: RefObject<HTMLElement | null>): Size {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 })
  useLayoutEffect(() => {
    const measured = element.current
    if (!measured) return
    const update = () =>
      setSize((last) => {
        const { clientWidth: width, clientHeight: height } = measured
        return last.width === width && last.height === height ? last : { width, height }
      })
    update()
    const observer = new ResizeObserver(update)
    observer.observe(measured)
    return () => observer.disconnect()
  }, [element])
  return size
}
