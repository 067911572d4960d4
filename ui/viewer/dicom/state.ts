import type { ColormapName } from '../../../shared/constants'
import type { DicomFrame, DicomInstance, DicomSeries } from '../../../shared/imaging'
import type { Point } from '../kit'
import type { Measured, Tool } from './measures'
import type { DisplayWindow } from './window'

export type PaneId = 'a' | 'b'

/** What a pane has on the screen. While another image is loading, this is still the one before it. */
export interface Shown {
  key: string
  frame: DicomFrame
  series: DicomSeries
  instance: DicomInstance
  instanceIndex: number
}

export interface PaneState {
  seriesIndex: number
  instanceIndex: number
  shown: Shown | null
  /** Why the frame of this key can't be shown. */
  frameError: { key: string; reason: string } | null
  frameLoading: boolean
  /** Chosen with the first frame. */
  win: DisplayWindow | null
  /** It stays fitted to its area, whatever the area and the image become. */
  isFitted: boolean
}

/** Belongs to an image of a series. Where that has several frames it is drawn on all, and says which one it is of. */
export type MedidaDicom = Measured & {
  id: string
  pane: PaneId
  serieUid: string
  serieRotulo: string
  instanciaIndice: number
  instanciaTotal: number
}

/** One at a time, by the file that is converted. */
export type Conversion =
  | { state: 'idle' }
  | { state: 'running'; path: string; since: number }
  | { state: 'failed'; path: string; reason: string }
/** What plays: the images of a series, or the frames of one image. */
export type Film = 'imagens' | 'quadros'

export interface DicomState {
  path: string
  seriesList: DicomSeries[]
  /** Those beside the opened file, while none is shown as it holds no image itself: it may be a report. */
  others: DicomSeries[] | null
  a: PaneState
  b: PaneState
  comparando: boolean
  sincNavegacao: boolean
  sincZoom: boolean
  sincJanela: boolean
  paneAtivo: PaneId
  colormap: ColormapName
  extraInvert: boolean
  film: Film | null
  fps: number
  quadrosFps: number
  /** The frame that each pane chose in a file; any other file shows its first. */
  quadroSel: Record<PaneId, { path: string; index: number }>
  /** How many frames each file has, of those known to have several. */
  frameCounts: Record<string, number>
  ferramenta: Tool
  medidas: MedidaDicom[]
  /** A point that is being annotated, and what was on display when it was chosen. */
  pendingText: { pane: PaneId; point: Point; shown: Shown } | null
  conversion: Conversion
  showSeriesPanel: boolean
  showMedidas: boolean
  showMeta: boolean
  metaWidth: number
}

const INITIAL_PANE: PaneState = {
  seriesIndex: 0,
  instanceIndex: 0,
  shown: null,
  frameError: null,
  frameLoading: false,
  win: null,
  isFitted: true,
}

export function initialState(path: string, colormap: ColormapName): DicomState {
  return {
    path,
    seriesList: [],
    others: null,
    a: INITIAL_PANE,
    b: INITIAL_PANE,
    comparando: false,
    sincNavegacao: true,
    sincZoom: true,
    sincJanela: true,
    paneAtivo: 'a',
    colormap,
    extraInvert: false,
    film: null,
    fps: 12,
    quadrosFps: 15,
    quadroSel: { a: { path: '', index: 0 }, b: { path: '', index: 0 } },
    frameCounts: {},
    ferramenta: 'nenhuma',
    medidas: [],
    pendingText: null,
    conversion: { state: 'idle' },
    showSeriesPanel: true,
    showMedidas: false,
    showMeta: true,
    metaWidth: 330,
  }
}

export function seriesOf(state: DicomState, pane: PaneId): DicomSeries | undefined {
  return state.seriesList[state[pane].seriesIndex]
}

export function instanceOf(state: DicomState, pane: PaneId): DicomInstance | undefined {
  return seriesOf(state, pane)?.instances[state[pane].instanceIndex]
}

export function imageCount(state: DicomState, pane: PaneId): number {
  return seriesOf(state, pane)?.instances.length ?? 0
}

/** 1 until a frame has told that the file has more. */
export function quadroTotal(state: DicomState, pane: PaneId): number {
  return state.frameCounts[instanceOf(state, pane)?.filePath ?? ''] ?? 1
}

/** The frame that a pane is to show. */
export function quadroPedido(state: DicomState, pane: PaneId): number {
  const owner = frameOwner(state, pane)
  const { path, index } = state.quadroSel[owner]
  return path === instanceOf(state, owner)?.filePath ? clamp(index, quadroTotal(state, pane) - 1) : 0
}

/** The pane whose choice of a frame this one shows: synchronised, B goes along with A where that has frames. */
export function frameOwner(state: DicomState, pane: PaneId): PaneId {
  return state.comparando && state.sincNavegacao && quadroTotal(state, 'a') > 1 ? 'a' : pane
}

/** The window that a pane shows its frames in. */
export function windowOf(state: DicomState, pane: PaneId): DisplayWindow | null {
  return (windowOwner(state, pane) === 'a' && state.a.win) || state[pane].win
}

/** The pane whose window a drag over this one changes. */
export function windowOwner(state: DicomState, pane: PaneId): PaneId {
  return state.comparando && state.sincJanela ? 'a' : pane
}

/** The pane whose zoom, turns and mirrorings this one shows. */
export function viewportOwner(state: DicomState, pane: PaneId): PaneId {
  return state.comparando && state.sincZoom ? 'a' : pane
}

export function activePane({ comparando, paneAtivo }: DicomState): PaneId {
  return comparando ? paneAtivo : 'a'
}

/** Frame 0 goes by its file alone. */
export function chaveQuadro(path: string, index = 0): string {
  return index === 0 ? path : `${path}\0${index}`
}

export function clamp(value: number, last: number): number {
  return Math.max(0, Math.min(value, last))
}
