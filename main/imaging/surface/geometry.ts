import type { SurfaceMesh } from '../../../shared/imaging'
import { pause } from '../../app'

/** Vertices or triangles between two looks at the clock. */
const CHUNK = 100_000

/** The first vertex number that the mesh doesn't have. */
export async function invalidIndex(faces: Uint32Array, vertexCount: number): Promise<number | undefined> {
  for (let start = 0; start < faces.length; start += CHUNK) {
    await pause.ifDue()
    const found = faces.subarray(start, start + CHUNK).find((index) => index >= vertexCount)
    if (found !== undefined) return found
  }
  return undefined
}

/** One normal a vertex, to which large triangles add more than small ones. */
export async function calcularNormais(vertices: Float32Array, faces: Uint32Array): Promise<Float32Array> {
  const normals = new Float32Array(vertices.length)
  for (let start = 0; start < faces.length; start += 3 * CHUNK) {
    await pause.ifDue()
    sumTriangles(vertices, faces, start, Math.min(start + 3 * CHUNK, faces.length), normals)
  }
  for (let start = 0; start < normals.length; start += 3 * CHUNK) {
    await pause.ifDue()
    normalizar(normals, start, Math.min(start + 3 * CHUNK, normals.length))
  }
  return normals
}

function sumTriangles(
  vertices: Float32Array,
  faces: Uint32Array,
  start: number,
  end: number,
  sums: Float32Array,
): void {
  for (let i = start; i < end; i += 3) {
    const a = 3 * faces[i]!
    const b = 3 * faces[i + 1]!
    const c = 3 * faces[i + 2]!
    const ux = vertices[b]! - vertices[a]!
    const uy = vertices[b + 1]! - vertices[a + 1]!
    const uz = vertices[b + 2]! - vertices[a + 2]!
    const vx = vertices[c]! - vertices[a]!
    const vy = vertices[c + 1]! - vertices[a + 1]!
    const vz = vertices[c + 2]! - vertices[a + 2]!
    const nx = uy * vz - uz * vy
    const ny = uz * vx - ux * vz
    const nz = ux * vy - uy * vx
    sums[a]! += nx
    sums[a + 1]! += ny
    sums[a + 2]! += nz
    sums[b]! += nx
    sums[b + 1]! += ny
    sums[b + 2]! += nz
    sums[c]! += nx
    sums[c + 1]! += ny
    sums[c + 2]! += nz
  }
}

function normalizar(normals: Float32Array, start: number, end: number): void {
  for (let i = start; i < end; i += 3) {
    const x = normals[i]!
    const y = normals[i + 1]!
    const z = normals[i + 2]!
    const length = Math.sqrt(x * x + y * y + z * z)
    // A vertex of no triangle gets a direction too.
    const known = length > 1e-12
    normals[i] = known ? x / length : 0
    normals[i + 1] = known ? y / length : 0
    normals[i + 2] = known ? z / length : 1
  }
}

/** Over the vertices whose three coordinates are finite; zeros when there is none. */
export async function calcularLimites(vertices: Float32Array): Promise<SurfaceMesh['bounds']> {
  const bounds: SurfaceMesh['bounds'] = [Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity]
  for (let start = 0; start < vertices.length; start += 3 * CHUNK) {
    await pause.ifDue()
    ampliar(bounds, vertices, start, Math.min(start + 3 * CHUNK, vertices.length))
  }
  return bounds[0] <= bounds[3] ? bounds : [0, 0, 0, 0, 0, 0]
}

function ampliar(bounds: SurfaceMesh['bounds'], vertices: Float32Array, start: number, end: number): void {
  for (let i = start; i < end; i += 3) {
    const x = vertices[i]!
    const y = vertices[i + 1]!
    const z = vertices[i + 2]!
    if (!Number.isFinite(x + y + z)) continue
    if (x < bounds[0]) bounds[0] = x
    if (y < bounds[1]) bounds[1] = y
    if (z < bounds[2]) bounds[2] = z
    if (x > bounds[3]) bounds[3] = x
    if (y > bounds[4]) bounds[4] = y
    if (z > bounds[5]) bounds[5] = z
  }
}

/** The least and greatest finite value; zeros when there is none. */
export async function extremos(values: Float32Array): Promise<[min: number, max: number]> {
  let min = Infinity
  let max = -Infinity
  for (let start = 0; start < values.length; start += CHUNK) {
    await pause.ifDue()
    for (let i = start; i < Math.min(start + CHUNK, values.length); i++) {
      const value = values[i]!
      if (!Number.isFinite(value)) continue
      if (value < min) min = value
      if (value > max) max = value
    }
  }
  return min <= max ? [min, max] : [0, 0]
}
