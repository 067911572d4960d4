import { type RefCallback, useCallback, useMemo, useState } from 'react'

/** Up to so many columns are all drawn, so that scrolling sideways draws nothing. */
const FEW = 60
/** How far beyond the pane columns are drawn, and how near the last of them may come. */
const MARGIN_PX = 1000
const LEAST_MARGIN_PX = 200

/** A column's width: so many digits wide, and some pixels. */
export interface Width {
  digits: number
  pixels: number
}

export interface ColumnsInView {
  /** Of the area that scrolls. Its first heading cell tells how wide a digit is. */
  ref: RefCallback<HTMLElement>
  /** The columns to draw: those in view and some on both sides. `end` is not one of them. */
  start: number
  end: number
  /** The room that the others take, as lengths for a style; null where there are none. */
  before: string | null
  after: string | null
}

/**
 * Which of many columns are to be drawn.
 * @param first The width of the first heading cell, which is always drawn.
 */
export function useColumnsInView(widths: Width[], first: Width): ColumnsInView {
  const places = useMemo(() => placesOf(widths), [widths])
  const isWide = widths.length > FEW
  const [range, setRange] = useState([0, FEW])
  const ref = useCallback(
    (area: HTMLElement | null) => {
      const head = area?.querySelector('th')
      if (!area || !head || !isWide) return
      const update = () => {
        const digitPx = (head.getBoundingClientRect().width - first.pixels) / first.digits
        const columnAt = (px: number) => {
          const column = places.findIndex(({ digits, pixels }) => digits * digitPx + pixels > px)
          return column < 0 ? widths.length : Math.max(1, column)
        }
        const [left, right] = [area.scrollLeft, area.scrollLeft + area.clientWidth]
        setRange((before) => {
          const isEnough =
            before[0]! <= columnAt(left - LEAST_MARGIN_PX) - 1 &&
            columnAt(right + LEAST_MARGIN_PX) <= before[1]!
          return isEnough ? before : [columnAt(left - MARGIN_PX) - 1, columnAt(right + MARGIN_PX)]
        })
      }
      const observer = new ResizeObserver(update)
      observer.observe(area)
      observer.observe(head)
      area.addEventListener('scroll', update, { passive: true })
      return () => {
        observer.disconnect()
        area.removeEventListener('scroll', update)
      }
    },
    [isWide, places, widths, first],
  )
  if (!isWide) return { ref, start: 0, end: widths.length, before: null, after: null }
  const end = Math.min(widths.length, range[1]!)
  const start = Math.min(range[0]!, end)
  const room = (from: number, to: number) => {
    const [a, b] = [places[from]!, places[to]!]
    return from === to ? null : lengthOf({ digits: b.digits - a.digits, pixels: b.pixels - a.pixels })
  }
  return { ref, start, end, before: room(0, start), after: room(end, widths.length) }
}

export function lengthOf({ digits, pixels }: Width): string {
  return `calc(${digits}ch + ${pixels}px)`
}

/** Where each column begins, and the last one ends. */
function placesOf(widths: Width[]): Width[] {
  const places = [{ digits: 0, pixels: 0 }]
  for (const { digits, pixels } of widths) {
    const last = places.at(-1)!
    places.push({ digits: last.digits + digits, pixels: last.pixels + pixels })
  }
  return places
}
