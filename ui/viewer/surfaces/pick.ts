import type { PreparedSurface } from './mesh'

/** Triangles in a row mostly lie close together: so many are passed over at once when they lie elsewhere. */
const BLOCK = 256

/** For each block of a mesh the centre of its box, and half its diagonal. */
const blocks = new WeakMap<PreparedSurface, Float32Array>()

/**
 * The last corner of the nearest triangle at a place of the picture, given as `mvp` gives places: from −1 to 1, to the
 * right and to the top. Null beside the surface.
 */
export function vertexAt(mesh: PreparedSurface, mvp: Float32Array, x: number, y: number): number | null {
  const spheres = blocks.get(mesh) ?? spheresOf(mesh)
  blocks.set(mesh, spheres)
  const [ax, ay, az, aw] = mvp as unknown as [number, number, number, number]
  const [bx, by, bz, bw] = mvp.subarray(4) as unknown as [number, number, number, number]
  const reachX = Math.hypot(ax, ay, az)
  const reachY = Math.hypot(bx, by, bz)
  const nearest = { depth: Infinity, vertex: -1 }
  for (let i = 0; i < spheres.length; i += 4) {
    const cx = spheres[i]!
    const cy = spheres[i + 1]!
    const cz = spheres[i + 2]!
    const radius = spheres[i + 3]!
    if (Math.abs(ax * cx + ay * cy + az * cz + aw - x) > reachX * radius) continue
    if (Math.abs(bx * cx + by * cy + bz * cz + bw - y) > reachY * radius) continue
    searchBlock(mesh, (i / 4) * 3 * BLOCK, mvp, x, y, nearest)
  }
  return nearest.vertex < 0 ? null : nearest.vertex
}

function searchBlock(
  { vertices, faces }: PreparedSurface,
  start: number,
  mvp: Float32Array,
  x: number,
  y: number,
  nearest: { depth: number; vertex: number },
) {
  const across = (at: number) =>
    mvp[0]! * vertices[at]! + mvp[1]! * vertices[at + 1]! + mvp[2]! * vertices[at + 2]! + mvp[3]! - x
  const up = (at: number) =>
    mvp[4]! * vertices[at]! + mvp[5]! * vertices[at + 1]! + mvp[6]! * vertices[at + 2]! + mvp[7]! - y
  const deep = (at: number) =>
    mvp[8]! * vertices[at]! + mvp[9]! * vertices[at + 1]! + mvp[10]! * vertices[at + 2]!
  const end = Math.min(start + 3 * BLOCK, faces.length)
  for (let i = start; i < end; i += 3) {
    const a = 3 * faces[i]!
    const b = 3 * faces[i + 1]!
    const c = 3 * faces[i + 2]!
    const [xa, ya, xb, yb, xc, yc] = [across(a), up(a), across(b), up(b), across(c), up(c)]
    // How much of the triangle lies opposite each corner, seen from the place; with one sign when it lies inside.
    const toA = xb * yc - xc * yb
    const toB = xc * ya - xa * yc
    const toC = xa * yb - xb * ya
    const whole = toA + toB + toC
    if (whole === 0 || toA * whole < 0 || toB * whole < 0 || toC * whole < 0) continue
    const depth = (toA * deep(a) + toB * deep(b) + toC * deep(c)) / whole
    if (depth < nearest.depth) {
      nearest.depth = depth
      nearest.vertex = faces[i + 2]!
    }
  }
}

function spheresOf({ vertices, faces }: PreparedSurface): Float32Array {
  const spheres = new Float32Array(4 * Math.ceil(faces.length / (3 * BLOCK)))
  for (let i = 0; i < spheres.length; i += 4) {
    const start = (i / 4) * 3 * BLOCK
    const end = Math.min(start + 3 * BLOCK, faces.length)
    let [minX, minY, minZ, maxX, maxY, maxZ] = [Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity]
    for (let corner = start; corner < end; corner++) {
      const at = 3 * faces[corner]!
      const x = vertices[at]!
      const y = vertices[at + 1]!
      const z = vertices[at + 2]!
      if (x < minX) minX = x
      if (x > maxX) maxX = x
      if (y < minY) minY = y
      if (y > maxY) maxY = y
      if (z < minZ) minZ = z
      if (z > maxZ) maxZ = z
    }
    spheres[i] = (minX + maxX) / 2
    spheres[i + 1] = (minY + maxY) / 2
    spheres[i + 2] = (minZ + maxZ) / 2
    // A little more than the diagonal needs, for what rounding takes.
    spheres[i + 3] = 0.5001 * Math.hypot(maxX - minX, maxY - minY, maxZ - minZ) + 1e-4
  }
  return spheres
}
