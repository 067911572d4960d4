import { type Plane, pixelOfVoxel } from '../kit'
import { isOverPane, type PressAction, pontoNoPlano } from '../planes/press'
import type { VolumeView } from '../planes/view'
import { PRESS_ACTIONS } from './places'

/** Who gets the next press on a plane. */
export function actionOf(view: VolumeView): PressAction {
  return PRESS_ACTIONS.find((action) => action.takes(view))!
}

/** The main button was pressed on a plane. */
export function acaoPrimaria(view: VolumeView, plane: Plane, clientX: number, clientY: number) {
  const at = pontoNoPlano(view, plane, clientX, clientY)
  const drag = at && actionOf(view).press(view, at)
  view.drag = drag && {
    move(x, y) {
      const at = pontoNoPlano(view, plane, x, y)
      if (at && (!drag.leave || isOverPane(view, plane, x, y))) drag.move?.(at)
      else drag.leave?.()
    },
    end: () => drag.end?.(),
  }
}

/** For the keyboard: a press in the middle of the pixel under the cross-hair. */
export function pressAtCrosshair(view: VolumeView, plane: Plane) {
  const { column, row } = pixelOfVoxel(plane, view.volume.dims, view.getState().position)
  const at = { plane, column, row, colF: column + 0.5, rowF: row + 0.5 }
  actionOf(view).press(view, at)?.end?.()
}
