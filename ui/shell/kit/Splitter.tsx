import { type PointerEvent, useRef, useState } from 'react'
import { classes } from './Button'

export interface SplitterProps {
  /** "col" stands between two columns and is dragged sideways. */
  direction: 'col' | 'row'
  /** Pixels since the last report, positive to the right or downwards; the caller adds up and limits. */
  onResize: (pixels: number) => void
}

export function Splitter({ direction, onResize }: SplitterProps) {
  const [dragging, setDragging] = useState(false)
  const position = useRef(0)
  const along = (event: PointerEvent) => (direction === 'col' ? event.clientX : event.clientY)

  return (
    <div
      className={classes('splitter', direction === 'row' && 'row', dragging && 'dragging')}
      aria-hidden="true"
      onPointerDown={(event) => {
        if (event.button !== 0) return
        event.preventDefault() // or the drag selects text
        // From here on every movement in the window comes to this element, with its cursor.
        event.currentTarget.setPointerCapture(event.pointerId)
        position.current = along(event)
        setDragging(true)
      }}
      onPointerMove={(event) => {
        if (!dragging) return
        const moved = along(event) - position.current
        position.current = along(event)
        if (moved !== 0) onResize(moved)
      }}
      onLostPointerCapture={() => setDragging(false)}
    />
  )
}
