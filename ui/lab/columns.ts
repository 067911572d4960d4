/*
 * Keeps the widths the user chose apart from the widths that are drawn. Dragging changes the
 * chosen pair within fixed limits; each render then squeezes a copy to fit the measured box, so
 * the choice returns when the window widens again.
 */
import { type RefObject, useLayoutEffect, useState } from 'react'

const LARGURA_ESQ_MIN = 220
const LARGURA_ESQ_MAX = 460
const LARGURA_DIR_MIN = 320
const LARGURA_DIR_MAX = 900
const LARGURA_CENTRO_MIN = 340
const LARGURA_SPLITTERS = 10
/** A narrow window may squeeze a column below its least chosen width, but only so far. */
const APERTO = 0.7

export interface Larguras {
  left: number
  right: number
}

/** The widths of the outer columns: as the user chose them, squeezed while the window is narrow. */
export function useColumns(box: RefObject<HTMLElement | null>) {
  const [chosen, setChosen] = useState<Larguras>(() => larguraInicial(window.innerWidth))
  const [measured, setMeasured] = useState(0)

  // Measured before the first paint, so the unsqueezed widths aren't seen; the observer then
  // follows later changes of size.
  useLayoutEffect(() => {
    const element = box.current!
    setMeasured(element.clientWidth)
    const observer = new ResizeObserver(() => setMeasured(element.clientWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [box])

  return {
    ...larguraDesenhada(chosen, measured),
    dragLeft: (pixels: number) =>
      setChosen(({ left, right }) => ({
        left: limitar(left + pixels, LARGURA_ESQ_MIN, LARGURA_ESQ_MAX),
        right,
      })),
    // Moving this splitter to the right narrows the column, hence the minus.
    dragRight: (pixels: number) =>
      setChosen(({ left, right }) => ({
        left,
        right: limitar(right - pixels, LARGURA_DIR_MIN, LARGURA_DIR_MAX),
      })),
  }
}

function larguraInicial(windowWidth: number): Larguras {
  // A window of 1440 gives 518 on the right; one of 800 would give 288 and is raised to 320.
  return { left: 280, right: limitar(Math.round(windowWidth * 0.36), LARGURA_DIR_MIN, LARGURA_DIR_MAX) }
}

function larguraDesenhada(chosen: Larguras, measured: number): Larguras {
  // Zero means that nothing has been measured yet.
  if (measured <= 0) return chosen
  const usable = Math.max(0, measured - LARGURA_SPLITTERS)
  // With 700 measured, 690 are usable: a chosen 280 shrinks to 207, which leaves 143 beside the
  // centre's 340. The right column stops at 224, 0.7 of its minimum, and the centre gives up the
  // difference.
  const left = Math.min(chosen.left, Math.max(LARGURA_ESQ_MIN * APERTO, usable * 0.3))
  const rest = usable - left - LARGURA_CENTRO_MIN
  const right = Math.min(chosen.right, Math.max(LARGURA_DIR_MIN * APERTO, rest))
  return { left: Math.round(left), right: Math.round(right) }
}

function limitar(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value))
}
