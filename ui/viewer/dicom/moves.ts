import type { DicomSeries } from '../../../shared/imaging'
import { baseName } from '../../shell'
import {
  clamp,
  type DicomState,
  type Film,
  frameOwner,
  imageCount,
  instanceOf,
  type MedidaDicom,
  type PaneId,
  type PaneState,
  quadroPedido,
  quadroTotal,
  seriesOf,
} from './state'

/** How the panes move through series, images and frames. Each answers what changes in the state. */
type Move = Partial<DicomState>

/**
 * Where the opened file is among the series: by its path, or by its name in a folder known under another one. Null when
 * it holds no image.
 */
export function findOpened(
  seriesList: DicomSeries[],
  path: string,
): { seriesIndex: number; instanceIndex: number } | null {
  const name = baseName(path)
  for (const [seriesIndex, { instances }] of seriesList.entries()) {
    const instanceIndex = instances.findIndex(
      ({ filePath }) => filePath === path || baseName(filePath) === name,
    )
    if (instanceIndex >= 0) return { seriesIndex, instanceIndex }
  }
  return null
}

/** Moves a pane's image. The other follows by number as far as its series goes; the one moved never springs back. */
export function aplicarInstancia(state: DicomState, pane: PaneId, value: number): Move {
  const count = imageCount(state, pane)
  if (count === 0) return {}
  const instanceIndex = clamp(value, count - 1)
  const moved: Move = { [pane]: { ...state[pane], instanceIndex } }
  const other = pane === 'a' ? 'b' : 'a'
  const otherCount = imageCount(state, other)
  if (state.comparando && state.sincNavegacao && otherCount > 0)
    moved[other] = { ...state[other], instanceIndex: clamp(instanceIndex, otherCount - 1) }
  // The frames that played were those of the image before.
  const leftFrames = moved.a && moved.a.instanceIndex !== state.a.instanceIndex && state.film === 'quadros'
  return leftFrames ? { ...moved, film: null } : moved
}

/** In a series of one file its frames are what there is to go through. */
export function stepInstance(state: DicomState, pane: PaneId, delta: number): Move {
  if (imageCount(state, pane) === 1) return passoQuadro(state, delta, pane)
  return aplicarInstancia(state, pane, state[pane].instanceIndex + delta)
}

/** Shows a series from its first image, fitted and in a window of its own; also the one that is already there. */
export function selectSeries(state: DicomState, pane: PaneId, seriesIndex: number, image = 0): Move {
  const fresh: PaneState = {
    ...state[pane],
    seriesIndex,
    instanceIndex: 0,
    shown: null,
    frameError: null,
    win: null,
    isFitted: true,
  }
  const film = pane === 'a' ? null : state.film
  const next = { ...state, [pane]: fresh, film }
  // Pane B keeps to A's image number, whatever series it is given.
  const synchronised = pane === 'b' && state.comparando && state.sincNavegacao && image === 0
  const moved = synchronised ? followA(next) : aplicarInstancia(next, pane, image)
  return { [pane]: fresh, film, ...moved }
}

/** Puts pane B on A's image, when it is to follow. */
export function followA(state: DicomState): Move {
  if (!state.comparando || !state.sincNavegacao || imageCount(state, 'b') === 0) return {}
  const instanceIndex = clamp(state.a.instanceIndex, imageCount(state, 'b') - 1)
  return { b: { ...state.b, instanceIndex } }
}

/** Chooses a frame of a pane's image. */
export function aplicarQuadro(state: DicomState, value: number, pane: PaneId = 'a'): Move {
  const total = quadroTotal(state, pane)
  const owner = frameOwner(state, pane)
  const path = instanceOf(state, owner)?.filePath
  if (!path || total < 2) return {}
  return { quadroSel: { ...state.quadroSel, [owner]: { path, index: clamp(value, total - 1) } } }
}

export function passoQuadro(state: DicomState, delta: number, pane: PaneId = 'a'): Move {
  return aplicarQuadro(state, quadroPedido(state, pane) + delta, pane)
}

/** Shows the image that a measurement was made on, and of that the frame. */
export function irParaMedida(
  state: DicomState,
  { pane, serieUid, instanciaIndice, frame }: MedidaDicom,
): Move {
  const index = state.seriesList.findIndex(({ seriesInstanceUid }) => seriesInstanceUid === serieUid)
  if (index < 0) return {}
  const move =
    index === state[pane].seriesIndex
      ? aplicarInstancia(state, pane, instanciaIndice)
      : selectSeries(state, pane, index, instanciaIndice)
  if (!frame) return move
  // A film would leave it at once.
  return { ...move, ...aplicarQuadro({ ...state, ...move }, frame.index, pane), film: null }
}

/** Whether a measurement's pane shows what it was made on. */
export function isThere(state: DicomState, { pane, serieUid, instanciaIndice, frame }: MedidaDicom): boolean {
  return (
    seriesOf(state, pane)?.seriesInstanceUid === serieUid &&
    state[pane].instanceIndex === instanciaIndice &&
    (!frame || quadroPedido(state, pane) === frame.index)
  )
}

/** Starts a film or stops it; only one plays at a time. */
export function toggleCine(state: DicomState, film: Film): Move {
  const playable = film === 'quadros' ? quadroTotal(state, 'a') > 1 : imageCount(state, 'a') > 1
  return { film: state.film !== film && playable ? film : null }
}

/** What plays next; null when nothing can play. */
export function advanceFilm(state: DicomState): Move | null {
  if (state.film === 'imagens') {
    const count = imageCount(state, 'a')
    return count > 1 ? aplicarInstancia(state, 'a', (state.a.instanceIndex + 1) % count) : null
  }
  const total = quadroTotal(state, 'a')
  return total > 1 ? aplicarQuadro(state, (quadroPedido(state, 'a') + 1) % total) : null
}
