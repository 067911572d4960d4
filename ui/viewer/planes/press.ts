import type { Triple } from '../../../shared/imaging'
import { type Plane, telaParaImagem, voxelOfPixel, withStartingTurn } from '../kit'
import { geometryOf, type PlanePixel, type VolumeView } from './view'

/** A point of a plane's picture, in its pixels: the first one reaches from 0 to 1. */
export interface PlanePoint extends PlanePixel {
  colF: number
  rowF: number
}

/** Something that a press of the main button on a plane can do. */
export interface PressAction {
  /** Whether presses are for it now. The first of `PRESS_ACTIONS` that says so gets the press and its whole drag. */
  takes(view: VolumeView): boolean
  /** Whether it also gets the presses with Shift or Alt, which otherwise move the picture. */
  takesModifiers?(view: VolumeView): boolean
  /** Of the pointer over a plane meanwhile, as CSS names it. */
  cursor: string
  press(view: VolumeView, at: PlanePoint): Drag | null
}

export interface Drag {
  /** Movements beside the picture are left out. */
  move?(at: PlanePoint): void
  /** The pointer is beside the picture, or beside the pane: with this, what isn't on display is left out too. */
  leave?(): void
  /** The button was released, wherever that happened. */
  end?(): void
}

/** The point of a plane under a point of the window; null beside the picture. */
export function pontoNoPlano(
  view: VolumeView,
  plane: Plane,
  clientX: number,
  clientY: number,
): PlanePoint | null {
  const box = view.panes[plane]?.element.getBoundingClientRect()
  if (!box || box.width === 0 || box.height === 0) return null
  const { turn, unitsW, unitsH, ax, ay, width, height } = geometryOf(view, plane, view.getState().position)
  const seen = withStartingTurn(view.viewports[plane].getState().viewport, turn)
  const [x, y] = [clientX - box.left, clientY - box.top]
  const point = telaParaImagem(seen, x, y, box.width, box.height, unitsW, unitsH)
  if (!point) return null
  const colF = point.x / ax
  const rowF = point.y / ay
  // Rounding may bring the very edge to the next pixel, which there isn't.
  const column = Math.min(width - 1, Math.floor(colF))
  const row = Math.min(height - 1, Math.floor(rowF))
  return { plane, colF, rowF, column, row }
}

export function isOverPane(view: VolumeView, plane: Plane, clientX: number, clientY: number): boolean {
  const box = view.panes[plane]?.element.getBoundingClientRect()
  return !!box && clientX >= box.left && clientX < box.right && clientY >= box.top && clientY < box.bottom
}

/** The voxel that a pixel shows, in the slice through the cross-hair. */
export function voxelDoPonto(view: VolumeView, { plane, column, row }: PlanePixel): Triple {
  return voxelOfPixel(plane, view.volume.dims, view.getState().position, column, row)
}
