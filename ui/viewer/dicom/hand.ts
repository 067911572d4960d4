import { createStore, type StoreApi } from 'zustand'
import { type Point, telaParaImagem } from '../kit'
import { proportions, type RegionKind, type Sketch } from './measures'
import type { PaneId, Shown } from './state'
import type { Dicom } from './viewer'

/** What the pointer is doing on a pane. It changes with every movement, so no component hangs on it. */
export interface HandState {
  /** Where the pointer is, from the pane's corner. */
  pointer: Point | null
  /** Being dragged. */
  sketch: Extract<Sketch, { tipo: 'regua' | RegionKind }> | null
  /** An angle's points so far. */
  points: Point[]
}

const AT_REST: HandState = { pointer: null, sketch: null, points: [] }

/** Less is a slip of the hand, in the image's pixels. */
const LEAST_DRAG = 1.5

export interface Hand {
  store: StoreApi<HandState>
  press(event: React.MouseEvent<HTMLElement>): void
  move(event: React.MouseEvent<HTMLElement>): void
  leave(): void
  /** Drops what is half drawn: it must not end up on another image. */
  letGo(): void
  /** The pixel of what is displayed now under the pointer. */
  probe(): { x: number; y: number; value: number } | null
}

/** Turns presses and movements on a pane into measurements, or hands them on to its viewport. */
export function createHand(dicom: Dicom, pane: PaneId): Hand {
  const store = createStore<HandState>()(() => AT_REST)
  let drag = new AbortController()

  const imagePoint = ({ x, y }: Point, shown: Shown) => {
    const { viewport } = dicom.viewportOf(pane).getState()
    const { width, height } = dicom.areaOf(pane)
    const { ax, ay, unitsW, unitsH } = proportions(shown)
    const point = telaParaImagem(viewport, x, y, width, height, unitsW, unitsH)
    return point && { x: point.x / ax, y: point.y / ay }
  }
  const letGo = () => {
    drag.abort()
    const { sketch, points } = store.getState()
    if (sketch || points.length > 0) store.setState({ sketch: null, points: [] })
  }

  const dragSketch = (element: Element, shown: Shown, tipo: 'regua' | RegionKind, a: Point) => {
    let b = a
    drag = new AbortController()
    store.setState({ sketch: { tipo, a, b } })
    const follow = (event: MouseEvent) => {
      // Off the image it keeps its last point there.
      b = imagePoint(viewPoint(element, event), shown) ?? b
    }
    window.addEventListener(
      'mousemove',
      (event) => {
        // The button was released where the window couldn't see it.
        if (event.buttons === 0) return letGo()
        follow(event)
        store.setState({ sketch: { tipo, a, b } })
      },
      drag,
    )
    window.addEventListener(
      'mouseup',
      (event) => {
        follow(event)
        letGo()
        if (Math.abs(b.x - a.x) >= LEAST_DRAG || Math.abs(b.y - a.y) >= LEAST_DRAG)
          dicom.criarMedida(pane, { tipo, a, b }, shown)
      },
      drag,
    )
  }

  return {
    store,
    letGo,
    press(event) {
      dicom.store.setState({ paneAtivo: pane })
      const { ferramenta, ...state } = dicom.store.getState()
      const { shown } = state[pane]
      if (!shown) return
      if (event.button !== 0 || ferramenta === 'nenhuma' || event.shiftKey || event.altKey)
        return dicom.pressViewport(pane, event)
      const element = event.currentTarget
      element.focus({ preventScroll: true })
      const point = imagePoint(viewPoint(element, event), shown)
      if (!point) return
      event.preventDefault()
      if (ferramenta === 'texto') dicom.store.setState({ pendingText: { pane, point, shown } })
      else if (ferramenta !== 'angulo') dragSketch(element, shown, ferramenta, point)
      else {
        const [a, v, b] = [...store.getState().points, point]
        if (!b) return store.setState({ points: v ? [a!, v] : [a!] })
        store.setState({ points: [] })
        dicom.criarMedida(pane, { tipo: 'angulo', a: a!, v: v!, b })
      }
    },
    move(event) {
      store.setState({ pointer: viewPoint(event.currentTarget, event) })
    },
    leave() {
      store.setState({ pointer: null })
    },
    probe() {
      const { shown } = dicom.store.getState()[pane]
      const { pointer } = store.getState()
      const point = shown && pointer && imagePoint(pointer, shown)
      if (!point) return null
      const [x, y] = [Math.floor(point.x), Math.floor(point.y)]
      return { x, y, value: shown.frame.data[y * shown.frame.width + x]! }
    },
  }
}

function viewPoint(element: Element, { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Point {
  const { left, top } = element.getBoundingClientRect()
  return { x: clientX - left, y: clientY - top }
}
