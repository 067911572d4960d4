/*
 * Shows the head on a canvas and turns dragging, the wheel and clicks into changes of the bench's
 * state. Those changes come back through `useStore`, yield a new camera and set off a new
 * painting. Each painting leaves behind where it put the marks, and a click is looked up there.
 */
import { type PointerEvent, type RefCallback, useCallback, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { classes, useI18n } from '../../shell'
import { Sides, useCanvas, useWheel } from '../kit'
import { eletrodoNoPonto, matrizDaCamera, type ScreenElectrode } from './camera'
import { createHeadPainter, RAIO_ELETRODO } from './drawing'
import { type Electrodes, turn, zoomBy } from './state'

/** The head, to be turned and pressed on. */
export function Stage({ bench }: { bench: Electrodes }) {
  const { t } = useI18n()
  const { angles, zoom, rotulos, corte, selected, mostrarMarcos } = useStore(bench)
  // Setting up the painter goes through all positions, so it is done once per bench and not for
  // each frame.
  const paintHead = useMemo(() => createHeadPainter(bench), [bench])
  const camera = useMemo(() => matrizDaCamera(angles), [angles])
  const seen = useRef<ScreenElectrode[]>([])
  const paint = useCanvas(
    (context, width, height) => {
      seen.current = paintHead(context, { width, height }, camera)
    },
    [paintHead, camera, zoom, mostrarMarcos, rotulos, corte, selected],
  )
  // A new function with each render would make React detach and attach the canvas every time.
  const mount: RefCallback<HTMLCanvasElement> = useCallback(
    (element) => {
      bench.canvas = element
      return paint(element)
    },
    [bench, paint],
  )
  const wheel = useWheel((event) => {
    event.preventDefault()
    zoomBy(bench, event.deltaY > 0 ? 1 / 1.12 : 1.12)
  })
  // Null while nothing is pressed. The point stays where the press began until the hand has really
  // moved, then follows it.
  const drag = useRef<{ x: number; y: number; moved: boolean } | null>(null)
  const [dragging, setDragging] = useState(false)
  const press = (event: PointerEvent<HTMLElement>) => {
    // Keeps moves and the release coming here when the pointer leaves the scene.
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { x: event.clientX, y: event.clientY, moved: false }
    setDragging(true)
  }
  const move = (event: PointerEvent) => {
    if (!drag.current) return
    const [dx, dy] = [event.clientX - drag.current.x, event.clientY - drag.current.y]
    // Small steps add up from the point of the press: 1 + 1 px is still a click, 2 + 1 px a drag.
    // After that, every step counts.
    const moved = drag.current.moved || Math.abs(dx) + Math.abs(dy) > 2
    // A hand that only clicks trembles, too.
    if (!moved) return
    drag.current = { x: event.clientX, y: event.clientY, moved }
    turn(bench, -0.01 * dx, 0.01 * dy)
  }
  const release = (event: PointerEvent<HTMLElement>) => {
    // Has to be read before the drag is cleared. A release without a press gives undefined, which
    // is no click.
    const wasClick = drag.current?.moved === false
    drag.current = null
    setDragging(false)
    if (!wasClick) return
    const { left, top } = event.currentTarget.getBoundingClientRect()
    const place = [event.clientX - left, event.clientY - top] as const
    // Reaches 4 px beyond the drawn radius, 9 in all. A click on an empty place gives null and so
    // clears the selection.
    bench.setState({ selected: eletrodoNoPonto(seen.current, ...place, RAIO_ELETRODO + 4) })
  }
  return (
    <div
      ref={wheel}
      className={classes('scene', dragging && 'dragged')}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => {
        drag.current = null
        setDragging(false)
      }}
    >
      <canvas ref={mount} role="img" aria-label={t('eletrodos.palco.aria')} />
      <Sides camera={camera} />
      <span className="read">{t('eletrodos.palco.ajuda')}</span>
    </div>
  )
}
