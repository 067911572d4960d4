/*
 * Creates, fills and frees what one WebGL2 context needs to draw a volume: the program, a vertex
 * array, the uniform locations and five textures. A probe first tells whether the computer can do
 * it and how long a side may be. The textures start without content, and the write functions
 * upload into them later, each binding its texture to whichever unit is active. Volume values go
 * up as half floats where the card accepts them, otherwise as bytes.
 */
import type { Triple } from '../../../shared/imaging'
import { compileProgram, exigir, GpuFailure, gpuAbilities, wasTaken } from '../gpu'
import { rebaixarParaBytes } from './half'
import { FS_VOLUME, VS_VOLUME } from './shader'
import type { TransferTable, VolumeTexture } from './types'
import { LADO_MAXIMO } from './volume'

/**
 * The names must match the uniforms declared in the shader; they are also the keys of `uniformes`,
 * so a new uniform is entered here to be looked up.
 */
export const NOMES_UNIFORMES = [
  'uVolume',
  'uRotulos',
  'uTabela',
  'uCoresRotulo',
  'uBlocos',
  'uCamera',
  'uExtensao',
  'uMeia',
  'uDeslocamento',
  'uCaixaMin',
  'uCaixaMax',
  'uJanela',
  'uPasso',
  'uPassoRef',
  'uMaxPassos',
  'uModo',
  'uCorNoExtremo',
  'uIluminar',
  'uLuz',
  'uPassoTex',
  'uGradEscala',
  'uAmbiente',
  'uDifusa',
  'uEspecular',
  'uBrilho',
  'uUsarRotulos',
  'uOpacidadeRotulo',
  'uGanho',
] as const

/** What one context holds of a volume. */
export interface VolumeGpuResources {
  gl: WebGL2RenderingContext
  programa: WebGLProgram
  vao: WebGLVertexArrayObject
  /**
   * Null where the program has no active uniform of that name; WebGL ignores values set at a null
   * location.
   */
  uniformes: Record<(typeof NOMES_UNIFORMES)[number], WebGLUniformLocation | null>
  texVolume: WebGLTexture
  texRotulos: WebGLTexture
  texTabela: WebGLTexture
  texCoresRotulo: WebGLTexture
  /** For each block of texels what can at most be seen in it. */
  texBlocks: WebGLTexture
}

export interface VolumeGpuCapability {
  ok: boolean
  motivo: 'volume3d.erro.sem_webgl2' | 'volume3d.erro.sem_textura3d' | null
  ladoMaximo: number
}

/** Whether this computer can draw volumes. */
export function sondarCapacidade(): VolumeGpuCapability {
  const abilities = gpuAbilities()
  if (!abilities) return { ok: false, motivo: 'volume3d.erro.sem_webgl2', ladoMaximo: 0 }
  const ladoMaximo = Math.min(abilities.max3dSide, LADO_MAXIMO)
  // A limit under 16 texels a side counts as no 3D textures at all.
  if (ladoMaximo < 16) return { ok: false, motivo: 'volume3d.erro.sem_textura3d', ladoMaximo: 0 }
  return { ok: true, motivo: null, ladoMaximo }
}

/**
 * Values and the transfer table are interpolated between texels. Labels, their colours and the
 * blocks must not be: halfway between labels 1 and 3 would read as label 2, another segment.
 */
export function criarRecursos(gl: WebGL2RenderingContext): VolumeGpuResources {
  const programa = compileProgram(gl, 'VolumeRender', VS_VOLUME, FS_VOLUME)
  const locations = NOMES_UNIFORMES.map((name) => [name, gl.getUniformLocation(programa, name)])
  return {
    gl,
    programa,
    vao: exigir(gl.createVertexArray(), 'objeto_vertices'),
    uniformes: Object.fromEntries(locations),
    texVolume: createTexture(gl, gl.TEXTURE_3D, gl.LINEAR),
    texRotulos: createTexture(gl, gl.TEXTURE_3D, gl.NEAREST),
    texTabela: createTexture(gl, gl.TEXTURE_2D, gl.LINEAR),
    texCoresRotulo: createTexture(gl, gl.TEXTURE_2D, gl.NEAREST),
    texBlocks: createTexture(gl, gl.TEXTURE_3D, gl.NEAREST),
  }
}

function createTexture(gl: WebGL2RenderingContext, target: GLenum, filter: GLenum): WebGLTexture {
  const texture = exigir(gl.createTexture(), 'textura')
  gl.bindTexture(target, texture)
  // The default filter for shrinking expects mipmaps, and without them the texture would read as
  // black.
  gl.texParameteri(target, gl.TEXTURE_MIN_FILTER, filter)
  gl.texParameteri(target, gl.TEXTURE_MAG_FILTER, filter)
  for (const way of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R]) {
    gl.texParameteri(target, way, gl.CLAMP_TO_EDGE)
  }
  return texture
}

/** Four bytes for each colour. */
export function escreverTabela2d(gl: WebGL2RenderingContext, texture: WebGLTexture, table: TransferTable) {
  gl.bindTexture(gl.TEXTURE_2D, texture)
  gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1)
  // One row with a texel for every four bytes: 1024 bytes give a width of 256.
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, table.length / 4, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, table)
}

/** Answers whether the card keeps half floats: some take bytes only. */
export function escreverVolume3d(
  gl: WebGL2RenderingContext,
  texture: WebGLTexture,
  { dados, grade }: Pick<VolumeTexture, 'dados' | 'grade'>,
): boolean {
  if (dados instanceof Uint16Array) {
    gl.bindTexture(gl.TEXTURE_3D, texture)
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1)
    const half = () => gl.texImage3D(gl.TEXTURE_3D, 0, gl.R16F, ...grade, 0, gl.RED, gl.HALF_FLOAT, dados)
    // A refused upload falls through to bytes, which have 256 steps: the half float 0x3800, which
    // is 0.5, becomes 128. False is also the answer when the data were bytes from the start.
    if (wasTaken(gl, half)) return true
  }
  writeBytes(gl, texture, dados instanceof Uint16Array ? rebaixarParaBytes(dados) : dados, grade)
  return false
}

export function escreverRotulos3d(
  gl: WebGL2RenderingContext,
  texture: WebGLTexture,
  { rotulos, grade }: Pick<VolumeTexture, 'rotulos' | 'grade'>,
) {
  // Without labels one texel of 0 replaces what the texture held, so that it stays complete for
  // the sampler.
  if (rotulos) writeBytes(gl, texture, rotulos, grade)
  else writeBytes(gl, texture, new Uint8Array(1), [1, 1, 1])
}

export function writeBytes(
  gl: WebGL2RenderingContext,
  texture: WebGLTexture,
  bytes: Uint8Array,
  size: Triple,
) {
  gl.bindTexture(gl.TEXTURE_3D, texture)
  // Rows follow each other without padding. At the default alignment of 4, a row of 13 bytes would
  // be read as 16 and the picture would shear or the upload fail.
  gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1)
  const upload = () => gl.texImage3D(gl.TEXTURE_3D, 0, gl.R8, ...size, 0, gl.RED, gl.UNSIGNED_BYTE, bytes)
  if (!wasTaken(gl, upload)) throw new GpuFailure('textura')
}

export function descartarRecursos(resources: VolumeGpuResources) {
  const { gl, programa, vao, texVolume, texRotulos, texTabela, texCoresRotulo, texBlocks } = resources
  // A lost context has already taken its objects with it.
  if (gl.isContextLost()) return
  for (const texture of [texVolume, texRotulos, texTabela, texCoresRotulo, texBlocks])
    gl.deleteTexture(texture)
  gl.deleteVertexArray(vao)
  gl.deleteProgram(programa)
}
