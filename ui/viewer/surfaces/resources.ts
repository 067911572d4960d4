/*
 * Puts the surface program and each mesh's arrays on the graphics card, and takes them off again.
 * A mesh is made with its positions, normals and triangle indices in one vertex array;
 * writeOverlay and garantirLinhas add to that same array later, when there is a map to show or
 * lines are asked for. Buffers added through newBuffer are listed in the mesh, which is how
 * descartarMalhaGl finds them.
 */
import { compileProgram, exigir, GpuFailure, storeBuffer, wasTaken } from '../gpu'
import type { PreparedSurface } from './mesh'
import type { PreparedOverlay } from './overlay'
import { FS_SURFACE, VS_SURFACE } from './shaders'

const UNIFORMS = [
  'uMvp',
  'uMatNormal',
  'uMapaCor',
  'uLimInf',
  'uLimSup',
  'uModo',
  'uInverter',
  'uCorBase',
  'uOpacidade',
  'uEspecular',
] as const

/** What one context holds, whatever it draws. */
export interface SurfaceGpuResources {
  gl: WebGL2RenderingContext
  programa: WebGLProgram
  uniformes: Record<(typeof UNIFORMS)[number], WebGLUniformLocation | null>
  textura: WebGLTexture
}

/** A mesh on the card. */
export interface GpuMesh {
  vao: WebGLVertexArrayObject
  indices: WebGLBuffer
  /**
   * Indices, not triangles: three for each. The buffer in edges holds twice as many.
   */
  nIndices: number
  /** Values and colours, which change with the overlay: each once there was one. */
  painted: { values?: WebGLBuffer; colours?: WebGLBuffer }
  /** Three for each triangle, once they were asked for. */
  edges: WebGLBuffer | null
  /**
   * What newBuffer made for this mesh. The triangle indices are not among them and are deleted by
   * name.
   */
  buffers: WebGLBuffer[]
}

export function criarRecursos(gl: WebGL2RenderingContext): SurfaceGpuResources {
  const programa = compileProgram(gl, 'SurfaceViewer', VS_SURFACE, FS_SURFACE)
  const locations = UNIFORMS.map((name) => [name, gl.getUniformLocation(programa, name)])
  return {
    gl,
    programa,
    uniformes: Object.fromEntries(locations),
    textura: exigir(gl.createTexture(), 'textura'),
  }
}

export function criarMalhaGl(gl: WebGL2RenderingContext, mesh: PreparedSurface): GpuMesh {
  const { vertices, normals, faces } = mesh
  const vao = exigir(gl.createVertexArray(), 'objeto_vertices')
  const made: GpuMesh = {
    vao,
    indices: exigir(gl.createBuffer(), 'buffer'),
    nIndices: faces.length,
    painted: {},
    edges: null,
    buffers: [],
  }
  // A failed upload frees the whole mesh before the error goes on, since the caller never receives
  // it.
  try {
    gl.bindVertexArray(vao)
    // The position in this list is the attribute's location in VS_SURFACE: 0 for vertices, 1 for
    // normals.
    for (const [place, data] of [vertices, normals].entries()) {
      const buffer = newBuffer(gl, made)
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer)
      storeBuffer(gl, gl.ARRAY_BUFFER, data)
      gl.enableVertexAttribArray(place)
      gl.vertexAttribPointer(place, 3, gl.FLOAT, false, 0, 0)
    }
    // The vertex array records this binding, so it must be bound here.
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, made.indices)
    storeBuffer(gl, gl.ELEMENT_ARRAY_BUFFER, faces)
  } catch (error) {
    descartarMalhaGl(gl, made)
    throw error
  } finally {
    gl.bindVertexArray(null)
  }
  return made
}

/** Gives each vertex its value or its region's colour, in the place of what it had. */
export function writeOverlay(gl: WebGL2RenderingContext, mesh: GpuMesh, overlay: PreparedOverlay | null) {
  if (!overlay?.compativel) return
  const { cores, fonte } = overlay
  const [kind, place, data] = cores ? (['colours', 3, cores] as const) : (['values', 2, fonte.data] as const)
  const known = mesh.painted[kind]
  const buffer = known ?? newBuffer(gl, mesh)
  gl.bindVertexArray(mesh.vao)
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer)
  // A compatible map has one value a vertex, so the new data is as long as the old and overwrites
  // it in place.
  if (known) {
    if (!wasTaken(gl, () => gl.bufferSubData(gl.ARRAY_BUFFER, 0, data))) throw new GpuFailure('buffer')
  } else {
    storeBuffer(gl, gl.ARRAY_BUFFER, data, gl.DYNAMIC_DRAW)
    gl.enableVertexAttribArray(place)
    // Normalised: a byte of 255 reaches the shader as 1.
    if (cores) gl.vertexAttribPointer(place, 4, gl.UNSIGNED_BYTE, true, 0, 0)
    else gl.vertexAttribPointer(place, 1, gl.FLOAT, false, 0, 0)
    // Only after the upload succeeded; otherwise the next call would write into a buffer without
    // storage.
    mesh.painted[kind] = buffer
  }
  gl.bindVertexArray(null)
}

export function garantirLinhas(gl: WebGL2RenderingContext, mesh: GpuMesh, faces: Uint32Array): WebGLBuffer {
  if (mesh.edges) return mesh.edges
  // Two indices for each of three edges: corners 7, 8, 9 become 7 8, 8 9, 9 7. An edge shared by
  // two triangles is listed twice.
  const lines = new Uint32Array(2 * faces.length)
  for (let i = 0; i < faces.length; i += 3) {
    const at = 2 * i
    lines[at] = lines[at + 5] = faces[i]!
    lines[at + 1] = lines[at + 2] = faces[i + 1]!
    lines[at + 3] = lines[at + 4] = faces[i + 2]!
  }
  const buffer = newBuffer(gl, mesh)
  gl.bindVertexArray(mesh.vao)
  gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, buffer)
  try {
    storeBuffer(gl, gl.ELEMENT_ARRAY_BUFFER, lines)
  } finally {
    // Even after a failure, the vertex array gets its triangle indices back; otherwise triangles
    // would be drawn from the line list.
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, mesh.indices)
    gl.bindVertexArray(null)
  }
  mesh.edges = buffer
  return buffer
}

export function descartarMalhaGl(gl: WebGL2RenderingContext, { vao, indices, buffers }: GpuMesh) {
  // A lost context has already taken its objects with it.
  if (gl.isContextLost()) return
  for (const buffer of [indices, ...buffers]) gl.deleteBuffer(buffer)
  gl.deleteVertexArray(vao)
}

export function descartarRecursos({ gl, programa, textura }: SurfaceGpuResources) {
  if (gl.isContextLost()) return
  gl.deleteTexture(textura)
  gl.deleteProgram(programa)
}

function newBuffer(gl: WebGL2RenderingContext, mesh: GpuMesh): WebGLBuffer {
  const buffer = exigir(gl.createBuffer(), 'buffer')
  mesh.buffers.push(buffer)
  return buffer
}
