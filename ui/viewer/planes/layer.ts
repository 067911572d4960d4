import type { Plane, PlaneGeometry } from '../kit'
import type { VolumeView } from './view'

/** Draws something over the slice of one pane: made with the pane, and ended with it. */
export type SliceLayer = (pane: LayerPane) => {
  /**
   * At every painting of the pane, so what costs time is to be kept. The origin lies in the middle of the slice, which
   * is `unitsW` × `unitsH` large; smoothing is as the person wants it. The context is restored afterwards.
   */
  paint(context: CanvasRenderingContext2D, slice: SliceOnScreen): void
  end?(): void
}

export interface LayerPane {
  view: VolumeView
  plane: Plane
  /** To be called when the layer would draw something else; the view's own changes repaint the pane anyway. */
  repaint(): void
}

export interface SliceOnScreen {
  geom: PlaneGeometry
  /** In display units: lines keep their width whatever the zoom. */
  screenPixel: number
}
