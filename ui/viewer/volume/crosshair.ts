import type { Triple } from '../../../shared/imaging'
import { AXES, type Plane } from '../kit'
import { type Drag, type PlanePoint, type PressAction, voxelDoPonto } from './press'
import type { PlanePixel, VolumeView } from './view'

/** What a press does when no tool takes it. */
export const pick: PressAction = {
  takes: () => true,
  cursor: 'crosshair',
  press(view, at): Drag {
    const move = (at: PlanePoint) => {
      handlePick(view, at)
      view.setState({ hover: at })
    }
    move(at)
    return { move }
  },
}

/** Puts the cross-hair on the voxel of a pixel; the plane's own slice stays. */
export function handlePick(view: VolumeView, at: PlanePixel) {
  moveTo(view, voxelDoPonto(view, at))
}

/** Shows another slice of a plane. */
export function setSlice(view: VolumeView, plane: Plane, index: number) {
  const position: Triple = [...view.getState().position]
  position[AXES[plane].slice] = index
  moveTo(view, position)
}

export function handleSliceStep(view: VolumeView, plane: Plane, delta: number) {
  setSlice(view, plane, view.getState().position[AXES[plane].slice] + delta)
}

/** The nearest voxel of the volume; every plane then shows the slice through it. */
export function moveTo(view: VolumeView, voxel: Readonly<Triple>) {
  const before = view.getState().position
  const position = voxel.map((at, axis) => Math.max(0, Math.min(view.volume.dims[axis]! - 1, at))) as Triple
  if (position.some((at, axis) => at !== before[axis])) view.setState({ position })
}
