/*
 * Draws the surface on a plain canvas in two steps. The vertices are first projected into a square
 * picture kept off the page, which is redone only when the colours or the camera's turn change;
 * each frame then places that picture by the viewport, so moving and zooming cost no new
 * projection.
 */
import { getColormap } from '../../shell'
import type { Camera } from '../gpu'
import { aplicarTransformacao, createPainter, type Painter } from '../kit'
import { coresCpuPorVertice, criarProjecaoCpu, LADO_PROJECAO_2D, rasterizarCpu } from './splats'
import type { SurfaceState, SurfaceView } from './state'

const BACKGROUND = '#070b14'

/** What the vertices' colours are made of. */
const COLOURED = [
  'malha',
  'sobreposicao',
  'mapaCor',
  'limInf',
  'limSup',
  'inverter',
] as const satisfies (keyof SurfaceState)[]

/** Draws the surface without the graphics card. Null when the browser gives it no canvas either. */
export function createSoftwareDrawing(
  view: SurfaceView,
  parent: HTMLElement,
  onFrame: () => void,
): Painter | null {
  const canvas = document.createElement('canvas')
  if (!canvas.getContext('2d')) return null
  const picture = document.createElement('canvas')
  picture.width = picture.height = LADO_PROJECAO_2D
  const projection = criarProjecaoCpu()
  let colours: Uint32Array = new Uint32Array()
  let coloured: SurfaceState | null = null
  let turned: Camera | null = null

  const project = (state: SurfaceState) => {
    const { malha, sobreposicao, mapaCor } = state
    // Compared by identity, so a changed map or mesh must arrive as a new object.
    const isColoured = coloured !== null && COLOURED.every((key) => state[key] === coloured![key])
    const { basis } = view.camera
    // The basis is compared by identity too: one altered in place would leave the old picture
    // standing.
    if (!malha || (isColoured && turned === basis)) return
    // Turning alone keeps the colours and repeats only the projection.
    if (!isColoured) {
      colours = coresCpuPorVertice(malha.vertexCount, sobreposicao, {
        ...state,
        colormap: getColormap(mapaCor),
      })
    }
    coloured = state
    turned = basis
    rasterizarCpu(projection, malha, basis, colours)
    picture.getContext('2d')?.putImageData(projection.imagem, 0, 0)
  }

  parent.prepend(canvas)
  const painter = createPainter(canvas, (context, width, height) => {
    const state = view.getState()
    const { malha } = state
    if (!malha) return
    // Before the projection, because it may turn the camera, and this frame should already show
    // that.
    onFrame()
    project(state)
    context.fillStyle = BACKGROUND
    context.fillRect(0, 0, width, height)
    aplicarTransformacao(context, view.viewport.getState().viewport, width, height)
    context.imageSmoothingEnabled = false
    // The picture spans one diameter about the origin: with a raio of 80, it runs from −80 to 80
    // and has 4 pixels a unit.
    context.drawImage(picture, -malha.raio, -malha.raio, 2 * malha.raio, 2 * malha.raio)
  })
  return {
    request: painter.request,
    stop() {
      painter.stop()
      canvas.remove()
    },
  }
}
