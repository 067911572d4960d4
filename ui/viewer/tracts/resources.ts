/*
 * Makes and frees what one WebGL2 context holds for the streamlines. criarRecursos comes first and
 * settles the motor, on which criarGeometria depends: ribbons take two vertices per point, plain
 * lines one. The geometry's scalar and index buffers start empty and are filled afterwards, as
 * often as needed, without touching the positions. Geometry and resources are freed separately,
 * each with its own function.
 */
import { compileProgram, exigir, storeBuffer } from '../gpu'
import { expandirFita, type StreamlineBuffers } from '../streamlines'
import { FS_LINHA, fsFita, VS_FITA, VS_LINHA } from './shaders'

/** What draws: lit ribbons with or without halos, plain lines, or nothing. */
export type Motor = 'indefinido' | 'fita-halo' | 'fita' | 'linha' | 'sem-webgl'

/**
 * The list serves every program. A name that the chosen one lacks, such as `uMeiaLarg` with plain
 * lines, gets a null location, and WebGL ignores writes to that.
 */
const UNIFORMS = [
  'uMvp',
  'uMatNormal',
  'uArea',
  'uMeiaLarg',
  'uMapaCor',
  'uLimInf',
  'uLimSup',
  'uModo',
  'uIluminar',
  'uCorUniforme',
  'uFundo',
  'uNucleo',
  'uProfHalo',
  'uBrilho',
] as const

/** What one context holds, whatever it draws. */
export interface TractGpuResources {
  gl: WebGL2RenderingContext
  programa: WebGLProgram
  motor: Motor
  /** The widths in which the card draws plain lines. */
  faixaLinha: [min: number, max: number]
  uniformes: Record<(typeof UNIFORMS)[number], WebGLUniformLocation | null>
  textura: WebGLTexture
}

/** The streamlines on the card. */
export interface TractGpuGeometry {
  vao: WebGLVertexArrayObject
  /**
   * In the order of their attribute locations, without the scalars. Its length is therefore the
   * location of the scalars.
   */
  buffers: WebGLBuffer[]
  /** The last of them. */
  scalars: WebGLBuffer
  /** Which vertices are drawn, and in which order. */
  whole: WebGLBuffer
  /** The same of some streamlines only, for pictures that must come quickly. */
  sample: WebGLBuffer
  verticesPorPonto: 1 | 2
}

/** The best program that the card and its driver take. */
export function criarRecursos(gl: WebGL2RenderingContext): TractGpuResources {
  // Asking for the extension also switches it on, which the shader's own #extension line relies
  // on.
  const conservative = gl.getExtension('EXT_conservative_depth') !== null
  // From the best to the plainest; the first that compiles is taken. Both halo programs bear the
  // same motor name, as they differ only in what they promise about depth.
  const tiers = [
    ...(conservative ? [['fita-halo', VS_FITA, fsFita(true, true)] as const] : []),
    ['fita-halo', VS_FITA, fsFita(true, false)],
    ['fita', VS_FITA, fsFita(false, false)],
    ['linha', VS_LINHA, FS_LINHA],
  ] as const
  let refusal: unknown
  for (const [motor, vertex, fragment] of tiers) {
    let programa: WebGLProgram
    try {
      programa = compileProgram(gl, 'TractViewer', vertex, fragment)
    } catch (error) {
      refusal = error
      continue
    }
    const locations = UNIFORMS.map((name) => [name, gl.getUniformLocation(programa, name)])
    const textura = exigir(gl.createTexture(), 'textura')
    // A lost context answers null. Width 1 is then assumed, which every implementation must
    // support.
    const range = gl.getParameter(gl.ALIASED_LINE_WIDTH_RANGE) as ArrayLike<number> | null
    return {
      gl,
      programa,
      motor,
      uniformes: Object.fromEntries(locations),
      textura,
      faixaLinha: range?.length === 2 ? [range[0]!, range[1]!] : [1, 1],
    }
  }
  // Reached only when every tier failed. The error is that of the last one, the plain lines.
  throw refusal
}

/** Gives the card the places, directions and colours. What is made for that is not kept. */
export function criarGeometria({ gl, motor }: TractGpuResources, lines: StreamlineBuffers): TractGpuGeometry {
  const vao = exigir(gl.createVertexArray(), 'objeto_vertices')
  const make = () => exigir(gl.createBuffer(), 'buffer')
  const buffers: WebGLBuffer[] = []
  // Must be bound before the attributes are set up, since the vertex array records their pointers
  // and whether they are enabled.
  gl.bindVertexArray(vao)
  const attribute = (data: Float32Array | Int8Array | Uint8Array, size: number, type: GLenum) => {
    const buffer = make()
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer)
    storeBuffer(gl, gl.ARRAY_BUFFER, data)
    // The length before the push is the location: 0 for the first call, 1 for the second. The
    // order of the calls below must therefore match the layout numbers in the shaders.
    gl.enableVertexAttribArray(buffers.length)
    // Whatever is not float is normalised: a colour byte of 255 arrives as 1.0, a signed byte of
    // -127 as -1.0.
    gl.vertexAttribPointer(buffers.length, size, type, type !== gl.FLOAT, 0, 0)
    buffers.push(buffer)
  }
  const isRibbon = motor !== 'linha'
  if (isRibbon) {
    const ribbon = expandirFita(lines)
    attribute(ribbon.posicoes, 3, gl.FLOAT)
    attribute(ribbon.tangenteLado, 4, gl.BYTE)
    attribute(ribbon.cores, 4, gl.UNSIGNED_BYTE)
  } else {
    attribute(lines.posicoes, 3, gl.FLOAT)
    attribute(lines.cores, 3, gl.UNSIGNED_BYTE)
  }
  gl.bindVertexArray(null)
  const verticesPorPonto = isRibbon ? 2 : 1
  return { vao, buffers, scalars: make(), whole: make(), sample: make(), verticesPorPonto }
}

/** Beside the places, which stay. */
export function writeScalars(gl: WebGL2RenderingContext, geometry: TractGpuGeometry, values?: Float32Array) {
  const { vao, buffers, scalars, verticesPorPonto } = geometry
  const place = buffers.length
  gl.bindVertexArray(vao)
  if (values) {
    const each = new Float32Array(values.length * verticesPorPonto)
    // Both vertices of a ribbon point get its value: 5, 7 becomes 5, 5, 7, 7, as i >> 1 runs 0, 0,
    // 1, 1.
    for (let i = 0; i < each.length; i++) each[i] = values[verticesPorPonto === 2 ? i >> 1 : i]!
    gl.bindBuffer(gl.ARRAY_BUFFER, scalars)
    storeBuffer(gl, gl.ARRAY_BUFFER, each)
    gl.enableVertexAttribArray(place)
    gl.vertexAttribPointer(place, 1, gl.FLOAT, false, 0, 0)
  } else {
    // Otherwise a draw would still read the old or empty buffer. The vertex array remembers that
    // the attribute is off, while the constant 0 belongs to the context.
    gl.disableVertexAttribArray(place)
    gl.vertexAttrib1f(place, 0)
  }
  gl.bindVertexArray(null)
}

/**
 * The vertex array also remembers its index buffer, so the one written last stays bound to it.
 * Drawing with the other one needs a bind first.
 */
export function writeIndices(
  gl: WebGL2RenderingContext,
  { vao }: TractGpuGeometry,
  buffer: WebGLBuffer,
  indices: Uint32Array,
) {
  gl.bindVertexArray(vao)
  gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, buffer)
  storeBuffer(gl, gl.ELEMENT_ARRAY_BUFFER, indices, gl.DYNAMIC_DRAW)
  gl.bindVertexArray(null)
}

export function descartarGeometria(gl: WebGL2RenderingContext, geometry: TractGpuGeometry) {
  // The objects went with the context, so there is nothing left to delete.
  if (gl.isContextLost()) return
  const { vao, buffers, scalars, whole, sample } = geometry
  for (const buffer of [...buffers, scalars, whole, sample]) gl.deleteBuffer(buffer)
  gl.deleteVertexArray(vao)
}

export function descartarRecursos({ gl, programa, textura }: TractGpuResources) {
  if (gl.isContextLost()) return
  gl.deleteTexture(textura)
  gl.deleteProgram(programa)
}
