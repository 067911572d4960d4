import type { SurfaceMesh, Triple } from '../../../shared/imaging'

/** A mesh about its own middle. */
export interface BenchMesh {
  nVertices: number
  nFaces: number
  /** x, y and z of each vertex, from the middle. */
  vertices: Float32Array
  normais: Float32Array
  faces: Uint32Array
  /** To the vertex that lies farthest out, in mm. */
  raio: number
  /** Where the middle lies. */
  centro: Triple
}

export function prepararMalha({ vertices, faces, normals: normais, center: centro }: SurfaceMesh): BenchMesh {
  const centred = new Float32Array(vertices.length)
  let farthest = 1
  for (let i = 0; i + 2 < vertices.length; i += 3) {
    const x = vertices[i]! - centro[0]
    const y = vertices[i + 1]! - centro[1]
    const z = vertices[i + 2]! - centro[2]
    centred[i] = x
    centred[i + 1] = y
    centred[i + 2] = z
    farthest = Math.max(farthest, x * x + y * y + z * z)
  }
  const raio = Math.sqrt(farthest)
  const nFaces = Math.floor(faces.length / 3)
  return {
    nVertices: Math.floor(vertices.length / 3),
    nFaces,
    vertices: centred,
    normais,
    faces,
    raio,
    centro,
  }
}
