import type { Triple } from '../../../shared/imaging'
import { AXES, type Plane, pixelOfVoxel } from '../kit'
import type { SliceLayer } from './layer'
import { type PlanePoint, type PressAction, voxelDoPonto } from './press'
import type { PlanePixel, VolumeView } from './view'

/** In screen pixels. The gap leaves the voxel itself in sight. */
const THICKNESS = 1.3
const GAP = 7

/** What a press does when no tool takes it. */
export const pick: PressAction = {
  takes: () => true,
  cursor: 'crosshair',
  press(view, at) {
    const move = (at: PlanePoint) => handlePick(view, at)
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

/** Puts the cross-hair on a voxel, or on the nearest one that there is; every plane then shows the slice through it. */
export function moveTo(view: VolumeView, voxel: Readonly<Triple>) {
  const before = view.getState().position
  const position = voxel.map((at, axis) => Math.max(0, Math.min(view.volume.dims[axis]! - 1, at))) as Triple
  if (position.some((at, axis) => at !== before[axis])) view.setState({ position })
}

export const crosshair: SliceLayer = ({ view, plane }) => {
  const color = getComputedStyle(document.documentElement).getPropertyValue('--crosshair')
  return {
    paint(context, { geom: { ax, ay, unitsW, unitsH }, screenPixel }) {
      const { showCrosshair, position } = view.getState()
      if (!showCrosshair) return
      const { column, row } = pixelOfVoxel(plane, view.volume.dims, position)
      const [left, top] = [-unitsW / 2, -unitsH / 2]
      const x = (column + 0.5) * ax + left
      const y = (row + 0.5) * ay + top
      const thick = THICKNESS * screenPixel
      const gap = GAP * screenPixel
      context.fillStyle = color
      const bar = (from: number, to: number, upright: boolean) => {
        if (to <= from) return
        if (upright) context.fillRect(x - thick / 2, from, thick, to - from)
        else context.fillRect(from, y - thick / 2, to - from, thick)
      }
      bar(left, x - gap, false)
      bar(x + gap, -left, false)
      bar(top, y - gap, true)
      bar(y + gap, -top, true)
    },
  }
}
