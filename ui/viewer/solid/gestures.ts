/*
 * Turns mouse drags and the wheel over one element into changes of a view's camera and store. A
 * press settles the gesture until release, and each move hands its pixel difference to that
 * gesture's handler. Turning and rolling change the camera, which lives outside the store, so they
 * ask for a picture themselves; panning and zooming only write to the store.
 */
import { orbitar, rolar } from '../gpu'
import type { VolumeView } from '../planes/view'
import { halfView } from './frame'
import { cameraOf, type Solid, solidOf, turnCamera, zoomBy } from './state'

interface Hands {
  size: { largura: number; altura: number }
  /** Something moves: coarse pictures will do until it rests. */
  marcarInteracao(): void
  request(): void
}

/** Turns, moves and enlarges the volume with the pointer. Answers how to stop. */
export function followGestures(
  view: VolumeView,
  element: HTMLElement,
  { size, marcarInteracao, request }: Hands,
): () => void {
  const solid = solidOf(view)
  const camera = cameraOf(view)
  const listening = new AbortController()
  const { signal } = listening
  let end = () => {}

  const turn = (turned: typeof camera.basis) => {
    turnCamera(view, turned)
    // Once, as the camera leaves a standard view: the rest of the turn concerns no component.
    if (solid.getState().vista) solid.setState({ vista: null })
    request()
  }
  const moves: Record<Solid['arrastando'], (dx: number, dy: number) => void> = {
    nenhum: () => {},
    orbita(dx, dy) {
      if (dx === 0 && dy === 0) return
      turn(orbitar(camera.basis, dx, dy))
    },
    rolagem(dx) {
      if (dx !== 0) turn(rolar(camera.basis, dx))
    },
    pan(dx, dy) {
      const { preparado, zoom } = solid.getState()
      if (!preparado || size.altura <= 0) return
      // The picture's height in mm over its height in pixels: with a half height of 100 mm on 500
      // pixels, one pixel is 0.4 mm, and a drag of 10 to the right lowers x by 4.
      const mmPerPixel = (2 * halfView({ ...size, diagonal: preparado.diagonal, zoom })[1]) / size.altura
      solid.setState(({ deslocamento: { x, y } }) => ({
        deslocamento: { x: x - dx * mmPerPixel, y: y + dy * mmPerPixel },
      }))
    },
  }

  const press = (event: MouseEvent) => {
    // A second button pressed during a drag first ends the running one, whose listeners would
    // otherwise stay.
    end()
    event.preventDefault()
    const gesture = event.button === 2 ? 'rolagem' : event.button === 1 || event.shiftKey ? 'pan' : 'orbita'
    let { clientX, clientY } = event
    const dragging = new AbortController()
    // Replaces itself with nothing, so that a drag is closed and counted once.
    end = () => {
      dragging.abort()
      end = () => {}
      marcarInteracao()
      solid.setState(({ carimboCamera }) => ({ arrastando: 'nenhum', carimboCamera: carimboCamera + 1 }))
    }
    const move = (event: MouseEvent) => {
      const [dx, dy] = [event.clientX - clientX, event.clientY - clientY]
      clientX = event.clientX
      clientY = event.clientY
      marcarInteracao()
      moves[gesture](dx, dy)
    }
    // On the window, so that a drag goes on outside the element.
    addEventListener('mousemove', move, { signal: dragging.signal })
    addEventListener('mouseup', () => end(), { signal: dragging.signal })
    solid.setState({ arrastando: gesture, girandoAuto: false })
  }
  const wheel = (event: WheelEvent) => {
    event.preventDefault()
    marcarInteracao()
    // Exponential, so that opposite turns cancel out: a deltaY of 100 gives about 0.85, -100 about
    // 1.17.
    zoomBy(view, Math.exp(-event.deltaY * 0.0016))
  }

  element.addEventListener('mousedown', press, { signal })
  element.addEventListener('wheel', wheel, { signal, passive: false })
  element.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
  return () => {
    end()
    listening.abort()
  }
}
