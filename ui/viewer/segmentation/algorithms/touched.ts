import type { Triple } from '../../../../shared/imaging'
import { drawingsOn } from './drawings'
import type { LabelChange } from './history'
import { montarVizinhanca } from './neighbours'
import type { Pieces } from './pieces'
import { slicesAcross } from './slices'

/** Of what is drawn on a slice, the pieces that the latest of the changes to reach any of them was made to; all, where none did. */
export function lastTouched(
  changes: Iterable<LabelChange>,
  { labels, ids }: Pieces,
  dims: Triple,
  axis: 0 | 1 | 2,
  slice: number,
): Int32Array[] {
  const slices = slicesAcross(dims, axis)
  const drawingAt = new Map<number, Int32Array>()
  for (const { pixels } of drawingsOn(labels, ids, slices, slice)) {
    for (const at of pixels) drawingAt.set(slices.voxels[at]! + slice * slices.step, pixels)
  }
  if (drawingAt.size === 0) return []
  const { deslocamento } = montarVizinhanca(26, dims)
  for (const { places, before } of changes) {
    const touched = new Set<Int32Array | undefined>()
    for (let i = 0; i < places.length; i++) {
      const voxel = places[i]!
      touched.add(drawingAt.get(voxel))
      // What was erased belonged to what is left beside it.
      if (!ids.includes(labels[voxel]!) && ids.includes(before[i]!)) {
        for (const step of deslocamento) touched.add(drawingAt.get(voxel + step))
      }
    }
    touched.delete(undefined)
    if (touched.size) return [...touched] as Int32Array[]
  }
  return [...new Set(drawingAt.values())]
}
