import type { Triple } from '../../../shared/imaging'
import { AXES, extrairPlano, type Plane, type PlaneSlice, type SlabMode, type SlabRange } from '../kit'
import { perView, slabOf } from './view'

/** The picture of a plane as it is on display. */
export const sliceOf = perView((view) => {
  const cut = createSlicer(view.volume.dims)
  return (plane: Plane): PlaneSlice => {
    const state = view.getState()
    const { time, data } = state.frame
    return cut(plane, data, String(time), slabOf(view, plane, state), state.projection)
  }
})

/**
 * Cuts planes out of volumes of one size and keeps the last picture of each: it is cut anew when other samples (which
 * `source` names), another slab or another projection are asked for.
 */
export function createSlicer(dims: Triple) {
  const last: Partial<Record<Plane, PlaneSlice>> = {}
  return (
    plane: Plane,
    samples: Float32Array,
    source: string,
    { from, to }: SlabRange,
    mode: SlabMode,
  ): PlaneSlice => {
    const key = `${source} ${from}-${to} ${mode}`
    const known = last[plane]
    if (known?.key === key) return known
    const data = known?.data ?? new Float32Array(dims[AXES[plane].column] * dims[AXES[plane].row])
    extrairPlano(samples, ...dims, plane, from, to, mode, data)
    const slice = { data, key }
    last[plane] = slice
    return slice
  }
}
