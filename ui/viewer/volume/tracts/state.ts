import { createStore, type StoreApi, useStore } from 'zustand'
import { ENDINGS } from '../../../../shared/files'
import type { TractInfo, Triple } from '../../../../shared/imaging'
import { api, errorMessage, number, t } from '../../../shell'
import { perView, useView, type VolumeView } from '../../planes/view'
import { editorOf } from '../../segmentation/state'
import {
  conferirAlinhamento,
  construirIndice,
  espessuraPadraoMm,
  followRegions,
  geometriaDoVolume,
  loadTract,
  type Misalignment,
  prepararTratosEmCorte,
  type RegionChoice,
  type SelectionRole,
  type SliceTracts,
  type TractRegion,
  type TractSelection,
} from '../../streamlines'

/** Streamlines drawn over the slices. */
export interface TractLayer {
  path: string
  preparo: SliceTracts
  info: TractInfo
  visivel: boolean
  /** Of the slab around each slice. */
  espessuraMm: number
  /** In pixels of the screen. */
  lineWidth: number
  opacidade: number
  modoCor: 'direcao' | 'uniforme'
  cor: string
}

interface TractState {
  layer: TractLayer | null
  loading: boolean
  error: string | null
  /** Of segments, by their numbers. */
  papeis: Readonly<Record<number, SelectionRole>>
  /** The streamlines are being looked up in the volume's voxels. */
  indexing: boolean
  /** Its marks hold until the next selection. */
  selection: TractSelection | null
  /** Of each pane: the pieces drawn, every how many streamlines, and how long finding them took. */
  drawn: Partial<Record<string, { count: number; step: number; ms: number }>>
}

const NONE: TractState = {
  ...{ layer: null, loading: false, error: null, papeis: {}, indexing: false, selection: null, drawn: {} },
}

export const tractsOf = perView((view): StoreApi<TractState> => {
  const store = createStore<TractState>(() => NONE)
  followSegments(view, store)
  return store
})

export function useTracts<T>(select: (state: TractState) => T): T {
  return useStore(tractsOf(useView()), select)
}

/** Lets the person choose the tractogram. */
export async function abrirTratos(view: VolumeView): Promise<void> {
  try {
    const [path] = await api.fs.pickFiles([
      { name: t('nifti.tratos.titulo'), extensions: ENDINGS.tractDialog },
    ])
    if (path) await carregarTratos(view, path)
  } catch (error) {
    tractsOf(view).setState({ error: errorMessage(error) })
  }
}

/** Reads the tractogram once more, and draws it as before. */
export function rereadTracts(view: VolumeView) {
  const { layer } = tractsOf(view).getState()
  if (!layer) return
  const { path, info: _info, preparo: _preparo, ...look } = layer
  carregarTratos(view, path, look)
}

async function carregarTratos(view: VolumeView, path: string, look: Look = {}): Promise<void> {
  const store = tractsOf(view)
  store.setState({ loading: true, error: null })
  try {
    const { info, tracto } = await loadTract(path)
    const { dims, header } = view.volume
    const pixDims = [0, 1, 2].map((axis) => {
      const size = header.pixDims[axis]!
      return size > 0 && size < Infinity ? size : 1
    }) as Triple
    const grid = { dims, pixDims, afim: header.affine }
    const fault = conferirAlinhamento(tracto, grid)
    if (fault) throw new Error(mensagemAlinhamento(fault))
    if (view.ended.aborted) return
    const layer: TractLayer = {
      ...{ path, info, preparo: prepararTratosEmCorte(tracto, grid), visivel: true },
      ...{ espessuraMm: espessuraPadraoMm(pixDims), lineWidth: 1.2, opacidade: 0.9 },
      ...{ modoCor: 'direcao', cor: '#f8fafc', ...look },
    }
    store.setState({ layer })
  } catch (error) {
    store.setState({ error: errorMessage(error) })
  }
  store.setState({ loading: false })
}

function mensagemAlinhamento(fault: Misalignment): string {
  switch (fault.motivo) {
    case 'volume_sem_afim':
      return t('nifti.tratos.alinhamento_volume_sem_afim')
    case 'volume_afim_singular':
      return t('nifti.tratos.alinhamento_volume_singular')
    case 'tracto_sem_afim':
      return t('nifti.tratos.alinhamento_tracto_sem_afim')
    case 'dims_diferentes': {
      const [volume, tracto] = [fault.dimsVolume, fault.dimsTracto].map((dims) => dims.join(' × '))
      return t('nifti.tratos.alinhamento_dims', { volume: volume!, tracto: tracto! })
    }
    case 'afim_diferente':
      return t('nifti.tratos.alinhamento_afim', { diferenca: number(fault.maiorDiferenca, 3) })
  }
}

type Look = Partial<Omit<TractLayer, 'path' | 'preparo' | 'info'>>

export function atualizarTratos(view: VolumeView, change: Look) {
  tractsOf(view).setState(({ layer }) => ({ layer: layer && { ...layer, ...change } }))
}

export function removerTratos(view: VolumeView) {
  tractsOf(view).setState(NONE)
}

export function definirPapel(view: VolumeView, id: number, papel: SelectionRole | null) {
  tractsOf(view).setState(({ papeis: { [id]: _, ...others } }) => ({
    papeis: papel ? { ...others, [id]: papel } : others,
  }))
}

/** Keeps the selection up to date with the segments. */
function followSegments(view: VolumeView, store: StoreApi<TractState>) {
  const editor = editorOf(view)
  const choice = (): RegionChoice | null => {
    const { layer, papeis } = store.getState()
    const { estado, version } = editor.getState()
    const geometry = geometriaDoVolume(view.volume.dims, view.volume.header.affine)
    if (!layer || !geometry) return null
    const { preparo } = layer
    return {
      key: [preparo],
      lookUp: () => construirIndice(preparo.mundo, preparo.offsets, geometry),
      idle: regionsOf(view).length === 0,
      labels: estado?.rotulos ?? null,
      changes: [estado, version, papeis],
      regions: () => regionsOf(view),
    }
  }
  const { follow } = followRegions(choice, {
    onLookUp: (lookUp) =>
      store.setState({
        selection: null,
        indexing: lookUp.state === 'running',
        // Without regions it isn't tried again and again.
        ...(lookUp.state === 'failed' && { error: lookUp.reason, papeis: {} }),
      }),
    onSelection: (selection) => store.setState({ selection }),
  })
  store.subscribe(({ layer, papeis }, before) => {
    if (layer?.preparo !== before.layer?.preparo || papeis !== before.papeis) follow()
  })
  editor.subscribe(({ estado, version }, before) => {
    if (estado !== before.estado || version !== before.version) follow()
  })
}

/** In the order of the segments. */
function regionsOf(view: VolumeView): TractRegion[] {
  const { papeis } = tractsOf(view).getState()
  return (editorOf(view).getState().estado?.segmentos ?? []).flatMap(({ id }) => {
    const papel = papeis[id]
    return papel ? [{ id, papel }] : []
  })
}
