import type { SurfaceMesh } from '../../../shared/imaging'

/** A mesh and what its picture needs to know of it. Its arrays are the delivered ones, and only read. */
export interface PreparedSurface extends SurfaceMesh {
  /** Half the diagonal of its box. */
  raio: number
  /** In mm². */
  area: number
}

/** That of a surface, and of vertices without a colour. */
export const COR_SUPERFICIE = [0.72, 0.72, 0.75] as const

/** Null for fewer vertices than a triangle has. */
export function prepararMalha(mesh: SurfaceMesh): PreparedSurface | null {
  if (mesh.vertexCount < 3) return null
  const [minX, minY, minZ, maxX, maxY, maxZ] = mesh.bounds
  const diagonal = Math.hypot(maxX - minX, maxY - minY, maxZ - minZ)
  return { ...mesh, raio: Math.max(diagonal / 2, 0.001), area: areaTotal(mesh.vertices, mesh.faces) }
}

export function areaTotal(vertices: Float32Array, faces: Uint32Array): number {
  let doubled = 0
  for (let i = 0; i < faces.length; i += 3) {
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
    doubled += Math.sqrt(nx * nx + ny * ny + nz * nz)
  }
  return doubled / 2
}
