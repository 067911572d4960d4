import { createStore, type StoreApi, useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { ColormapName } from '../../../shared/constants'
import { type Camera, camDe } from '../gpu'
import type { Background } from '../kit'
import { createMeshPainter, type MeshPainter } from '../painted'
import type { SourceBenchData } from './load'
import { type ColouredMap, instanteMaisProximo, limitesDeCor, type ScaleMode } from './series'

export const VELOCIDADES = [5, 10, 20, 40, 80]
const LIGHT = { ambient: 0.34, facing: 0.66 }
const RADIANS_PER_PIXEL = 0.008

export interface SourcesState {
  instante: number
  modoEscala: ScaleMode
  limiar: number
  mapaCor: ColormapName
  isPlaying: boolean
  speed: number
  zoom: number
  yaw: number
  inclinacao: number
  captureScope: 'cerebro' | 'montagem'
  capFundo: Background
  capAmpliacao: number
  capEscala: boolean
  capProcedencia: boolean
  capLegenda: string
}

export interface Sources extends StoreApi<SourcesState> {
  path: string
  data: SourceBenchData
  painter: MeshPainter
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

/** What each part of the bench is given. */
export interface SourcesProps {
  sources: Sources
}

export function createSources(path: string, data: SourceBenchData): Sources {
  const { instante } = data.resumo.pico
  const store = createStore<SourcesState>(() => ({
    instante,
    modoEscala: 'fixa',
    limiar: 0.35,
    mapaCor: 'hot',
    isPlaying: false,
    speed: 10,
    zoom: 1,
    yaw: -0.6,
    inclinacao: 0.35,
    captureScope: 'cerebro',
    capFundo: 'branco',
    capAmpliacao: 2,
    capEscala: true,
    capProcedencia: true,
    capLegenda: '',
  }))
  const camera = rotacao(-0.6, 0.35)
  return {
    ...store,
    path,
    data,
    painter: createMeshPainter(data.malha, LIGHT),
    coloured: null,
    camera,
    cost: { ms: 0, instants: 0 },
    painted: null,
    stage: null,
  }
}

/** Of the colours. While they are fixed, what shows them needn't be drawn at each instant. */
export function useLimits(sources: Sources) {
  return useStore(
    sources,
    useShallow(({ modoEscala, instante }) => limitesDeCor(sources.data.serie, modoEscala, instante)),
  )
}

export function irPara(sources: Sources, instante: number) {
  const { nInstantes } = sources.data.serie
  sources.setState({ instante: Math.max(0, Math.min(nInstantes - 1, instante)) })
}

export function goToTime(sources: Sources, t: number) {
  irPara(sources, instanteMaisProximo(sources.data.serie, t))
}

export function turn(sources: Sources, dx: number, dy: number) {
  sources.setState(({ yaw, inclinacao }) => ({
    yaw: yaw + RADIANS_PER_PIXEL * dx,
    inclinacao: Math.max(-1.5, Math.min(1.5, inclinacao + RADIANS_PER_PIXEL * dy)),
  }))
  const { yaw, inclinacao } = sources.getState()
  sources.camera = rotacao(yaw, inclinacao)
}

export function ampliar(sources: Sources, factor: number) {
  sources.setState(({ zoom }) => ({ zoom: Math.max(0.4, Math.min(4, zoom * factor)) }))
}

/** About the body's vertical axis, then about the screen's horizontal one. */
export function rotacao(yaw: number, inclinacao: number): Camera {
  const [cy, sy] = [Math.cos(yaw), Math.sin(yaw)]
  const [cp, sp] = [Math.cos(inclinacao), Math.sin(inclinacao)]
  return camDe([cy, 0, sy], [sp * sy, cp, -sp * cy], [-cp * sy, sp, cp * cy])
}
