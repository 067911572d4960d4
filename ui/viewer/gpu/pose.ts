import { createViewport, type ViewportStore } from '../kit'
import { type Camera, orbitar, rolar } from './camera'

/** From the last movement until the picture is completed. */
const ESPERA_REFINO = 170

/** Of the context that draws a body. */
export const BODY_CONTEXT: WebGLContextAttributes = {
  alpha: false,
  depth: true,
  // It is drawn on demand only, and what was shown must stay.
  preserveDrawingBuffer: true,
  powerPreference: 'high-performance',
}

/** How a body lies in its picture. It stands beside any store, or each movement would draw components. */
export interface Pose {
  camera: { basis: Camera }
  viewport: ViewportStore
  /** In layout pixels. */
  area: { largura: number; altura: number }
  /** The person has moved or enlarged the picture: it no longer fits itself. */
  hasInteracted: boolean
  /** Draws at the next display frame. */
  request(): void
  /** The same while a person moves the picture, which is completed once it rests. */
  moved(): void
}

interface PoseOptions {
  /** The person has turned the body. */
  onTurned(): void
  /** The right button turns it about the line of sight. */
  canRoll?: boolean
}

export function createPose(basis: Camera, { onTurned, canRoll }: PoseOptions): Pose {
  const turn = (turned: Camera) => {
    pose.camera.basis = turned
    onTurned()
    pose.moved()
  }
  const pose: Pose = {
    camera: { basis },
    viewport: createViewport(() => ({
      onPrimaryDrag: (dx, dy) => (dx !== 0 || dy !== 0) && turn(orbitar(pose.camera.basis, dx, dy)),
      onSecondaryDrag: canRoll ? (dx) => dx !== 0 && turn(rolar(pose.camera.basis, dx)) : undefined,
    })),
    area: { largura: 0, altura: 0 },
    hasInteracted: false,
    request() {},
    moved() {},
  }
  return pose
}

/** All of a body in sight, however it is turned. */
export function fitBody(pose: Pose, raio: number) {
  const { largura, altura } = pose.area
  if (!(largura > 0 && altura > 0)) return
  pose.hasInteracted = false
  pose.viewport.getState().aoAjustar(2 * raio, 2 * raio, largura, altura)
}

export function zoomBy(pose: Pose, direction: 'aproximar' | 'afastar') {
  pose.hasInteracted = true
  pose.viewport.getState()[direction]()
}

interface Follower {
  /** Draws at the next display frame. */
  request(): void
  /** The area has another size. */
  onResize(): void
}

/**
 * Follows the pointer over `element` and its size. The left button turns; with Shift or Alt, like the middle one, it
 * moves; the wheel enlarges at the pointer.
 */
export function followPose(pose: Pose, element: HTMLElement, { request, onResize }: Follower) {
  let rest = 0
  pose.request = request
  pose.moved = () => {
    clearTimeout(rest)
    rest = window.setTimeout(() => {
      rest = 0
      request()
    }, ESPERA_REFINO)
    request()
  }

  const observer = new ResizeObserver(([entry]) => {
    const { width, height } = entry!.contentRect
    pose.area = { largura: width, altura: height }
    onResize()
    request()
  })
  // Of all boxes only this one also tells when the window moves to a display of other pixels.
  observer.observe(element, { box: 'device-pixel-content-box' })

  const unsubscribe = pose.viewport.subscribe(({ viewport }, before) => {
    if (viewport === before.viewport) return
    // It also fits itself, and then is drawn whole at once.
    if (pose.hasInteracted) pose.moved()
    else request()
  })

  const listening = new AbortController()
  const { signal } = listening
  const { onMouseDown, onWheel } = pose.viewport.getState()
  const press = (event: MouseEvent) => {
    pose.hasInteracted = true
    onMouseDown(event)
  }
  const wheel = (event: WheelEvent) => {
    pose.hasInteracted = true
    onWheel(event)
  }
  element.addEventListener('mousedown', press, { signal })
  element.addEventListener('wheel', wheel, { signal, passive: false })
  element.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })

  return {
    isMoving: () => rest !== 0,
    end() {
      unsubscribe()
      listening.abort()
      observer.disconnect()
      clearTimeout(rest)
      pose.viewport.release()
      pose.request = pose.moved = () => {}
    },
  }
}
