import type { Triple } from '../../../shared/imaging'
import { AXES, extrairPlano, type Plane, type PlaneSlice, type Projection, type SlabRange } from '../kit'

/**
 * Cuts planes out of volumes of one size, and keeps the last picture of each: it is cut anew when another `source`
 * (a text that names the samples), slab or projection is asked for.
 */
export function createSlicer(dims: Triple) {
  const last: Partial<Record<Plane, PlaneSlice>> = {}
  return (
    plane: Plane,
    samples: Float32Array,
    source: string,
    { from, to }: SlabRange,
    mode: Projection,
  ): PlaneSlice => {
    const key = `${source} ${plane} ${from}-${to} ${mode}`
    const known = last[plane]
    if (known?.key === key) return known
    const data = known?.data ?? new Float32Array(dims[AXES[plane].column] * dims[AXES[plane].row])
    extrairPlano(samples, ...dims, plane, from, to, mode, data)
    last[plane] = { data, key }
    return last[plane]
  }
}
