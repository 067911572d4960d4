import { PLANES, type Plane, uprightSize, VIEWPORT_INICIAL } from '../kit'
import { geometryOf, perView, type VolumeView } from '../planes/view'

// Each plane fills its pane until a person zooms or pans it by hand.

/** Panes narrower or lower than this are still being laid out. */
const SMALLEST_PANE = 16

const fittingOf = perView((view) => {
  const fitted: Record<Plane, boolean> = { axial: true, coronal: true, sagittal: true }
  const boxes: Partial<Record<Plane, { width: number; height: number }>> = {}
  const refit = (plane: Plane) => {
    const box = boxes[plane]
    if (!fitted[plane] || !box || box.width <= SMALLEST_PANE || box.height <= SMALLEST_PANE) return
    const size = uprightSize(geometryOf(view, plane, view.getState().position))
    view.viewports[plane].getState().aoAjustar(...size, box.width, box.height)
  }
  for (const plane of PLANES) {
    // A quarter turn puts the picture's width where its height was.
    view.viewports[plane].subscribe(({ viewport }, before) => {
      if (viewport.rotation !== before.viewport.rotation) refit(plane)
    })
  }
  return { fitted, boxes, refit }
})

/** To be told whenever a pane has been measured. */
export function reportarBox(view: VolumeView, plane: Plane, width: number, height: number) {
  const { boxes, refit } = fittingOf(view)
  const known = boxes[plane]
  if (known && Math.abs(known.width - width) < 1 && Math.abs(known.height - height) < 1) return
  boxes[plane] = { width, height }
  refit(plane)
}

/** From now on the plane stays as the person puts it. */
export function marcarManual(view: VolumeView, plane: Plane) {
  fittingOf(view).fitted[plane] = false
}

export function ajustarPlano(view: VolumeView, plane: Plane) {
  const { fitted, refit } = fittingOf(view)
  fitted[plane] = true
  refit(plane)
}

export function ajustarTodos(view: VolumeView) {
  for (const plane of PLANES) ajustarPlano(view, plane)
}

/** One layout pixel for each display unit. */
export function tamanhoReal(view: VolumeView, plane: Plane) {
  marcarManual(view, plane)
  view.viewports[plane].getState().setViewport((state) => ({ ...state, zoom: 1, panX: 0, panY: 0 }))
}

export function reiniciarPlano(view: VolumeView, plane: Plane) {
  view.viewports[plane].getState().setViewport(VIEWPORT_INICIAL)
  ajustarPlano(view, plane)
}

export function zoomByHand(view: VolumeView, plane: Plane, direction: 'aproximar' | 'afastar') {
  marcarManual(view, plane)
  view.viewports[plane].getState()[direction]()
}
