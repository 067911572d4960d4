import { type RefCallback, useCallback, useState } from 'react'

export interface Size {
  width: number
  height: number
}

/** The inner size of an element, in layout pixels, for as long as it is there. */
export function useMedida(): [measure: RefCallback<HTMLElement>, size: Size] {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 })
  const measure = useCallback((element: HTMLElement | null) => {
    if (!element) return
    const update = () =>
      setSize((last) => {
        const { clientWidth: width, clientHeight: height } = element
        return last.width === width && last.height === height ? last : { width, height }
      })
    update()
    const observer = new ResizeObserver(update)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return [measure, size]
}
