import type { Triple } from '../../../shared/imaging'
import type { Camera } from '../gpu'
import { pixelRatio } from '../kit'
import type { VolumeGpuResources } from './resources'
import { MAX_PASSOS_SHADER } from './shader'
import type { Solid } from './state'
import type { NormalizedWindow, RenderMode, VolumeTexture } from './types'

type FromTexture = Pick<VolumeTexture, 'extensao' | 'voxel' | 'grade' | 'diagonal'>
type FromSolid = Pick<
  Solid,
  | 'zoom'
  | 'deslocamento'
  | 'modo'
  | 'corNoExtremo'
  | 'iluminar'
  | 'ambiente'
  | 'difusa'
  | 'especular'
  | 'brilho'
  | 'opacidadeRotulo'
  | 'ganho'
>

/** What a picture shows, and how. */
export interface VolumeDrawParams extends FromTexture, FromSolid {
  /** In layout pixels. */
  largura: number
  altura: number
  /** What clip planes leave of it, from 0 to 1. */
  caixaMin: Triple
  caixaMax: Triple
  janelaNorm: NormalizedWindow
  /** In mm. Opacities are meant for the reference step. */
  passo: number
  passoRef: number
  usarRotulos: boolean
}

export interface Frame {
  width: number
  height: number
  stepMm: number
}

const ESCALA_INTERACAO = 0.55
const FATOR_PASSO_INTERACAO = 2.4
const MODO_NUMERO: Record<RenderMode, number> = { composicao: 0, mip: 1, minip: 2 }

/** While something moves the picture is coarser. */
export function frameOf({ largura, altura, diagonal, passo }: VolumeDrawParams, moving: boolean): Frame {
  const ratio = pixelRatio() * (moving ? ESCALA_INTERACAO : 1)
  return {
    width: Math.max(1, Math.round(largura * ratio)),
    height: Math.max(1, Math.round(altura * ratio)),
    // Some samples are left over for where a ray begins.
    stepMm: Math.max(0.001, diagonal / (MAX_PASSOS_SHADER - 4), passo * (moving ? FATOR_PASSO_INTERACAO : 1)),
  }
}

/** Half of what the picture shows, in mm: across and upwards. */
export function halfView({
  largura,
  altura,
  diagonal,
  zoom,
}: Pick<VolumeDrawParams, 'largura' | 'altura' | 'diagonal' | 'zoom'>): [number, number] {
  const shorter = diagonal / 2 / zoom
  const aspect = largura / altura
  return aspect >= 1 ? [shorter * aspect, shorter] : [shorter, shorter / aspect]
}

/** Paints into what is bound: the scissor's part of it. */
export function paintVolume(
  resources: VolumeGpuResources,
  params: VolumeDrawParams,
  camera: Camera,
  { width, height, stepMm }: Frame,
) {
  const { gl, programa, vao, uniformes: at } = resources
  gl.viewport(0, 0, width, height)
  gl.disable(gl.DEPTH_TEST)
  gl.disable(gl.BLEND)
  gl.disable(gl.CULL_FACE)
  gl.useProgram(programa)
  gl.bindVertexArray(vao)
  const textures = [
    [gl.TEXTURE_3D, resources.texVolume, at.uVolume],
    [gl.TEXTURE_3D, resources.texRotulos, at.uRotulos],
    [gl.TEXTURE_2D, resources.texTabela, at.uTabela],
    [gl.TEXTURE_2D, resources.texCoresRotulo, at.uCoresRotulo],
    [gl.TEXTURE_3D, resources.texBlocks, at.uBlocos],
  ] as const
  for (const [unit, [target, texture, uniform]] of textures.entries()) {
    gl.activeTexture(gl.TEXTURE0 + unit)
    gl.bindTexture(target, texture)
    gl.uniform1i(uniform, unit)
  }
  gl.activeTexture(gl.TEXTURE0)

  const { grade, voxel, janelaNorm, deslocamento } = params
  gl.uniformMatrix3fv(at.uCamera, false, camera)
  gl.uniform3fv(at.uExtensao, params.extensao)
  gl.uniform2fv(at.uMeia, halfView(params))
  gl.uniform2f(at.uDeslocamento, deslocamento.x, deslocamento.y)
  gl.uniform3fv(at.uCaixaMin, params.caixaMin)
  gl.uniform3fv(at.uCaixaMax, params.caixaMax)
  gl.uniform2f(at.uJanela, janelaNorm.baixo, janelaNorm.alto)
  gl.uniform1f(at.uPasso, stepMm)
  gl.uniform1f(at.uPassoRef, params.passoRef)
  const samples = Math.ceil(params.diagonal / stepMm) + 4
  gl.uniform1i(at.uMaxPassos, Math.max(2, Math.min(MAX_PASSOS_SHADER, samples)))
  gl.uniform1i(at.uModo, MODO_NUMERO[params.modo])
  gl.uniform1i(at.uCorNoExtremo, Number(params.corNoExtremo))
  gl.uniform1i(at.uIluminar, Number(params.iluminar))
  // From the upper left, towards the viewer; it stays there while the volume turns.
  gl.uniform3fv(
    at.uLuz,
    [0, 1, 2].map((axis) => -0.4 * camera[axis]! + 0.5 * camera[3 + axis]! + camera[6 + axis]!),
  )
  gl.uniform3fv(
    at.uPassoTex,
    grade.map((count) => 1 / count),
  )
  gl.uniform3fv(
    at.uGradEscala,
    voxel.map((mm) => 1 / (2 * mm)),
  )
  gl.uniform1f(at.uAmbiente, params.ambiente)
  gl.uniform1f(at.uDifusa, params.difusa)
  gl.uniform1f(at.uEspecular, params.especular)
  gl.uniform1f(at.uBrilho, params.brilho)
  gl.uniform1i(at.uUsarRotulos, Number(params.usarRotulos))
  gl.uniform1f(at.uOpacidadeRotulo, params.opacidadeRotulo)
  gl.uniform1f(at.uGanho, params.ganho)
  gl.drawArrays(gl.TRIANGLES, 0, 3)
  gl.bindVertexArray(null)
}

/** The mean side of a texel, in mm. */
export function referenceStep(voxel: VolumeTexture['voxel']): number {
  return Math.max(0.001, (voxel[0] + voxel[1] + voxel[2]) / 3)
}
