import { type RefCallback, useCallback, useRef, useState } from 'react'

/** Rows come and go in blocks, so that most steps of scrolling draw nothing. */
const BLOCK = 4

export interface RowsInView {
  /** Of the area that scrolls. */
  ref: RefCallback<HTMLElement>
  /** The rows to draw: those in view and some on both sides. `end` is not one of them. */
  start: number
  end: number
  /** Scrolls back to the first row. */
  toTop(): void
}

/** Which of many rows of one height are to be drawn. The others only take their place. */
export function useRowsInView(count: number, rowPx: number): RowsInView {
  const [range, setRange] = useState([0, BLOCK])
  // Asking the area where it stands would lay out the page, so its last word is kept.
  const scrolled = useRef<HTMLElement>(null)
  const toTop = useCallback(() => scrolled.current?.scrollTo({ top: 0 }), [])
  const ref = useCallback(
    (area: HTMLElement | null) => {
      if (!area) return
      const update = () => {
        scrolled.current = area.scrollTop > 0 ? area : null
        const first = Math.floor(area.scrollTop / rowPx / BLOCK) - 2
        const last = Math.ceil((area.scrollTop + area.clientHeight) / rowPx / BLOCK) + 2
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
  return { ref, start: Math.max(0, Math.min(range[0]!, end)), end, toTop }
}
