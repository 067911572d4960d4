import { createStore, type StoreApi } from 'zustand'
import type { Triple } from '../../../shared/imaging'
import { api, siblingPath, unwrap } from '../../shell'
import type { StandardView } from '../gpu'
import { type BenchMesh, prepararMalha } from '../painted'
import { ANGLES, type Angles, anglesTowards, clampElevation } from './camera'
import { type ElectrodePosition, type ElectrodeSheet, lerFichaDeEletrodos } from './sheet'

export const ARQUIVO_FICHA = 'eletrodos.json'
const SHEET_BYTES = 4_000_000

export interface Head {
  malha: BenchMesh
  ficha: ElectrodeSheet | null
}

interface ElectrodesState {
  angles: Angles
  zoom: number
  rotulos: boolean
  mostrarMarcos: boolean
  /** From this distance to the scalp on, in mm, an electrode is red. */
  corte: number
  selected: ElectrodePosition | null
}

/** A head, and the electrodes on it. */
export interface Electrodes extends StoreApi<ElectrodesState>, Head {
  path: string
  /** With the landmarks. */
  positions: ElectrodePosition[]
  electrodes: ElectrodePosition[]
  headCentre: Triple
  /** On the screen, for the figure. */
  canvas: HTMLCanvasElement | null
}

export async function carregarBancada(path: string): Promise<Head> {
  const malha = prepararMalha(unwrap(await api.img.surface(path)))
  const text = await api.fs.readText(siblingPath(path, ARQUIVO_FICHA), SHEET_BYTES)
  try {
    return {
      malha,
      ficha: text.ok ? lerFichaDeEletrodos(JSON.parse(text.data.replace(/^\uFEFF/, ''))) : null,
    }
  } catch {
    // The bench says that there is no usable one.
    return { malha, ficha: null }
  }
}

export function createElectrodes(path: string, { malha, ficha }: Head): Electrodes {
  const store = createStore<ElectrodesState>(() => ({
    angles: ANGLES.esquerda,
    zoom: 1,
    rotulos: true,
    mostrarMarcos: true,
    corte: 10,
    selected: null,
  }))
  const positions = ficha?.posicoes ?? []
  const electrodes = positions.filter(({ papel }) => papel === 'eletrodo')
  const headCentre = ficha?.centro ?? malha.centro
  return { ...store, path, malha, ficha, positions, electrodes, headCentre, canvas: null }
}

export function aplicarVista(bench: Electrodes, vista: StandardView) {
  bench.setState({ angles: ANGLES[vista] })
}

/** In radians: around the head, and upwards. */
export function turn(bench: Electrodes, around: number, up: number) {
  bench.setState(({ angles: { azimute, elevacao } }) => ({
    angles: { azimute: azimute + around, elevacao: clampElevation(elevacao + up) },
  }))
}

export function zoomBy(bench: Electrodes, factor: number) {
  bench.setState(({ zoom }) => ({ zoom: Math.max(0.4, Math.min(6, zoom * factor)) }))
}

/** Selects it, and turns it to the viewer. */
export function lookAt(bench: Electrodes, selected: ElectrodePosition) {
  bench.setState(({ angles }) => ({ selected, angles: anglesTowards(selected, bench.headCentre) ?? angles }))
}
