import { ENDINGS } from '../../../shared/files'
import type { Triple } from '../../../shared/imaging'
import { api, baseName, errorMessage, number, t, tellFailure, unwrap, useStore } from '../../shell'
import { assinarMascaras, type LiveMaskEntry, type Segment } from '../kit'
import {
  construirIndice,
  geometriaDoVolume,
  montarTck,
  type Papel,
  rotulosDeVolume,
  SelecionadorDeTratos,
  type StreamlineBuffers,
  type TractRegion,
  type VolumeGeometry,
} from '../streamlines'
import type { TractState, TractView } from './state'

const PALETA_ROTULOS = [
  '#ef4444',
  '#f97316',
  '#f59e0b',
  '#facc15',
  '#a3e635',
  '#22c55e',
  '#14b8a6',
  '#38bdf8',
  '#6366f1',
  '#a855f7',
  '#ec4899',
  '#94a3b8',
]

export function corDeRotulo(id: number): string {
  return PALETA_ROTULOS[(Math.max(1, id) - 1) % PALETA_ROTULOS.length]!
}

/** The segmentations being edited, then the labels of a file, unless that volume is being edited too. */
export function masksOf({ mascarasVivas, mascaraDeArquivo }: TractState): LiveMaskEntry[] {
  const isLive = mascarasVivas.some(({ chave }) => chave === mascaraDeArquivo?.chave)
  return mascaraDeArquivo && !isLive ? [...mascarasVivas, mascaraDeArquivo] : [...mascarasVivas]
}

/** The chosen one, or the first while that is away. */
export function maskOf(state: TractState): LiveMaskEntry | null {
  const masks = masksOf(state)
  return masks.find(({ chave }) => chave === state.chaveMascara) ?? masks[0] ?? null
}

export function geometryOf(mask: LiveMaskEntry | null): VolumeGeometry | null {
  return mask?.afim ? geometriaDoVolume(mask.dims, mask.afim) : null
}

/** In the mask's order. */
export function regionsOf(state: TractState): TractRegion[] {
  const segments = maskOf(state)?.segmentos ?? []
  return segments.flatMap(({ id }) => {
    const papel = state.papeis[id]
    return papel ? [{ id, papel }] : []
  })
}

export function isFiltered({ selecao }: TractState): boolean {
  return selecao !== null && !selecao.semRegioes
}

/** Keeps the selection up to date with the masks, also while they are painted. */
export function followRegions(view: TractView): () => void {
  let frame = 0
  let built: { places?: Float32Array; grid: string } = { grid: '' }
  let selected: unknown[] = []

  const build = (buffers: StreamlineBuffers, geometry: VolumeGeometry) => {
    try {
      const index = construirIndice(buffers.posicoes, buffers.offsets, geometry)
      view.selector = new SelecionadorDeTratos(index)
      const { voxelsUnicos, bytes, msConstrucao: ms, foraDoVolume } = index
      view.setState({ indice: { voxels: voxelsUnicos.length, bytes, ms, foraDoVolume } })
    } catch (error) {
      view.setState({ erroRegioes: errorMessage(error) })
    }
    view.setState({ construindoIndice: false })
  }

  const follow = (state: TractState) => {
    const mask = maskOf(state)
    const { buffers } = state
    const geometry = geometryOf(mask)
    const grid = mask && geometry ? JSON.stringify([mask.chave, mask.dims, mask.afim]) : ''
    if (buffers?.posicoes !== built.places || grid !== built.grid) {
      cancelAnimationFrame(frame)
      view.selector = null
      selected = []
      built = { places: buffers?.posicoes, grid }
      const building = Boolean(buffers && geometry)
      view.setState({ indice: null, selecao: null, construindoIndice: building })
      if (building) view.setState({ erroRegioes: null })
      // The page first shows that it is at work.
      if (buffers && geometry) {
        frame = requestAnimationFrame(() => {
          frame = requestAnimationFrame(() => build(buffers, geometry))
        })
      }
      return
    }
    const wanted = [view.selector, mask?.rotulos, mask?.versao, state.papeis]
    if (!view.selector || wanted.every((part, i) => part === selected[i])) return
    selected = wanted
    // A brush changes more often than the picture can follow.
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => {
      const latest = view.getState()
      view.selector?.definirRegioes(regionsOf(latest))
      view.setState({ selecao: view.selector?.atualizar(maskOf(latest)?.rotulos ?? null) ?? null })
    })
  }

  const stops = [view.subscribe(follow), assinarMascaras((mascarasVivas) => view.setState({ mascarasVivas }))]
  return () => {
    for (const stop of stops) stop()
    cancelAnimationFrame(frame)
    view.selector = null
  }
}

export function chooseMask(view: TractView, chaveMascara: string) {
  view.setState({ chaveMascara, papeis: {} })
}

export function definirPapel(view: TractView, id: number, papel: Papel | null) {
  view.setState(({ papeis: { [id]: _, ...others } }) => ({
    papeis: papel ? { ...others, [id]: papel } : others,
  }))
}

/** Takes the labels of a file as regions. */
export async function abrirMascara(view: TractView): Promise<void> {
  view.setState({ erroRegioes: null })
  try {
    const filter = { name: t('tratos.regioes.filtro_nifti'), extensions: ENDINGS.niftiDialog }
    const [path] = await api.fs.pickFiles([filter])
    if (!path) return
    const { dims, data, header } = unwrap(await api.img.nifti(path))
    const [x, y, z] = dims
    if (data.length < x * y * z) throw new Error(t('tratos.regioes.erro_tamanho'))
    const { rotulos, encontrados } = rotulosDeVolume(data.subarray(0, x * y * z))
    if (encontrados.length === 0) throw new Error(t('tratos.regioes.erro_sem_rotulos'))
    const mascaraDeArquivo: LiveMaskEntry = {
      ...{ chave: path, rotulo: baseName(path), dims: [x, y, z] as Triple, rotulos, afim: header.affine },
      ...{ segmentos: encontrados.map(segmentOf), segmentoAtivo: 0, versao: 1 },
    }
    view.setState({ mascaraDeArquivo, chaveMascara: path, papeis: {} })
  } catch (error) {
    view.setState({ erroRegioes: errorMessage(error) })
  }
}

/** The screen names it, in its own language. */
function segmentOf(id: number): Segment {
  return { id, valor: id, nome: '', cor: corDeRotulo(id), visivel: true, bloqueado: false }
}

/** Writes the streamlines that the regions leave. */
export async function exportarSelecao(view: TractView): Promise<void> {
  const { toast } = useStore.getState()
  const state = view.getState()
  const { buffers } = state
  if (!buffers || !view.selector || !isFiltered(state)) return
  // What is selected may change while the person looks for a folder.
  const chosen = view.selector.indicesSelecionados()
  if (chosen.length === 0) return toast({ kind: 'warning', title: t('tratos.regioes.exportar_vazio') })
  const { decimado, passo, feixesMostrados, totalFeixes } = buffers.selecao
  const sample = `1 em ${passo} (${feixesMostrados} de ${totalFeixes} do arquivo)`
  const name = baseName(view.path)
  const origin = [
    ['lumacrest_origem', name],
    [
      'lumacrest_selecao',
      regionsOf(state)
        .map(({ id, papel }) => `${papel}=${id}`)
        .join(' '),
    ],
    ['lumacrest_amostragem', decimado ? sample : 'arquivo inteiro'],
  ] as const
  try {
    const filter = { name: t('tratos.regioes.filtro_tck'), extensions: ['tck'] }
    const path = await api.fs.saveDialog(`${stemOf(name)}-selecao.tck`, [filter])
    if (!path) return
    unwrap(await api.fs.writeFile(path, montarTck(buffers.posicoes, buffers.offsets, chosen, origin)))
    const feixes = number(chosen.length)
    const message = decimado
      ? t('tratos.regioes.exportado_amostra', { feixes, passo: number(passo) })
      : t('tratos.regioes.exportado_texto', { feixes })
    toast({ kind: 'success', title: t('tratos.regioes.exportado'), message })
  } catch (error) {
    tellFailure('tratos.regioes.exportar_erro', error)
  }
}

/** "arco.trk" gives "arco". */
export function stemOf(name: string): string {
  return name.replace(/\.(trk|tck)$/i, '')
}
