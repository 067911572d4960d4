import type { Affine, Triple } from '../../../shared/imaging'
import { useStore } from '../../shell'
import { voxelToMm } from '../kit'
import { moveTo } from './crosshair'
import type { VolumeView } from './view'

/** The volumes in sight. */
const shown = new Set<VolumeView>()
let following = false

/**
 * While a volume is in sight: the cross-hairs of two side by side stand at the same millimetres, if the settings say so.
 * One that comes beside another goes where that one stands. Answers how to stop.
 */
export function linkCrosshair(view: VolumeView): () => void {
  const [other] = shown
  shown.add(view)
  if (other) lead(other)
  const unsubscribe = view.subscribe(({ position }, before) => {
    if (position !== before.position) lead(view)
  })
  return () => {
    shown.delete(view)
    unsubscribe()
  }
}

/** Brings the others to where this one stands, unless it only follows itself. */
function lead(view: VolumeView) {
  if (following || !useStore.getState().settings?.viewer.syncSlices) return
  const mm = voxelToMm(view.volume.header.affine, ...view.getState().position)
  if (!mm) return
  following = true
  for (const other of shown) {
    const voxel = other !== view && voxelAt(other.volume.header.affine, mm)
    if (voxel) moveTo(other, voxel)
  }
  following = false
}

/** The voxel at a place in millimetres, which may lie outside the volume; null where a file doesn't say where it lies. */
export function voxelAt([x, y, z]: Affine, mm: Triple): Triple | null {
  const columns = [0, 1, 2].map((axis): Triple => [x[axis]!, y[axis]!, z[axis]!])
  const [i, j, k] = columns as [Triple, Triple, Triple]
  const from: Triple = [mm[0] - x[3], mm[1] - y[3], mm[2] - z[3]]
  const volume = determinant(i, j, k)
  const voxel = [determinant(from, j, k), determinant(i, from, k), determinant(i, j, from)].map((part) =>
    Math.round(part / volume),
  )
  return voxel.every(Number.isFinite) ? (voxel as Triple) : null
}

function determinant(a: Triple, b: Triple, c: Triple): number {
  return (
    a[0] * (b[1] * c[2] - b[2] * c[1]) -
    a[1] * (b[0] * c[2] - b[2] * c[0]) +
    a[2] * (b[0] * c[1] - b[1] * c[0])
  )
}
