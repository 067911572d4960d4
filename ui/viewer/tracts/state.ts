import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import type { ColormapName } from '../../../shared/constants'
import type { TextKey } from '../../../shared/i18n'
import type { TractInfo, Tractogram } from '../../../shared/imaging'
import { COLORMAP_NAMES, useStore as useShell } from '../../shell'
import { createPose, type Drawing, fitBody, MATRIZ_VISTA, type Pose, type StandardView } from '../gpu'
import type { Background, LiveMaskEntry } from '../kit'
import {
  loadTract,
  montarBuffers,
  pointScalars,
  type SelecionadorDeTratos,
  type SelectionRole,
  type StreamlineBuffers,
  TETO_PONTOS_PADRAO,
  type TractSelection,
} from '../streamlines'
import type { TractDrawParams } from './frame'
import type { Motor, TractGpuResources } from './resources'

export const COLOUR_MODES = ['direcao', 'escalar', 'uniforme'] as const
export type ColourMode = (typeof COLOUR_MODES)[number]

export interface TractState {
  /** What the file says of itself, which is read first. */
  info: TractInfo | null
  /** As it was loaded: the whole file, or an even sample. */
  tracto: Tractogram | null
  buffers: StreamlineBuffers | null
  tetoPontos: number

  modoCor: ColourMode
  escalarNome: string | null
  mapaCor: ColormapName
  espessura: number
  halo: boolean
  forcaHalo: number
  iluminar: boolean
  /** Null while the camera is free. */
  vista: StandardView | null

  motor: Motor
  avisoMotor: Extract<TextKey, `tratos.motor.${string}`> | null
  detalheMotor: string | null

  mascarasVivas: readonly LiveMaskEntry[]
  mascaraDeArquivo: LiveMaskEntry | null
  chaveMascara: string | null
  papeis: Readonly<Record<number, SelectionRole>>
  mostrarContexto: boolean
  /** Of the streamlines in the chosen mask's grid. Null until it is built. */
  indice: { voxels: number; bytes: number; ms: number; foraDoVolume: number } | null
  construindoIndice: boolean
  erroRegioes: string | null
  /** Its marks are the selector's own: they hold until the next selection. */
  selecao: TractSelection | null

  capFundo: Background
  capAmpliacao: number
  capEscala: boolean
  capOrientacao: boolean
  capContagem: boolean
  capProcedencia: boolean
  capLegenda: string
}

/** What draws in one context. */
export interface TractDrawing extends Drawing {
  resources: TractGpuResources
  /** Draws all of it out of sight, so many times larger. */
  photograph(params: TractDrawParams, magnification: number): Promise<HTMLCanvasElement>
}

/** One open tractogram. */
export interface TractView extends StoreApi<TractState>, Pose {
  path: string
  /** While there is a context. */
  drawing: TractDrawing | null
  /** Once the streamlines are indexed in the chosen mask's grid. */
  selector: SelecionadorDeTratos | null
}

export function createTractView(path: string): TractView {
  const preferred = useShell.getState().settings?.viewer.defaultColormap
  const store = createStore<TractState>(() => ({
    ...UNLOADED,
    tetoPontos: TETO_PONTOS_PADRAO,
    modoCor: 'direcao',
    escalarNome: null,
    mapaCor: preferred && COLORMAP_NAMES.includes(preferred) ? preferred : 'viridis',
    espessura: 1.6,
    halo: true,
    forcaHalo: 0.35,
    iluminar: true,
    vista: 'esquerda',
    motor: 'indefinido',
    avisoMotor: null,
    detalheMotor: null,
    mascarasVivas: [],
    mascaraDeArquivo: null,
    chaveMascara: null,
    papeis: {},
    mostrarContexto: true,
    construindoIndice: false,
    erroRegioes: null,
    capFundo: 'branco',
    capAmpliacao: 2,
    capEscala: true,
    capOrientacao: true,
    capContagem: true,
    capProcedencia: true,
    capLegenda: '',
  }))
  const pose = createPose(MATRIZ_VISTA.esquerda(), {
    // Once, as the camera leaves a standard view: the rest of the turn concerns no component.
    onTurned: () => store.getState().vista && store.setState({ vista: null }),
  })
  const own: Pick<TractView, 'path' | 'drawing' | 'selector'> = { path, drawing: null, selector: null }
  return Object.assign(pose, store, own)
}

const Context = createContext<TractView | null>(null)
export const TractProvider = Context.Provider

export function useTract(): TractView {
  return useContext(Context)!
}

export function useTractState<T>(select: (state: TractState) => T): T {
  return useStore(useTract(), select)
}

/** Reads the file, as much of it as may be drawn. What is chosen stays, but for the scalar. */
export async function load(view: TractView, ended: AbortSignal): Promise<void> {
  ended.addEventListener('abort', () => view.setState(UNLOADED))
  const { tetoPontos } = view.getState()
  const { info, tracto } = await loadTract(view.path, tetoPontos, (info) => {
    ended.throwIfAborted()
    view.setState({ info })
  })
  ended.throwIfAborted()
  const buffers = montarBuffers(tracto, {
    tetoPontos,
    totalFeixesArquivo: info.n,
    totalPontosArquivo: info.totalPontos,
  })
  view.setState({ tracto, buffers, escalarNome: null })
  fitUnlessMoved(view)
}

/** Streamlines and whatever was made of them may take a gigabyte. */
const UNLOADED = { info: null, tracto: null, buffers: null, indice: null, selecao: null }

export function setBudget(view: TractView, tetoPontos: number) {
  view.hasInteracted = false
  view.setState({ tetoPontos })
}

/** Places, directions and selection stay as they are. */
export function setColour(view: TractView, change: Partial<Pick<TractState, 'modoCor' | 'escalarNome'>>) {
  view.setState((state) => {
    const { modoCor, escalarNome, tracto, buffers } = { ...state, ...change }
    if (!tracto || !buffers) return change
    const { escalares: _, ...lines } = buffers
    const scalar = modoCor === 'escalar' ? escalarNome : null
    return {
      ...change,
      buffers: { ...lines, ...pointScalars(tracto, buffers.selecao.indices, scalar) },
    }
  })
}

export function scalarsOf({ tracto, info }: TractState): string[] {
  return Object.keys(tracto?.escalares ?? {}).length > 0
    ? Object.keys(tracto!.escalares!)
    : (info?.escalares ?? [])
}

export function aplicarVista(view: TractView, vista: StandardView) {
  view.camera.basis = MATRIZ_VISTA[vista]()
  view.setState({ vista })
  view.request()
}

export function ajustar(view: TractView) {
  const { buffers } = view.getState()
  if (buffers) fitBody(view, Math.max(buffers.caixa.raio, 0.001))
}

export function fitUnlessMoved(view: TractView) {
  if (!view.hasInteracted) ajustar(view)
}

export function reiniciar(view: TractView) {
  view.viewport.getState().reiniciar()
  aplicarVista(view, 'esquerda')
  ajustar(view)
}
