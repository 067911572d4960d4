import { createStore, useStore } from 'zustand'
import type { TextKey } from '../../../shared/i18n'
import type { Triple } from '../../../shared/imaging'
import { type Camera, camOrtonormalizar, type GpuCanvasState, MATRIZ_VISTA, type StandardView } from '../gpu'
import { lettersAround } from '../kit'
import { perView, useView, type VolumeView } from '../planes/view'
import type { Range } from '../planes/window'
import { editorOf } from '../segmentation/state'
import { PREDEFINICOES, pareceTC, pontosDaPredefinicao } from './presets'
import type { NormalizedWindow, RenderMode, TransferPoint, VolumeTexture } from './types'

export const SOLID_TAB = 'solido'

/** How a person looks at a volume as a solid. It outlasts a glance at the planes. */
export interface Solid {
  /** Null while the camera is free. */
  vista: StandardView | null
  /** Another one after each finished turn of the camera, which itself lives outside, and when its letters change. */
  carimboCamera: number
  /** At 1 the volume fits however it is turned. */
  zoom: number
  /** In mm, to the screen's right and up. */
  deslocamento: { x: number; y: number }
  arrastando: 'nenhum' | 'orbita' | 'pan' | 'rolagem'
  girandoAuto: boolean

  modo: RenderMode
  /** The planes' own, until it is changed here; a change there brings that one back. */
  janela: Range
  predefinicao: string
  pontos: TransferPoint[]
  pontoSel: number | null
  /** Changed by hand: the curve follows no preset any more. */
  curvaPropria: boolean
  ganho: number
  corNoExtremo: boolean

  iluminar: boolean
  ambiente: number
  difusa: number
  especular: number
  brilho: number

  cortesAtivos: boolean
  /** Of the planes across x, y and z: sagittal, coronal, axial. */
  clips: [Clip, Clip, Clip]

  mostrarRotulos: boolean
  opacidadeRotulo: number
  ocultos: ReadonlySet<number>

  /** Samples for each texel along a ray, turned round: less is finer. */
  fatorPasso: number

  /** Only while the solid is on display. */
  preparado: VolumeTexture | null
  /** Another one after every change inside `preparado`. */
  version: number
  erroPreparo: Extract<TextKey, `volume3d.erro.${string}`> | null
  motor: GpuCanvasState | null
  /** The card keeps half floats. */
  meioFloatAtivo: boolean
}

export interface Clip {
  isOn: boolean
  /** Keeps what lies below the plane, not what lies above. */
  isInverted: boolean
  /** From 0 to 1, towards right, anterior and superior. */
  pos: number
}

const NO_CLIP: Clip = { isOn: false, isInverted: false, pos: 0.5 }
export const NO_CLIPS: Solid['clips'] = [NO_CLIP, NO_CLIP, NO_CLIP]
export const ZOOM = 1.25

export const solidOf = perView((view) => {
  const { stats } = view.volume
  const janela = view.getState().window
  const predefinicao = pareceTC(stats) ? 'osso_tc' : 'cerebro_mri'
  const store = createStore<Solid>(() => ({
    vista: 'esquerda',
    carimboCamera: 0,
    zoom: ZOOM,
    deslocamento: { x: 0, y: 0 },
    arrastando: 'nenhum',
    girandoAuto: false,
    modo: 'composicao',
    janela,
    predefinicao,
    pontos: presetPoints(view, predefinicao, janela),
    pontoSel: null,
    curvaPropria: false,
    ganho: 1,
    corNoExtremo: false,
    iluminar: true,
    ambiente: 0.3,
    difusa: 0.75,
    especular: 0.28,
    brilho: 28,
    cortesAtivos: false,
    clips: NO_CLIPS,
    mostrarRotulos: true,
    opacidadeRotulo: 0.75,
    ocultos: hiddenIn(view),
    fatorPasso: 0.5,
    preparado: null,
    version: 0,
    erroPreparo: null,
    motor: null,
    meioFloatAtivo: false,
  }))
  view.subscribe(({ window }, before) => {
    if (window.low !== before.window.low || window.high !== before.window.high) {
      store.setState((state) => withWindow(view, state, window))
    }
  })
  editorOf(view).subscribe(({ estado }, before) => {
    if (estado?.segmentos !== before.estado?.segmentos) store.setState({ ocultos: hiddenIn(view) })
  })
  return store
})

export function useSolid<T>(select: (state: Solid) => T): T {
  return useStore(solidOf(useView()), select)
}

/** Turned with the pointer, so outside of what components follow. */
export const cameraOf = perView(() => ({ basis: MATRIZ_VISTA.esquerda() as Camera }))

function hiddenIn(view: VolumeView): Solid['ocultos'] {
  const segments = editorOf(view).getState().estado?.segmentos ?? []
  return new Set(segments.filter(({ visivel }) => !visivel).map(({ id }) => id))
}

export function coloursOf(segments: readonly { id: number; cor: string }[] = []): Record<number, string> {
  return Object.fromEntries(segments.map(({ id, cor }) => [id, cor]))
}

function presetPoints(view: VolumeView, id: string, window: Range): TransferPoint[] {
  const preset = PREDEFINICOES.find((each) => each.id === id) ?? PREDEFINICOES[0]!
  return pontosDaPredefinicao(preset, view.volume.stats, window)
}

/** A preset stays on its intensities; a curve made by hand goes along with the window. */
function withWindow(view: VolumeView, { curvaPropria, predefinicao }: Solid, janela: Range): Partial<Solid> {
  if (curvaPropria) return { janela }
  return { janela, pontos: presetPoints(view, predefinicao, janela), pontoSel: null }
}

export function setWindow(view: VolumeView, janela: Range) {
  solidOf(view).setState((state) => withWindow(view, state, janela))
}

export function choosePreset(view: VolumeView, predefinicao: string) {
  solidOf(view).setState(({ janela }) => ({
    predefinicao,
    curvaPropria: false,
    pontoSel: null,
    pontos: presetPoints(view, predefinicao, janela),
  }))
}

export function editarPontos(view: VolumeView, pontos: TransferPoint[]) {
  solidOf(view).setState({ pontos, curvaPropria: true })
}

/** Components hear of it only when another side of the body comes to lie at an edge: a wrong letter misleads. */
export function turnCamera(view: VolumeView, basis: Camera) {
  const camera = cameraOf(view)
  const before = lettersAround(camera.basis, String)
  camera.basis = camOrtonormalizar(basis)
  if (lettersAround(camera.basis, String).join() === before.join()) return
  solidOf(view).setState(({ carimboCamera }) => ({ carimboCamera: carimboCamera + 1 }))
}

export function aplicarVista(view: VolumeView, vista: StandardView) {
  cameraOf(view).basis = MATRIZ_VISTA[vista]()
  solidOf(view).setState(({ carimboCamera }) => ({
    vista,
    girandoAuto: false,
    carimboCamera: carimboCamera + 1,
  }))
}

export function toggleRotation(view: VolumeView) {
  solidOf(view).setState(({ girandoAuto, carimboCamera }) => ({
    girandoAuto: !girandoAuto,
    vista: null,
    carimboCamera: carimboCamera + 1,
  }))
}

export function ajustar(view: VolumeView) {
  solidOf(view).setState({ zoom: ZOOM, deslocamento: { x: 0, y: 0 } })
}

export function reiniciarCamera(view: VolumeView) {
  aplicarVista(view, 'esquerda')
  ajustar(view)
}

export function zoomBy(view: VolumeView, factor: number) {
  solidOf(view).setState(({ zoom }) => ({ zoom: Math.max(0.25, Math.min(12, zoom * factor)) }))
}

/** Of one plane. */
export function setClip(view: VolumeView, axis: number, change: Partial<Clip>) {
  solidOf(view).setState(({ clips }) => ({
    clips: clips.map((corte, i) => (i === axis ? { ...corte, ...change } : corte)) as Solid['clips'],
  }))
}

export function alternarRotulo(view: VolumeView, id: number) {
  solidOf(view).setState(({ ocultos }) => {
    const next = new Set(ocultos)
    if (!next.delete(id)) next.add(id)
    return { ocultos: next }
  })
}

/** What clip planes leave, from 0 to 1. A slab that nobody could see is kept wide enough. */
export function caixaRecorte({ cortesAtivos, clips }: Pick<Solid, 'cortesAtivos' | 'clips'>): {
  min: Triple
  max: Triple
} {
  const on = clips.map((corte) => cortesAtivos && corte.isOn)
  return {
    min: clips.map(({ isInverted, pos }, i) => (on[i] && !isInverted ? Math.min(pos, 0.999) : 0)) as Triple,
    max: clips.map(({ isInverted, pos }, i) => (on[i] && isInverted ? Math.max(pos, 0.001) : 1)) as Triple,
  }
}

/** The window as parts of the volume's range, whose values the texture holds. */
export function normalisedWindow(
  { low, high }: Range,
  { min, max }: { min: number; max: number },
): NormalizedWindow {
  const scale = max > min && Number.isFinite(max - min) ? 1 / (max - min) : 0
  const ends = [low, high].map((value) => Math.max(0, Math.min(1, (value - min) * scale)))
  const baixo = Math.min(...ends)
  const alto = Math.max(...ends)
  return { baixo, alto: alto > baixo ? alto : baixo + 0.0001 }
}
