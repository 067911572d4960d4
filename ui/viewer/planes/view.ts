import { createContext, use } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import type { ColormapName } from '../../../shared/constants'
import type { NiftiVolume, Triple } from '../../../shared/imaging'
import {
  AXES,
  buildGeom,
  createViewport,
  faixaSlab,
  lengthScale,
  type Paint,
  type Plane,
  type PlaneGeometry,
  type Projection,
  planesByName,
  type SlabRange,
  type ViewportStore,
  voxelSize,
} from '../kit'
import type { DocAttachment, PanelMark } from '../panel'
import { withoutGuesses } from './grids'
import { draggedWindow, initialWindow, type Range, windowBetween } from './window'

/**
 * An open volume and how a person looks at it. It lives from the volume's arrival to the end of its viewer, so that
 * nothing in it ever meets another volume. Panes and controls subscribe to what they show: what moves with the
 * pointer never draws the whole viewer again.
 */
export interface VolumeView extends StoreApi<VolumeState> {
  readonly volume: NiftiVolume
  /** The path of the file that was opened: the volume's own may be that of its conversion, in the cache. */
  readonly original: string
  /** Those that have a picture, in the order of their names. */
  readonly planes: readonly Plane[]
  /** How each plane lies in its pane: the person's own turns only (see `withStartingTurn`). */
  readonly viewports: Readonly<Record<Plane, ViewportStore>>
  /** Those on display. */
  readonly panes: Partial<Record<Plane, PaneHandle>>
  /** What follows the pointer, in the window's pixels, until the button is released. */
  drag: { move(clientX: number, clientY: number): void; end(): void } | null
  /** Aborted with the viewer: for listeners, requests and what others were given. */
  readonly ended: AbortSignal
}

export interface VolumeState {
  /** The voxel under the cross-hair. */
  position: Triple
  /** The pixel under the pointer. */
  hover: PlanePixel | null
  /** The plane last entered or pressed. */
  activePlane: Plane
  /** All planes, one of them alone, or the solid; see `shownPlanes`. */
  mode: 'ortho' | Plane | '3d'
  /** Of the side panel, by its `id` in `TABS`. */
  tab: string
  /** The side panel's, in pixels. */
  sideWidth: number
  /** Of the solid, which may have the window to itself; planes always show theirs. */
  sideOpen: boolean

  window: Range
  colormap: ColormapName
  interpolate: boolean
  showCrosshair: boolean

  projection: Projection
  /** A projection takes all slices, rather than `slabMm` of them. */
  wholeVolume: boolean
  slabMm: number

  /** On display. */
  frame: Frame
  /** Asked for: while it isn't that of `frame`, it is being read. */
  time: number
  playing: boolean
  frameError: string | null

  /** What the Viewer says: hidden viewers rest, and only the one in use listens to the window's keys. */
  displayed: boolean
  inUse: boolean
  attachment: DocAttachment | undefined
  /** What would be lost with the viewer, by whose it is: "annotations". */
  marks: Record<string, PanelMark>
}

export const MAX_SIDE_WIDTH = 560

export interface Frame {
  time: number
  data: Float32Array
}

export interface PlanePixel {
  plane: Plane
  column: number
  row: number
}

export interface PaneHandle {
  element: HTMLElement
  /** Paints what the pane shows, for instance larger, for a figure. */
  paint: Paint
}

type Options = Pick<VolumeState, 'colormap' | 'interpolate' | 'showCrosshair'>

export function createVolumeView(
  file: NiftiVolume,
  options: Options,
  ended: AbortSignal,
  original = file.filePath,
): VolumeView {
  const volume = withoutGuesses(file)
  const planes = planesOf(volume)
  const store = createStore<VolumeState>(() => ({
    position: volume.dims.map((count) => Math.floor(count / 2)) as Triple,
    hover: null,
    activePlane: planes[0] ?? 'axial',
    mode: 'ortho',
    tab: 'imagem',
    sideWidth: 300,
    sideOpen: true,
    window: initialWindow(volume.stats),
    projection: 'fatia',
    wholeVolume: true,
    slabMm: 20 * lengthScale(volume.header.pixDims),
    frame: { time: 0, data: new Float32Array() },
    time: 0,
    playing: false,
    frameError: null,
    displayed: false,
    inUse: false,
    attachment: undefined,
    marks: {},
    ...options,
  }))
  // The store keeps its first state for good, and these take 67 MB.
  store.setState({ frame: { time: 0, data: volume.data } })
  const viewport = () =>
    createViewport(() => ({
      onPrimaryDrag: (_dx, _dy, event) => view.drag?.move(event.clientX, event.clientY),
      onSecondaryDrag: (dx, dy) =>
        view.setState(({ window }) => ({ window: draggedWindow(window, volume.stats, dx, dy) })),
    }))
  const view: VolumeView = {
    ...store,
    volume,
    original,
    planes,
    viewports: { axial: viewport(), coronal: viewport(), sagittal: viewport() },
    panes: {},
    drag: null,
    ended,
  }
  for (const { subscribe } of Object.values(view.viewports)) {
    subscribe(({ arrastando }, before) => {
      if (arrastando || !before.arrastando) return
      const { drag } = view
      view.drag = null
      drag?.end()
    })
  }
  return view
}

/** For controls: the limits may come in any order, and what is no number changes nothing. */
export function setWindowSafe(view: VolumeView, a: number, b: number) {
  const window = windowBetween(a, b)
  if (window) view.setState({ window })
}

/** Those that are more than a line of voxels. */
function planesOf({ dims, header }: NiftiVolume): Plane[] {
  const isPicture = (plane: Plane) => dims[AXES[plane].column] > 1 && dims[AXES[plane].row] > 1
  return planesByName(header.orientation).filter(isPicture)
}

/** Those on display: none beside the solid. */
export function shownPlanes({ planes }: VolumeView, mode: VolumeState['mode']): readonly Plane[] {
  // A flat volume has only one.
  if (mode === 'ortho' || planes.length < 3) return planes
  return mode === '3d' ? [] : [mode]
}

/** The plane that buttons and keys act on. */
export function focusPlane(view: VolumeView, { mode, activePlane }: VolumeState): Plane {
  const shown = shownPlanes(view, mode)
  return shown.length === 1 ? shown[0]! : activePlane
}

export function geometryOf({ volume }: VolumeView, plane: Plane, position: Triple): PlaneGeometry {
  return buildGeom(plane, volume.dims, volume.header.pixDims, volume.header.orientation, position)
}

/** The text of what people see in a plane; its identifier only says how it is cut out of the file. */
export function planeLabel(view: VolumeView, plane: Plane): PlaneGeometry['label'] {
  return geometryOf(view, plane, view.getState().position).label
}

/** The slices that a plane's picture is made of. What lies over it is cut out of the same ones. */
export function slabOf({ volume }: VolumeView, plane: Plane, state: VolumeState): SlabRange {
  const axis = AXES[plane].slice
  return faixaSlab(
    state.projection,
    state.position[axis],
    volume.dims[axis],
    state.wholeVolume ? null : state.slabMm,
    voxelSize(volume.header.pixDims, axis),
  )
}

/**
 * What each open volume has one of, such as the state of a tool: made when it is first asked for. It ends with the
 * volume; `view.ended` tells when.
 */
export function perView<T>(create: (view: VolumeView) => T): (view: VolumeView) => T {
  const made = new WeakMap<VolumeView, { one: T }>()
  return (view) => {
    const known = made.get(view) ?? { one: create(view) }
    made.set(view, known)
    return known.one
  }
}

const Current = createContext<VolumeView | null>(null)
export const ViewProvider = Current.Provider

/** The volume that a component belongs to. */
export function useView(): VolumeView {
  return use(Current)!
}

/** Something of its state. The component is drawn again only when that is another. */
export function useViewState<T>(select: (state: VolumeState) => T): T {
  return useStore(useView(), select)
}
