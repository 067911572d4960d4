import { type RefCallback, useCallback, useRef, useState } from 'react'

/** Rows drawn beyond those in view, so that most steps of scrolling draw nothing. */
const MARGIN = 16
/** With fewer to spare, the next ones are drawn. */
const LEAST_MARGIN = 4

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
  const [range, setRange] = useState([0, MARGIN])
  // Asking the area where it stands would lay out the page, so its last word is kept.
  const scrolled = useRef<HTMLElement>(null)
  const toTop = useCallback(() => scrolled.current?.scrollTo({ top: 0 }), [])
  const ref = useCallback(
    (area: HTMLElement | null) => {
      if (!area) return
      const update = () => {
        scrolled.current = area.scrollTop > 0 ? area : null
        const first = Math.floor(area.scrollTop / rowPx)
        const last = Math.ceil((area.scrollTop + area.clientHeight) / rowPx)
        setRange((before) => {
          // Where a filter shows other rows with every key, only what is seen is drawn.
          if (first === 0) return before[1] === last + LEAST_MARGIN ? before : [0, last + LEAST_MARGIN]
          const enough = before[0]! <= Math.max(0, first - LEAST_MARGIN) && last + LEAST_MARGIN <= before[1]!
          return enough ? before : [first - MARGIN, last + MARGIN]
        })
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
