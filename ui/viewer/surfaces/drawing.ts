/*
 * Paints the surface, an optional reference beneath it and an optional wireframe into one WebGL2
 * context. For each picture, draw reads the view's state, lets upload bring the card up to date,
 * picks a picture size and then paints in a fixed order: reference, surface, edges. The record of
 * what the card holds is compared by identity, so a changed mesh, overlay or reference has to
 * arrive as a new object to be noticed. Measured times of full-size pictures decide whether the
 * next one drawn in motion is made smaller. After end the GPU objects are gone, and draw must not
 * be called again.
 */
import type { ColormapName } from '../../../shared/constants'
import { tellFailure } from '../../shell'
import {
  calcularMatrizNormal,
  calcularMvp,
  createPace,
  type Drawing,
  escreverMapaCor,
  gpuAbilities,
} from '../gpu'
import { pixelRatio, resizeCanvas } from '../kit'
import { COR_SUPERFICIE, type PreparedSurface } from './mesh'
import type { PreparedOverlay } from './overlay'
import {
  criarMalhaGl,
  criarRecursos,
  descartarMalhaGl,
  descartarRecursos,
  type GpuMesh,
  garantirLinhas,
  writeOverlay,
} from './resources'
import { MODE } from './shaders'
import type { SurfaceState, SurfaceView } from './state'

const COR_FUNDO = [0.027, 0.043, 0.078] as const
const COR_REFERENCIA = [0.42, 0.48, 0.58] as const
const COR_FIO = [0.24, 0.72, 0.8] as const

/** Longer than that a picture may not take while something moves: then a smaller one will do. */
const SLOW_MS = 60
/**
 * Applies to both sides, so a coarse picture has about 0.55 × 0.55 = 0.30 of the pixels.
 */
const COARSE = 0.55
/** Before anything was drawn. */
const MS_PER_INDEX = { card: 0, software: 5e-5 }

/** From the mesh's own millimetres to the picture. Null while there is nothing to show, or no room for it. */
export function mvpOf({ getState, area, camera, viewport }: SurfaceView): Float32Array | null {
  // The comparison is written as a negated "greater than" so that a NaN size also counts as no
  // room. The extent handed to the matrix is the diameter, 2 * raio, so a mesh with radius 90 is
  // framed as 180 wide.
  const { malha } = getState()
  if (!malha || !(area.largura > 0 && area.altura > 0)) return null
  const { center, raio } = malha
  const lying = viewport.getState().viewport
  return calcularMvp(camera.basis, center, 2 * raio, lying, area.largura, area.altura)
}

/** Draws the surface in one context, and gives the card what has changed since the last picture. */
export function createMeshDrawing(
  gl: WebGL2RenderingContext,
  view: SurfaceView,
  isMoving: () => boolean,
): Drawing {
  const resources = criarRecursos(gl)
  const { programa, uniformes: at, textura } = resources
  const pace = createPace(gl, gpuAbilities()?.software ? MS_PER_INDEX.software : MS_PER_INDEX.card)
  let main: GpuMesh | null = null
  let reference: GpuMesh | null = null
  /** What the card has. */
  let given: {
    malha?: PreparedSurface
    sobreposicao?: PreparedOverlay | null
    referencia?: PreparedSurface | null
    mapaCor?: ColormapName
  } = {}

  // Expects that a mesh exists. It returns the GPU mesh for the surface and leaves the one for the
  // reference in the closure, where draw picks it up. What is unchanged since the last picture
  // costs just a comparison.
  const upload = (malha: PreparedSurface, { sobreposicao, referencia, mapaCor }: SurfaceState) => {
    if (given.mapaCor !== mapaCor) escreverMapaCor(gl, textura, mapaCor)
    if (!main || given.malha !== malha) {
      if (main) descartarMalhaGl(gl, main)
      // Cleared before the new mesh is made: if that throws, main does not point at deleted
      // buffers, and the next picture tries again because main is null.
      main = null
      main = criarMalhaGl(gl, malha)
      // The new buffers carry no overlay yet. Forgetting the old one makes the comparison below
      // write it again, even when the overlay itself has not changed.
      given.sobreposicao = null
    }
    if (given.sobreposicao !== sobreposicao) writeOverlay(gl, main, sobreposicao)
    // Uploaded even while the reference is hidden, so showing it later needs no new transfer.
    const beneath = referencia?.malha ?? null
    if (given.referencia !== beneath) {
      if (reference) descartarMalhaGl(gl, reference)
      reference = null
      try {
        reference = beneath && criarMalhaGl(gl, beneath)
      } catch (error) {
        // A reference that does not fit must not cost the surface its picture. It is still entered
        // in the record below, so the failure is told once and not again with the next picture.
        tellFailure('superficie.referencia.titulo', error)
      }
    }
    given = { malha, sobreposicao, referencia: beneath, mapaCor }
    return main
  }

  // Sets just what differs between passes. The program, matrices, limits and colour map must be in
  // place before, and blending, offset and colour mask are whatever draw has set.
  const paint = (mesh: GpuMesh, modo: number, colour: readonly [number, number, number], opacity: number) => {
    gl.uniform1i(at.uModo, modo)
    gl.uniform3fv(at.uCorBase, colour)
    gl.uniform1f(at.uOpacidade, opacity)
    gl.bindVertexArray(mesh.vao)
    gl.drawElements(gl.TRIANGLES, mesh.nIndices, gl.UNSIGNED_INT, 0)
    gl.bindVertexArray(null)
  }

  const paintEdges = (mesh: GpuMesh, faces: Uint32Array) => {
    let edges: WebGLBuffer
    try {
      edges = garantirLinhas(gl, mesh, faces)
    } catch (error) {
      // Switching the wireframe off keeps the following pictures from failing in the same way. The
      // surface itself has been painted by now and stays.
      view.setState({ arame: false })
      return tellFailure('superficie.aparencia.arame', error)
    }
    gl.uniform1i(at.uModo, MODE.arame)
    gl.uniform3fv(at.uCorBase, COR_FIO)
    gl.bindVertexArray(mesh.vao)
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, edges)
    // A triangle has three corner indices but three edges with two ends each, so the count
    // doubles: 100 faces give 300 corner indices and 600 line indices.
    gl.drawElements(gl.LINES, 2 * faces.length, gl.UNSIGNED_INT, 0)
    // The element buffer binding belongs to the vertex array. The triangle indices have to be put
    // back while it is still bound, or the next paint would read line indices as triangles.
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, mesh.indices)
    gl.bindVertexArray(null)
  }

  return {
    draw() {
      const state = view.getState()
      const { malha, arame, opacidade } = state
      const mvp = mvpOf(view)
      if (!malha || !mvp) return
      const mesh = upload(malha, state)
      const beneath = state.mostrarReferencia ? reference : null
      // Edges take twice as many indices as the filled triangles, so together they make three
      // times. With 100,000 faces that is 300,000 filled, or 900,000 with the wireframe, plus
      // those of a visible reference.
      const indices = (arame ? 3 : 1) * mesh.nIndices + (beneath?.nIndices ?? 0)
      const isCoarse = isMoving() && indices > pace.within(SLOW_MS)
      const ratio = pixelRatio() * (isCoarse ? COARSE : 1)
      const { largura, altura } = view.area
      // Canvas sizes are whole numbers and at least 1. An area 800 wide at a pixel ratio of 2
      // gives 1600, or 880 when coarse.
      const [width, height] = [largura, altura].map((size) => Math.max(1, Math.round(size * ratio)))
      resizeCanvas(gl.canvas, width!, height!)

      gl.viewport(0, 0, width!, height!)
      // Both sides of a triangle are painted, so an open surface can also be seen from within.
      gl.disable(gl.CULL_FACE)
      gl.enable(gl.DEPTH_TEST)
      // Equal depth has to pass: a translucent surface is painted twice at the same depth, and
      // with a strict comparison the second pass would vanish.
      gl.depthFunc(gl.LEQUAL)
      gl.clearColor(...COR_FUNDO, 1)
      gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT)
      gl.useProgram(programa)
      // The true asks WebGL to transpose, as the matrix is stored row by row while GLSL expects
      // columns. The normal matrix below is handed over in the same way.
      gl.uniformMatrix4fv(at.uMvp, true, mvp)
      const lying = view.viewport.getState().viewport
      gl.uniformMatrix3fv(at.uMatNormal, true, calcularMatrizNormal(view.camera.basis, lying))
      gl.activeTexture(gl.TEXTURE0)
      gl.bindTexture(gl.TEXTURE_2D, textura)
      gl.uniform1i(at.uMapaCor, 0)
      gl.uniform1f(at.uLimInf, state.limInf)
      gl.uniform1f(at.uLimSup, state.limSup)
      gl.uniform1i(at.uInverter, Number(state.inverter))
      gl.uniform1f(at.uEspecular, state.especular)

      // Painted before the surface and fully opaque, since blending mixes the surface with the
      // colours that are already in the picture.
      if (beneath) paint(beneath, MODE.lisa, COR_REFERENCIA, 1)
      if (arame) {
        // The edges lie in front of the triangles that they bound.
        gl.enable(gl.POLYGON_OFFSET_FILL)
        gl.polygonOffset(1, 1)
      }
      const modo = modeOf(state.sobreposicao)
      if (opacidade < 0.999) {
        // Only its nearest layer is to shine through, in whatever order the triangles come.
        gl.colorMask(false, false, false, false)
        // This pass fills in depth alone. The next one then gets through just where a fragment is
        // the nearest, and blends that layer once over what lies behind.
        paint(mesh, modo, COR_SUPERFICIE, 1)
        gl.colorMask(true, true, true, true)
        gl.enable(gl.BLEND)
        gl.blendFunc(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA)
      }
      paint(mesh, modo, COR_SUPERFICIE, opacidade)
      // Context state outlives the picture. Without these two lines the next reference would be
      // painted with offset and blending still on.
      gl.disable(gl.POLYGON_OFFSET_FILL)
      gl.disable(gl.BLEND)
      if (arame) paintEdges(mesh, malha.faces)
      // Only whole pictures tell how long a whole one takes.
      if (!isCoarse) pace.follow(indices)
    },
    end() {
      pace.end()
      for (const mesh of [main, reference]) if (mesh) descartarMalhaGl(gl, mesh)
      descartarRecursos(resources)
    },
  }
}

/**
 * An overlay that is absent or does not match the mesh leaves the surface plain. One with its own
 * colours is shown as labels, any other as values on the colour map.
 */
function modeOf(overlay: PreparedOverlay | null): number {
  if (!overlay?.compativel) return MODE.lisa
  return overlay.cores ? MODE.rotulos : MODE.escalar
}
