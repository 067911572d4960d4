import { type RefCallback, useCallback, useState } from 'react'

/** Rows come and go in blocks, so that most steps of scrolling draw nothing. */
const BLOCK = 16

export interface RowsInView {
  /** Of the area that scrolls. */
  ref: RefCallback<HTMLElement>
  /** The rows to draw: those in view and some on both sides. `end` is not one of them. */
  start: number
  end: number
}

/** Which of many rows of one height are to be drawn. The others only take their place. */
export function useRowsInView(count: number, rowPx: number): RowsInView {
  const [range, setRange] = useState([0, BLOCK])
  const ref = useCallback(
    (area: HTMLElement | null) => {
      if (!area) return
      const update = () => {
        const first = Math.floor(area.scrollTop / rowPx / BLOCK) - 1
        const last = Math.ceil((area.scrollTop + area.clientHeight) / rowPx / BLOCK) + 1
        setRange((before) =>
          before[0] === first * BLOCK && before[1] === last * BLOCK ? before : [first * BLOCK, last * BLOCK],
        )
      }
      const observer = new ResizeObserver(update)
      observer.observe(area)
      area.addEventListener('scroll', update, { passive: true })
      return () => {
        observer.disconnect()
        area.removeEventListener('scroll', update)
      }
    },
    [rowPx],
  )
  const end = Math.min(count, range[1]!)
  return { ref, start: Math.max(0, Math.min(range[0]!, end)), end }
}
