import { createStore, type StoreApi, useStore } from 'zustand'
import { ENDINGS } from '../../../shared/files'
import type { NiftiStats, NiftiVolume, Triple } from '../../../shared/imaging'
import { api, baseName, errorMessage, openLab, t } from '../../shell'
import type { DocAttachment } from '../panel'
import { withoutFailed } from './failed'
import { type Misplacement, misplacementOf, ontoGrid } from './grids'
import { leastLabel } from './labels'
import { readVolume } from './read'
import { isAroundZero, type OverlayColours, SIGNED } from './signed'
import { createSlicer } from './slices'
import { perView, useView, type VolumeView } from './view'

/** The analysis that brings one volume onto the grid of another. */
export const SCRIPT_REAMOSTRAGEM = 'reamostrar-volume'

/** A volume drawn over the open one. Of a series only the first frame is. */
export interface OverlayLayer {
  path: string
  volume: NiftiVolume
  /** The slices that lie over the planes' own. */
  cut: ReturnType<typeof createSlicer>
  cmapNome: OverlayColours
  opacidade: number
  /** Below it the picture underneath shows through. With both signs, this holds of the values' amounts. */
  lowerThreshold: number
  /** May be set below the other; then it counts as just above it. */
  upperThreshold: number
  visivel: boolean
  /** How sure a model was, rather than labels. */
  probabilidade: boolean
  misplaced: Misplacement | null
  /** It came with the volume, by the Viewer's address. */
  fromAddress: boolean
}

/** A file that can't be drawn over the volume: its voxels are others. */
export interface OverlayMismatch {
  path: string
  baseDims: Triple
  overlayDims: Triple
}

interface OverlayState {
  layer: OverlayLayer | null
  mismatch: OverlayMismatch | null
  error: string | null
  /** A file is being chosen or read. Only the newest request may change anything when it ends. */
  request: { fromAddress: boolean } | null
}

const NONE: OverlayState = { layer: null, mismatch: null, error: null, request: null }

export const overlayOf = perView((view): StoreApi<OverlayState> => {
  const store = createStore<OverlayState>(() => NONE)
  // Someone who took the address's overlay away gets it back with the next request, though it names the same file.
  let asked: DocAttachment | undefined
  const follow = () => {
    const { attachment } = view.getState()
    if (attachment === asked) return
    asked = attachment
    const path = attachment?.overlay
    if (path && path === store.getState().layer?.path) atualizarSobreposicao(view, { visivel: true })
    else if (path) load(view, store, path, { fromAddress: true })
    else {
      // What the person laid over it stays.
      store.setState(({ layer, request }) => ({
        layer: layer?.fromAddress ? null : layer,
        request: request?.fromAddress ? null : request,
      }))
    }
  }
  view.subscribe(follow)
  follow()
  store.subscribe(({ layer }, before) => {
    if (layer?.fromAddress === before.layer?.fromAddress) return
    // The address brings its own again.
    const overlay = layer && !layer.fromAddress ? 'keep' : null
    view.setState(({ marks }) => ({ marks: { ...marks, overlay } }))
  })
  return store
})

export function useOverlay<T>(select: (state: OverlayState) => T): T {
  return useStore(overlayOf(useView()), select)
}

/** Lays a file over the volume. Why it failed is shown with the planes. */
export function carregarSobreposicao(
  view: VolumeView,
  path: string,
  { probabilidade }: { probabilidade?: boolean } = {},
): Promise<void> {
  return load(view, overlayOf(view), path, { probabilidade, fromAddress: false })
}

/** Reads the overlay's file once more, and draws it as before. */
export function rereadOverlay(view: VolumeView) {
  const store = overlayOf(view)
  const { layer } = store.getState()
  if (layer) load(view, store, layer.path, { ...layer, before: layer })
}

interface LoadOptions {
  probabilidade?: boolean
  fromAddress: boolean
  before?: OverlayLayer
}

async function load(
  { volume: base, ended }: VolumeView,
  store: StoreApi<OverlayState>,
  path: string,
  { probabilidade, fromAddress, before }: LoadOptions,
) {
  const request = { fromAddress }
  const finish = (result: Partial<OverlayState>) => {
    if (store.getState().request === request && !ended.aborted) store.setState({ ...result, request: null })
  }
  store.setState({ request, error: null, mismatch: null })
  try {
    // Analyses name their maps so.
    const isProbability = probabilidade === true || /probabilidade/i.test(baseName(path))
    const volume = withoutFailed(ontoGrid(base, await readVolume(path)))
    if (volume.dims.some((count, axis) => count !== base.dims[axis])) {
      return finish({ mismatch: { path, baseDims: base.dims, overlayDims: volume.dims } })
    }
    // The strongest of “hot” is white, and so is much of a scan: an analysis lays its findings over one.
    const cmapNome = isAroundZero(volume) ? SIGNED : fromAddress ? 'cool' : 'hot'
    finish({
      layer: {
        path,
        volume,
        cut: createSlicer(volume.dims),
        cmapNome,
        opacidade: 0.7,
        ...firstLimits(volume, before?.cmapNome ?? cmapNome),
        visivel: true,
        probabilidade: isProbability,
        misplaced: misplacementOf(base, volume),
        fromAddress,
        ...(before && lookOf(before)),
      },
    })
  } catch (error) {
    finish({ error: errorMessage(error) })
  }
}

/** How a person has it drawn. Limits that nobody chose follow the file's values. */
function lookOf(layer: OverlayLayer) {
  const { cmapNome, opacidade, visivel, lowerThreshold, upperThreshold } = layer
  return { cmapNome, opacidade, visivel, ...(!hasFirstLimits(layer) && { lowerThreshold, upperThreshold }) }
}

function hasFirstLimits({ volume, cmapNome, lowerThreshold, upperThreshold }: OverlayLayer): boolean {
  const first = firstLimits(volume, cmapNome)
  return lowerThreshold === first.lowerThreshold && upperThreshold === first.upperThreshold
}

/** A map's weakest quarter is mostly noise, but the lowest labels are regions like the others. */
export function firstLimits({ stats, data }: Pick<NiftiVolume, 'stats' | 'data'>, cmapNome: OverlayColours) {
  const { min, max } = limitsReach(stats, cmapNome)
  const least = leastLabel(data)
  if (least !== null && least < max) return { lowerThreshold: least, upperThreshold: stats.max }
  if (max > 0) return { lowerThreshold: 0.25 * max, upperThreshold: max }
  return { lowerThreshold: min, upperThreshold: max > min ? max : min + 1 }
}

/** Between what the limits can be moved: with both signs, the amounts that occur. */
export function limitsReach(stats: NiftiStats, cmapNome: OverlayColours): { min: number; max: number } {
  const { min, max } = stats
  return cmapNome === SIGNED ? { min: 0, max: Math.max(-min, max) } : { min, max }
}

/** Lets the person choose the file. */
export async function adicionarSobreposicao(view: VolumeView) {
  const store = overlayOf(view)
  const request = { fromAddress: false }
  store.setState({ request, error: null, mismatch: null })
  const finish = (error: string | null) => {
    if (store.getState().request === request) store.setState({ request: null, error })
  }
  try {
    const filter = { name: t('nifti.dialogo.filtro'), extensions: ENDINGS.volumeDialog }
    const [path] = await api.fs.pickFiles([filter])
    if (path) await carregarSobreposicao(view, path)
    else finish(null)
  } catch (error) {
    finish(errorMessage(error))
  }
}

export function atualizarSobreposicao(
  view: VolumeView,
  change: Partial<
    Pick<OverlayLayer, 'visivel' | 'cmapNome' | 'opacidade' | 'lowerThreshold' | 'upperThreshold'>
  >,
) {
  overlayOf(view).setState(({ layer }) => {
    if (!layer) return {}
    // Limits that nobody chose are other ones with both signs.
    const { cmapNome } = change
    const first = cmapNome && hasFirstLimits(layer) ? firstLimits(layer.volume, cmapNome) : null
    return { layer: { ...layer, ...first, ...change } }
  })
}

export function removerSobreposicao(view: VolumeView) {
  overlayOf(view).setState(NONE)
}

/** Opens the Lab with what brings a file onto the volume's grid. */
export function resample({ volume }: VolumeView, path: string) {
  openLab({ card: SCRIPT_REAMOSTRAGEM, files: [volume.filePath, path] })
}
