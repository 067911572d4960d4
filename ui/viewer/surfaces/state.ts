import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import type { ColormapName } from '../../../shared/constants'
import type { TextKey } from '../../../shared/i18n'
import type { SurfaceOverlay } from '../../../shared/imaging'
import { api, COLORMAP_NAMES, unwrap, useStore as useShell } from '../../shell'
import { createPose, fitBody, MATRIZ_VISTA, type Pose, type StandardView } from '../gpu'
import { type PreparedSurface, prepararMalha } from './mesh'
import { type PreparedOverlay, prepararSobreposicao } from './overlay'

export interface SurfaceState {
  /** Null until it is read, and for fewer vertices than a triangle has. */
  malha: PreparedSurface | null
  /** Those of the mesh, and behind them those added from files. */
  overlays: SurfaceOverlay[]
  /** Which of these each file gave that was added. */
  added: Readonly<Record<string, SurfaceOverlay>>
  /** −1 for none. */
  indiceSob: number
  /** The chosen one. */
  sobreposicao: PreparedOverlay | null

  mapaCor: ColormapName
  limInf: number
  limSup: number
  inverter: boolean

  arame: boolean
  especular: number
  opacidade: number

  /** A second surface beneath. Null in `malha` when it has nothing to draw. */
  referencia: { path: string; malha: PreparedSurface | null } | null
  mostrarReferencia: boolean

  /** Null while the camera is free. */
  vista: StandardView | null
  girandoAuto: boolean
  /** The last one that the pointer met. */
  verticeSel: number | null

  /** What draws: the graphics card, or the page itself. */
  motor: 'indefinido' | 'gpu' | 'canvas'
  avisoMotor: Extract<TextKey, `superficie.motor.${string}` | `superficie.gpu.${string}`> | null
  /** In the driver's own words. */
  detalheMotor: string
}

/** One open surface. */
export interface SurfaceView extends StoreApi<SurfaceState>, Pose {
  path: string
}

export function createSurfaceView(path: string): SurfaceView {
  const preferred = useShell.getState().settings?.viewer.defaultColormap
  const store = createStore<SurfaceState>(() => ({
    malha: null,
    overlays: [],
    added: {},
    indiceSob: -1,
    sobreposicao: null,
    referencia: null,
    verticeSel: null,
    mapaCor: preferred && COLORMAP_NAMES.includes(preferred) ? preferred : 'viridis',
    limInf: 0,
    limSup: 1,
    inverter: false,
    arame: false,
    especular: 0.25,
    opacidade: 1,
    mostrarReferencia: true,
    vista: 'esquerda',
    girandoAuto: false,
    motor: 'indefinido',
    avisoMotor: null,
    detalheMotor: '',
  }))
  const pose = createPose(MATRIZ_VISTA.esquerda(), {
    // Once, as the camera leaves a standard view: the rest of the turn concerns no component.
    onTurned: () => store.getState().vista && store.setState({ vista: null }),
    canRoll: true,
  })
  return Object.assign(pose, store, { path })
}

const Context = createContext<SurfaceView | null>(null)
export const SurfaceProvider = Context.Provider

export function useSurface(): SurfaceView {
  return useContext(Context)!
}

export function useSurfaceState<T>(select: (state: SurfaceState) => T): T {
  return useStore(useSurface(), select)
}

export async function load(view: SurfaceView, ended: AbortSignal): Promise<void> {
  const mesh = unwrap(await api.img.surface(view.path))
  ended.throwIfAborted()
  const malha = prepararMalha(mesh)
  if (!malha) return
  view.setState({ malha, overlays: mesh.overlays })
  aplicarVista(view, initialView(malha))
  chooseOverlay(view, mesh.overlays.length > 0 ? 0 : -1)
  fitUnlessMoved(view)
}

/** The outer side of a hemisphere. */
function initialView({ hemisphere }: PreparedSurface): StandardView {
  return hemisphere === 'direito' ? 'direita' : 'esquerda'
}

export function chooseOverlay(view: SurfaceView, indiceSob: number) {
  const { malha, overlays } = view.getState()
  const chosen = overlays[indiceSob]
  const sobreposicao = malha && chosen ? prepararSobreposicao(chosen, malha.vertexCount) : null
  const { min, max } = sobreposicao ?? { min: 0, max: 1 }
  view.setState({ indiceSob, sobreposicao, limInf: min, limSup: max > min ? max : min + 1 })
}

/** In either order; they never meet. */
export function definirLimites(view: SurfaceView, a: number, b: number) {
  if (!Number.isFinite(a) || !Number.isFinite(b)) return
  const limInf = Math.min(a, b)
  const limSup = Math.max(a, b)
  view.setState({ limInf, limSup: limSup > limInf ? limSup : limInf + 1e-6 })
}

/** The chosen map belongs to the other half of the brain: it fits all the same, as both have as many vertices. */
export function isOtherSide({ malha, sobreposicao }: SurfaceState): boolean {
  const sides = [malha?.hemisphere, sobreposicao?.fonte.hemisphere]
  return sides.includes('esquerdo') && sides.includes('direito')
}

export function aplicarVista(view: SurfaceView, vista: StandardView) {
  view.camera.basis = MATRIZ_VISTA[vista]()
  view.setState({ vista, girandoAuto: false })
  view.request()
}

export function toggleTurning(view: SurfaceView) {
  view.setState(({ girandoAuto, vista }) => ({
    girandoAuto: !girandoAuto,
    vista: girandoAuto ? vista : null,
  }))
}

export function ajustar(view: SurfaceView) {
  const { malha } = view.getState()
  if (malha) fitBody(view, malha.raio)
}

export function fitUnlessMoved(view: SurfaceView) {
  if (!view.hasInteracted) ajustar(view)
}

export function reiniciar(view: SurfaceView) {
  const { malha } = view.getState()
  view.viewport.getState().reiniciar()
  if (malha) aplicarVista(view, initialView(malha))
  ajustar(view)
}
