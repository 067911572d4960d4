import { createStore, type StoreApi } from 'zustand'
import type { ColormapName } from '../../../shared/constants'
import { errorMessage, getColormap } from '../../shell'
import { type Camera, camDe } from '../gpu'
import { createMeshPainter, type Framing, type MeshPainter, packColour } from '../painted'
import { carregarBancada, type SourceBenchData } from './load'
import {
  type ColouredMap,
  colorirMapa,
  instanteMaisProximo,
  limitesDeCor,
  type ModoEscala,
  mapaNoInstante,
} from './series'

export const VELOCIDADES = [5, 10, 20, 40, 80]
const LIGHT = { ambient: 0.34, facing: 0.66 }
const RADIANS_PER_PIXEL = 0.008

export interface SourcesState {
  opening:
    | { state: 'loading' }
    | { state: 'failed'; reason: string }
    | { state: 'ready'; data: SourceBenchData }
  instante: number
  modoEscala: ModoEscala
  limiar: number
  mapaCor: ColormapName
  tocando: boolean
  velocidade: number
  zoom: number
  guinada: number
  inclinacao: number
  capEscopo: 'cerebro' | 'montagem'
  capFundo: 'branco' | 'transparente' | 'tela'
  capAmpliacao: number
  capEscala: boolean
  capProcedencia: boolean
  capLegenda: string
}

export interface Sources extends StoreApi<SourcesState> {
  path: string
  painter: MeshPainter | null
  /** Of the last painting. */
  coloured: ColouredMap | null
  camera: Camera
  /** How long painting another instant takes lately, and of how many of them that is known. */
  cost: { ms: number; instants: number }
  /** On the screen. */
  painted: number | null
  /** The box of the three pictures, for figures of their size. */
  stage: HTMLElement | null
}

export function createSources(path: string): Sources {
  const store = createStore<SourcesState>(() => ({
    opening: { state: 'loading' },
    ...{ instante: 0, modoEscala: 'fixa', limiar: 0.35, mapaCor: 'hot', tocando: false, velocidade: 10 },
    ...{ zoom: 1, guinada: -0.6, inclinacao: 0.35 },
    ...{ capEscopo: 'cerebro', capFundo: 'branco', capAmpliacao: 2 },
    ...{ capEscala: true, capProcedencia: true, capLegenda: '' },
  }))
  const camera = rotacao(-0.6, 0.35)
  return {
    ...store,
    path,
    painter: null,
    coloured: null,
    camera,
    cost: { ms: 0, instants: 0 },
    painted: null,
    stage: null,
  }
}

export async function carregar(sources: Sources, ended: AbortSignal): Promise<void> {
  sources.setState({ opening: { state: 'loading' } })
  try {
    const data = await carregarBancada(sources.path)
    if (ended.aborted) return
    sources.painter = createMeshPainter(data.malha, LIGHT)
    sources.setState({ opening: { state: 'ready', data }, instante: data.resumo.pico.instante })
  } catch (error) {
    if (!ended.aborted) sources.setState({ opening: { state: 'failed', reason: errorMessage(error) } })
  }
}

export function dataOf({ opening }: SourcesState): SourceBenchData {
  if (opening.state !== 'ready') throw new Error('The bench is not open.')
  return opening.data
}

export function irPara(sources: Sources, instante: number) {
  const { nInstantes } = dataOf(sources.getState()).serie
  sources.setState({ instante: Math.max(0, Math.min(nInstantes - 1, instante)) })
}

export function irAoTempo(sources: Sources, t: number) {
  irPara(sources, instanteMaisProximo(dataOf(sources.getState()).serie, t))
}

export function girar(sources: Sources, dx: number, dy: number) {
  sources.setState(({ guinada, inclinacao }) => ({
    guinada: guinada + RADIANS_PER_PIXEL * dx,
    inclinacao: Math.max(-1.5, Math.min(1.5, inclinacao + RADIANS_PER_PIXEL * dy)),
  }))
  const { guinada, inclinacao } = sources.getState()
  sources.camera = rotacao(guinada, inclinacao)
}

export function ampliar(sources: Sources, factor: number) {
  sources.setState(({ zoom }) => ({ zoom: Math.max(0.4, Math.min(4, zoom * factor)) }))
}

/** About the body's vertical axis, then about the screen's horizontal one. */
export function rotacao(guinada: number, inclinacao: number): Camera {
  const [cy, sy] = [Math.cos(guinada), Math.sin(guinada)]
  const [cp, sp] = [Math.cos(inclinacao), Math.sin(inclinacao)]
  return camDe([cy, 0, sy], [sp * sy, cp, -sp * cy], [-cp * sy, sp, cp * cy])
}

/** Pixels for a millimetre, in a picture of this size. */
export function scaleOf({ malha }: SourceBenchData, zoom: number, width: number, height: number): number {
  return (Math.min(width, height) / (2 * malha.raio * 1.08)) * zoom
}

const GREY = [57, 65, 79] as const

/** Paints the canvas on the screen, and remembers what another instant costs: turning the mesh costs more. */
export function mostrarMapa(sources: Sources, context: CanvasRenderingContext2D) {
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
  const data = dataOf(state)
  const { serie, malha } = data
  const { instante, modoEscala, limiar, mapaCor, zoom } = state
  const limits = limitesDeCor(serie, modoEscala, instante)
  const map = mapaNoInstante(serie, instante)
  const coloured = colorirMapa(map, limits, limiar, getColormap(mapaCor), sources.coloured)
  sources.coloured = coloured
  const framing: Framing = { width, height, scale: scaleOf(data, zoom, width, height) }
  // A map of other positions than the mesh has says nothing of its faces.
  const lit = map.length === malha.nVertices ? coloured : new Uint32Array(malha.nVertices)
  sources.painter!.paint(context, sources.camera, framing, background, (corners, light, out) =>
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
