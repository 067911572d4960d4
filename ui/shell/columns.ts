import { type RefObject, useLayoutEffect, useState } from 'react'

/** In pixels. */
export interface ColumnLimits {
  left: { first: number; min: number; max: number }
  /** `share`: how much of the window it takes at first. */
  right: { share: number; min: number; max: number }
  /** What the column between them keeps while it can. */
  centreMin: number
}

interface Widths {
  left: number
  right: number
}

const LARGURA_SPLITTERS = 10
/** A narrow window may squeeze a column below its least chosen width, but only so far. */
const SQUEEZE = 0.7

/** The widths of the outer columns: as the user chose them, squeezed while the window is narrow. */
export function useColumns(box: RefObject<HTMLElement | null>, limits: ColumnLimits) {
  const [chosen, setChosen] = useState<Widths>(() => ({
    left: limits.left.first,
    right: within(Math.round(window.innerWidth * limits.right.share), limits.right),
  }))
  const [measured, setMeasured] = useState(0)

  useLayoutEffect(() => {
    const element = box.current!
    setMeasured(element.clientWidth)
    const observer = new ResizeObserver(() => setMeasured(element.clientWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [box])

  return {
    ...drawnWidths(chosen, measured, limits),
    dragLeft: (pixels: number) =>
      setChosen(({ left, right }) => ({ left: within(left + pixels, limits.left), right })),
    dragRight: (pixels: number) =>
      setChosen(({ left, right }) => ({ left, right: within(right - pixels, limits.right) })),
  }
}

function drawnWidths(chosen: Widths, measured: number, limits: ColumnLimits): Widths {
  if (measured <= 0) return chosen
  const usable = Math.max(0, measured - LARGURA_SPLITTERS)
  const left = Math.min(chosen.left, Math.max(limits.left.min * SQUEEZE, usable * 0.3))
  const rest = usable - left - limits.centreMin
  const right = Math.min(chosen.right, Math.max(limits.right.min * SQUEEZE, rest))
  return { left: Math.round(left), right: Math.round(right) }
}

function within(value: number, { min, max }: { min: number; max: number }): number {
  return Math.min(max, Math.max(min, value))
}
