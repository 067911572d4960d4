import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { ajustarAJanela, rotacionar, VIEWPORT_INICIAL, type ViewportState, zoomEmTorno } from './viewport'

export interface ViewportControls {
  viewport: ViewportState
  /** From a press until the next button is released, anywhere in the window. */
  arrastando: boolean
  setViewport(next: ViewportState | ((latest: ViewportState) => ViewportState)): void
  /** For `useWheel`: React's own wheel handlers can't keep the page from scrolling. */
  onWheel(event: Wheel): void
  /** Gives the view the focus and follows the drag, which moves the picture if `pans`. */
  onMouseDown(event: Press, pans?: boolean): void
  /** Fits an image into an area. */
  aoAjustar(imageWidth: number, imageHeight: number, areaWidth: number, areaHeight: number): void
  girarEsquerda(): void
  girarDireita(): void
  espelharH(): void
  espelharV(): void
  reiniciar(): void
  aproximar(): void
  afastar(): void
}

/** Movements are in layout pixels, since the last one. */
export interface ViewportOptions {
  onPrimaryDrag?(dx: number, dy: number, event: MouseEvent): void
  onSecondaryDrag?(dx: number, dy: number): void
}

/** What we need of an event, the browser's own or React's. */
type Press = Pick<
  MouseEvent,
  'button' | 'shiftKey' | 'altKey' | 'clientX' | 'clientY' | 'currentTarget' | 'preventDefault'
>
type Wheel = Pick<WheelEvent, 'deltaY' | 'clientX' | 'clientY' | 'currentTarget' | 'preventDefault'>

export interface ViewportStore extends StoreApi<ViewportControls> {
  /** Lets go of a drag, for a view that ends. */
  release(): void
}

/** The middle button, Shift and Alt do, whatever else a press would mean. */
export function isPan(event: Pick<Press, 'button' | 'shiftKey' | 'altKey'>): boolean {
  return event.button === 1 || (event.button === 0 && (event.shiftKey || event.altKey))
}

const WHEEL_STEP = 1.12
const BUTTON_STEP = 1.25

/** Pan, zoom, turns and mirrors of one view. The options may change at any time, also during a drag. */
export function useViewport(options: ViewportOptions = {}): ViewportControls {
  const latest = useRef(options)
  useLayoutEffect(() => {
    latest.current = options
  })
  const [store] = useState(() => createViewport(() => latest.current))
  useEffect(() => store.release, [store])
  return useStore(store)
}

/** The same without React, for views whose drags must not draw components again: they subscribe a painter. */
export function createViewport(options: () => ViewportOptions): ViewportStore {
  let release = () => {}

  const store = createStore<ViewportControls>((set, get) => {
    const change = (next: (latest: ViewportState) => ViewportState) => {
      const viewport = next(get().viewport)
      if (viewport !== get().viewport) set({ viewport })
    }
    // About the image's centre, so that the pan stays.
    const scale = (factor: number) => change((state) => zoomEmTorno(state, factor, state.panX, state.panY))

    return {
      viewport: VIEWPORT_INICIAL,
      arrastando: false,
      setViewport: (next) => change(typeof next === 'function' ? next : () => next),

      onWheel(event) {
        event.preventDefault()
        const box = (event.currentTarget as Element).getBoundingClientRect()
        const cx = event.clientX - box.left - box.width / 2
        const cy = event.clientY - box.top - box.height / 2
        change((state) => zoomEmTorno(state, event.deltaY < 0 ? WHEEL_STEP : 1 / WHEEL_STEP, cx, cy))
      },

      onMouseDown(event, pans = isPan(event)) {
        release()
        // Without its default action a press gives no focus, and the view's keys would go elsewhere.
        event.preventDefault()
        ;(event.currentTarget as HTMLElement).focus({ preventScroll: true })

        const isSecondary = event.button === 2
        let { clientX: x, clientY: y } = event
        const onMove = (move: MouseEvent) => {
          // The button was released where the window couldn't see it.
          if (move.buttons === 0) return release()
          const dx = move.clientX - x
          const dy = move.clientY - y
          x = move.clientX
          y = move.clientY
          if (isSecondary) options().onSecondaryDrag?.(dx, dy)
          else if (pans) change((state) => ({ ...state, panX: state.panX + dx, panY: state.panY + dy }))
          else options().onPrimaryDrag?.(dx, dy, move)
        }
        const drag = new AbortController()
        release = () => {
          drag.abort()
          if (get().arrastando) set({ arrastando: false })
        }
        window.addEventListener('mousemove', onMove, drag)
        window.addEventListener('mouseup', release, drag)
        set({ arrastando: true })
      },

      aoAjustar: (...sizes) => change((state) => ajustarAJanela(state, ...sizes)),
      girarEsquerda: () => change((state) => rotacionar(state, -90)),
      girarDireita: () => change((state) => rotacionar(state, 90)),
      espelharH: () => change((state) => ({ ...state, flipH: !state.flipH })),
      espelharV: () => change((state) => ({ ...state, flipV: !state.flipV })),
      reiniciar: () => change(() => VIEWPORT_INICIAL),
      aproximar: () => scale(BUTTON_STEP),
      afastar: () => scale(1 / BUTTON_STEP),
    }
  })
  return { ...store, release: () => release() }
}
