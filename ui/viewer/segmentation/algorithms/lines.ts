import type { Triple } from '../../../../shared/imaging'

export type Field = Float32Array | Float64Array | Int32Array

/** Works out one line along an axis (0 to 2) into `out`. Answers false when the line stays as it is. */
export type LineFilter = (line: Float64Array, out: Float64Array, n: number, axis: number) => boolean

/** Filters every line of a volume in place: first along x, then y, then z, each pass on what the last one left. */
export function filterLines(field: Field, dims: Triple, filter: LineFilter) {
  const [nx, ny, nz] = dims
  const longest = Math.max(...dims)
  const line = new Float64Array(longest)
  const out = new Float64Array(longest)
  const pass = (start: number, stride: number, axis: number) => {
    const n = dims[axis]!
    for (let i = 0, at = start; i < n; i++, at += stride) line[i] = field[at]!
    if (!filter(line, out, n, axis)) return
    for (let i = 0, at = start; i < n; i++, at += stride) field[at] = out[i]!
  }
  for (let row = 0; row < ny * nz; row++) pass(row * nx, 1, 0)
  for (let z = 0; z < nz; z++) for (let x = 0; x < nx; x++) pass(z * nx * ny + x, nx, 1)
  for (let column = 0; column < nx * ny; column++) pass(column, nx * ny, 2)
}

export function isConstant(line: Float64Array, n: number): boolean {
  const first = line[0]
  for (let i = 1; i < n; i++) if (line[i] !== first) return false
  return true
}
