import type { Triple } from '../../../shared/imaging'
import { type Camera, calcularMatrizNormal, calcularMvp } from '../gpu'
import type { ViewportState } from '../kit'
import type { TractGpuResources } from './resources'
import { NUCLEO_PADRAO } from './shaders'

/** The background, and of halos their colour: red, green, blue and how opaque it is. */
export type Ground = readonly [number, number, number, number]
export const COR_FUNDO: Ground = [0.027, 0.043, 0.078, 1]
const COR_CONTEXTO: Triple = [0.24, 0.27, 0.33]
const UNIFORM_COLOUR: Triple = [0.86, 0.88, 0.94]
const SHINE = 0.35
/** Of the streamlines' radius: this much room remains around them. */
const DEPTH = 2.2
/** How much deeper a halo's edge lies than its streamline, as a share of all that can be drawn. */
const HALO_DEPTH = 0.04

/** What a picture shows, and how. Sizes are layout pixels. */
export interface TractDrawParams {
  largura: number
  altura: number
  viewport: ViewportState
  rotacao: Camera
  centro: Triple
  raio: number
  /** By direction, by the scalar of each point, or in one colour. */
  modo: 0 | 1 | 2
  limInf: number
  limSup: number
  espessura: number
  halo: boolean
  forcaHalo: number
  iluminar: boolean
  fundo: Ground
}

export function mvpOf({ rotacao, centro, raio, viewport, largura, altura }: TractDrawParams): Float32Array {
  return calcularMvp(rotacao, centro, DEPTH * raio, viewport, largura, altura)
}

/** Readies the context for a picture of `width` by `height` pixels. */
export function beginFrame(
  { gl, programa, uniformes: at, textura, motor, faixaLinha }: TractGpuResources,
  params: TractDrawParams,
  ratio: number,
  { width, height }: { width: number; height: number } = gl.canvas,
) {
  const { rotacao, viewport, fundo, halo, espessura } = params
  gl.viewport(0, 0, width, height)
  gl.disable(gl.CULL_FACE)
  gl.disable(gl.BLEND)
  gl.enable(gl.DEPTH_TEST)
  gl.depthFunc(gl.LEQUAL)
  gl.useProgram(programa)
  gl.uniformMatrix4fv(at.uMvp, true, mvpOf(params))
  gl.activeTexture(gl.TEXTURE0)
  gl.bindTexture(gl.TEXTURE_2D, textura)
  gl.uniform1i(at.uMapaCor, 0)
  gl.uniform1f(at.uLimInf, params.limInf)
  gl.uniform1f(at.uLimSup, params.limSup)
  if (motor === 'linha') return gl.lineWidth(Math.max(faixaLinha[0], Math.min(faixaLinha[1], espessura)))

  const widening = halo && motor === 'fita-halo' ? 1 / NUCLEO_PADRAO : 1
  gl.uniformMatrix3fv(at.uMatNormal, true, calcularMatrizNormal(rotacao, viewport))
  gl.uniform2f(at.uArea, width, height)
  gl.uniform1f(at.uMeiaLarg, (espessura * ratio * widening) / 2)
  gl.uniform1f(at.uBrilho, SHINE)
  gl.uniform4fv(at.uFundo, fundo)
  // No side of a ribbon lies farther out than 1.
  gl.uniform1f(at.uNucleo, halo ? NUCLEO_PADRAO : 1.1)
}

export function clearFrame({ gl }: TractGpuResources, { fundo }: TractDrawParams) {
  gl.clearColor(...fundo)
  gl.clearDepth(1)
  gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT)
}

/**
 * The chosen streamlines take the nearer half of all depths and the others the farther one, so that none of them is
 * ever hidden among the others, in whatever order they are drawn.
 */
export function beginPass(
  { gl, uniformes: at }: TractGpuResources,
  params: TractDrawParams,
  pass: 'todos' | 'escolhidos' | 'contexto',
) {
  const isContext = pass === 'contexto'
  const depths = { todos: [0, 1], escolhidos: [0, 0.5], contexto: [0.5, 1] } as const
  const [near, far] = depths[pass]
  gl.depthRange(near, far)
  gl.uniform1f(at.uProfHalo, params.forcaHalo * HALO_DEPTH * (far - near))
  gl.uniform1i(at.uModo, isContext ? 2 : params.modo)
  gl.uniform3fv(at.uCorUniforme, isContext ? COR_CONTEXTO : UNIFORM_COLOUR)
  gl.uniform1i(at.uIluminar, Number(params.iluminar && !isContext))
}
