import { getColormap } from '../../shell'
import { type Framing, packColour } from '../painted'
import { type ColouredMap, colorirMapa, limitesDeCor, mapaNoInstante } from './series'
import type { Sources } from './state'

/** Pixels for a millimetre, in a picture of this size. */
export function scaleOf({ data }: Sources, zoom: number, width: number, height: number): number {
  return (Math.min(width, height) / (2 * data.malha.raio * 1.08)) * zoom
}

const GREY = [57, 65, 79] as const

/** Paints the canvas on the screen, and remembers what another instant costs: turning the mesh costs more. */
export function showMap(sources: Sources, context: CanvasRenderingContext2D) {
  const begun = performance.now()
  const { width, height } = context.canvas
  // The mesh is painted pixel by pixel, as many as the canvas has.
  context.setTransform(1, 0, 0, 1, 0, 0)
  desenharMapa(sources, context, width, height, null)
  const { instante } = sources.getState()
  if (sources.painted !== null && sources.painted !== instante) {
    const { cost } = sources
    cost.instants++
    cost.ms += (performance.now() - begun - cost.ms) / Math.min(cost.instants, 30)
  }
  sources.painted = instante
}

/** Paints the map of the instant, in pixels of the canvas, over `background`. */
export function desenharMapa(
  sources: Sources,
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  background: string | null,
) {
  const state = sources.getState()
  const { serie, malha } = sources.data
  const { instante, modoEscala, limiar, mapaCor, zoom } = state
  const limits = limitesDeCor(serie, modoEscala, instante)
  const map = mapaNoInstante(serie, instante)
  const coloured = colorirMapa(map, limits, limiar, getColormap(mapaCor), sources.coloured)
  sources.coloured = coloured
  const framing: Framing = { width, height, scale: scaleOf(sources, zoom, width, height) }
  // A map of other positions than the mesh has says nothing of its faces.
  const lit = map.length === malha.nVertices ? coloured : new Uint32Array(malha.nVertices)
  sources.painter.paint(context, sources.camera, framing, background, (corners, light, out) =>
    colourFaces(corners, light, lit, out),
  )
}

/** Gives each face the mean of its lit corners, or grey. Without branches for each corner: that takes half as long. */
function colourFaces(corners: Uint32Array, light: Float32Array, lit: ColouredMap, out: Uint32Array) {
  for (let i = 0; i < out.length; i++) {
    const a = lit[corners[3 * i]!]!
    const b = lit[corners[3 * i + 1]!]!
    const c = lit[corners[3 * i + 2]!]!
    // Two channels are added at once, 16 bits apart. Only lit corners have an alpha, of 255.
    const redAndBlue = (a & 0xff00ff) + (b & 0xff00ff) + (c & 0xff00ff)
    const greenAndAlpha = ((a >>> 8) & 0xff00ff) + ((b >>> 8) & 0xff00ff) + ((c >>> 8) & 0xff00ff)
    const alpha = greenAndAlpha >>> 16
    const part = alpha ? (255 * light[i]!) / alpha : light[i]!
    out[i] = alpha
      ? packColour((redAndBlue & 0xffff) * part, (greenAndAlpha & 0xffff) * part, (redAndBlue >>> 16) * part)
      : packColour(GREY[0] * part, GREY[1] * part, GREY[2] * part)
  }
}
