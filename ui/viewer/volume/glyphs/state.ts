import { createStore, type StoreApi, useStore } from 'zustand'
import { ENDINGS } from '../../../../shared/files'
import { api, errorMessage, t, unwrap } from '../../../shell'
import { type Misplacement, misplacementOf } from '../../planes/grids'
import { perView, useView, type VolumeView } from '../../planes/view'
import { lmaxDeCoeficientes, nCoeficientes } from './harmonics'
import { createCutter, type FodfField, type GlyphCutter } from './sections'

/** How the coefficients are meant; files name it in their description. */
export const CONVENCAO_SUPORTADA = 'descoteaux07'
export const DIRECTION_COUNTS = [32, 64, 128] as const

/** Fibre orientations drawn over the slices. */
export interface GlyphLayer {
  path: string
  campo: FodfField
  /** Whose way of writing coefficients the file names. */
  declared: typeof CONVENCAO_SUPORTADA | 'MRtrix' | null
  misplaced: Misplacement | null
  visivel: boolean
  /** At 1 each glyph fills its voxel. */
  escala: number
  soCruzamentos: boolean
  nDirecoes: (typeof DIRECTION_COUNTS)[number]
  /** In pixels of the screen. */
  espessura: number
  /** Cuts the glyphs out of the field. */
  cutter: GlyphCutter
  /** Of each voxel that was asked for, how many orientations it has. */
  peaks: Map<number, number>
}

interface GlyphState {
  layer: GlyphLayer | null
  loading: boolean
  error: string | null
  /** Of the coefficients that are being read. */
  progress: { done: number; total: number } | null
  /** Of each pane: the glyphs drawn, and every how many voxels. */
  drawn: Partial<Record<string, { count: number; step: number }>>
}

const NONE: GlyphState = { layer: null, loading: false, error: null, progress: null, drawn: {} }

export const glyphsOf = perView((): StoreApi<GlyphState> => createStore<GlyphState>(() => NONE))

export function useGlyphs<T>(select: (state: GlyphState) => T): T {
  return useStore(glyphsOf(useView()), select)
}

/** Lets the person choose the file of coefficients. */
export async function abrirGlifos(view: VolumeView): Promise<void> {
  try {
    const filter = { name: t('nifti.dialogo.filtro'), extensions: ENDINGS.niftiDialog }
    const [path] = await api.fs.pickFiles([filter])
    if (path) await carregarGlifos(view, path)
  } catch (error) {
    glyphsOf(view).setState({ error: errorMessage(error) })
  }
}

/** Reads the coefficients once more, and draws them as before. */
export async function rereadGlyphs(view: VolumeView) {
  const { layer } = glyphsOf(view).getState()
  if (!layer) return
  await carregarGlifos(view, layer.path)
  const { visivel, escala, espessura, nDirecoes, soCruzamentos } = layer
  atualizarGlifos(view, { visivel, escala, espessura, nDirecoes, soCruzamentos })
}

async function carregarGlifos(view: VolumeView, path: string): Promise<void> {
  const store = glyphsOf(view)
  store.setState({ loading: true, error: null, progress: null })
  try {
    const layer = await readField(view, path, (progress) => store.setState({ progress }))
    if (layer) store.setState({ layer })
  } catch (error) {
    store.setState({ error: errorMessage(error) })
  }
  store.setState({ loading: false, progress: null })
}

async function readField(
  { volume: base, ended }: VolumeView,
  path: string,
  onProgress: (progress: GlyphState['progress']) => void,
): Promise<GlyphLayer | null> {
  const file = unwrap(await api.img.nifti(path))
  if (file.dims.some((count, axis) => count !== base.dims[axis])) {
    const [arquivo, volume] = [file.dims.join(' × '), base.dims.join(' × ')]
    throw new Error(t('nifti.glifos.erro_geometria', { base: volume, arquivo }))
  }
  const total = Math.max(1, file.timePoints)
  const lmax = lmaxDeCoeficientes(total)
  if (lmax === null) throw new Error(t('nifti.glifos.erro_ncoef', { n: total }))
  const sub = []
  for (let frame = 0; frame < total; frame++) {
    sub.push(unwrap(await api.img.niftiVolume(path, frame)).data)
    if (ended.aborted) return null
    onProgress({ done: frame + 1, total })
  }
  const { affine, description } = file.header
  const declared = conventionIn(description)
  const campo = { sub, dims: base.dims, lmax, mrtrix: declared === 'MRtrix' ? affine : undefined }
  const peaks = new Map<number, number>()
  return {
    ...{ path, campo, declared, peaks, cutter: createCutter(campo, 64, peaks) },
    misplaced: misplacementOf(base, file),
    ...{ visivel: true, escala: 1, soCruzamentos: false, nDirecoes: 64, espessura: 1.2 },
  }
}

function conventionIn(description: string): GlyphLayer['declared'] {
  const text = description.toLowerCase()
  if (text.includes(CONVENCAO_SUPORTADA)) return CONVENCAO_SUPORTADA
  return text.includes('mrtrix') ? 'MRtrix' : null
}

export function atualizarGlifos(
  view: VolumeView,
  change: Partial<Pick<GlyphLayer, 'visivel' | 'escala' | 'espessura' | 'nDirecoes' | 'soCruzamentos'>>,
) {
  glyphsOf(view).setState(({ layer }) => {
    if (!layer) return {}
    const next = { ...layer, ...change }
    if (next.nDirecoes !== layer.nDirecoes) next.cutter = createCutter(next.campo, next.nDirecoes, next.peaks)
    return { layer: next }
  })
}

export function removerGlifos(view: VolumeView) {
  glyphsOf(view).setState(NONE)
}

export function coefficientsOf({ campo }: GlyphLayer): number {
  return nCoeficientes(campo.lmax)
}
