/*
 * Joins label masks to streamlines: it settles which mask counts, turns its labels and their roles
 * into regions, and keeps the view's selection in step with them. followMasks drives this. Each
 * state change is read through choiceOf, and the index and the selection come back through
 * callbacks into the same state. `view.selector` stands beside the state and is set just while a
 * finished index exists, so the export does nothing before that. A mask read from a file takes its
 * path as key, which is how it is matched with a volume being edited.
 */
import { ENDINGS, withoutEnding } from '../../../shared/files'
import type { Triple } from '../../../shared/imaging'
import { api, baseName, errorMessage, number, saveFile, t, unwrap, useStore } from '../../shell'
import { assinarMascaras, type LiveMaskEntry, type Segment } from '../kit'
import {
  construirIndice,
  followRegions,
  geometriaDoVolume,
  montarTck,
  type RegionChoice,
  rotulosDeVolume,
  type SelectionRole,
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

/**
 * Id 1 takes the first colour, id 12 the last, and id 13 the first again, as (13 - 1) % 12 = 0.
 * Ids below 1 are raised to 1, because a negative remainder would fall outside the palette.
 */
export function corDeRotulo(id: number): string {
  return PALETA_ROTULOS[(Math.max(1, id) - 1) % PALETA_ROTULOS.length]!
}

/** The segmentations being edited, then the labels of a file, unless that volume is being edited too. */
export function masksOf({ mascarasVivas, mascaraDeArquivo }: TractState): LiveMaskEntry[] {
  // The same volume has the same `chave` in both places. The copy being edited wins, so a search
  // by key cannot land on the older labels of the file.
  const isLive = mascarasVivas.some(({ chave }) => chave === mascaraDeArquivo?.chave)
  return mascaraDeArquivo && !isLive ? [...mascarasVivas, mascaraDeArquivo] : [...mascarasVivas]
}

/** The chosen one, or the first while that is away. */
export function maskOf(state: TractState): LiveMaskEntry | null {
  const masks = masksOf(state)
  // `chaveMascara` is not cleared when nothing matches, so the choice counts again once that mask
  // is back. Without any mask the answer is null.
  return masks.find(({ chave }) => chave === state.chaveMascara) ?? masks[0] ?? null
}

/**
 * A mask without an affine has no place in space. It gives null here, and choiceOf then offers no
 * choice.
 */
export function geometryOf(mask: LiveMaskEntry | null): VolumeGeometry | null {
  return mask?.afim ? geometriaDoVolume(mask.dims, mask.afim) : null
}

/** In the mask's order. */
export function regionsOf(state: TractState): TractRegion[] {
  const segments = maskOf(state)?.segmentos ?? []
  // Goes through the mask's segments and not through `papeis`, so a role for an id that the mask
  // lacks is ignored. Segments 1, 2 and 3 with a role for 2 alone give one region.
  return segments.flatMap(({ id }) => {
    const papel = state.papeis[id]
    return papel ? [{ id, papel }] : []
  })
}

/**
 * A selection can exist although no region was chosen. That counts as unfiltered, just like having
 * no selection yet.
 */
export function isFiltered({ selecao }: TractState): boolean {
  return selecao !== null && !selecao.semRegioes
}

/** Keeps the selection up to date with the masks. Answers how to stop. */
export function followMasks(view: TractView): () => void {
  const { follow, end } = followRegions(() => choiceOf(view.getState()), {
    onLookUp(lookUp) {
      const { indice } = lookUp.state === 'done' ? lookUp.selector : {}
      // Set before the state, because setState calls its subscribers at once and they may already
      // look for the selector.
      view.selector = lookUp.state === 'done' ? lookUp.selector : null
      // The old selection belongs to the previous index, so every report drops it. A running
      // look-up clears the earlier error, a failed one gives its reason, and a finished one leaves
      // `erroRegioes` alone.
      view.setState({
        selecao: null,
        construindoIndice: lookUp.state === 'running',
        indice: indice
          ? {
              voxels: indice.voxelsUnicos.length,
              bytes: indice.bytes,
              ms: indice.msConstrucao,
              foraDoVolume: indice.foraDoVolume,
            }
          : null,
        ...(lookUp.state === 'running' && { erroRegioes: null }),
        ...(lookUp.state === 'failed' && { erroRegioes: lookUp.reason }),
      })
    },
    // This write wakes `follow` once more through the subscription below. `selecao` is no part of
    // what choiceOf returns, so the choice it then reads has the same contents.
    onSelection: (selecao) => view.setState({ selecao }),
  })
  const stops = [view.subscribe(follow), assinarMascaras((mascarasVivas) => view.setState({ mascarasVivas }))]
  return () => {
    // The subscriptions go first, so that no later change of state calls `follow` after `end`.
    for (const stop of stops) stop()
    end()
    view.selector = null
  }
}

function choiceOf(state: TractState): RegionChoice | null {
  const { buffers, papeis } = state
  const mask = maskOf(state)
  const geometry = geometryOf(mask)
  if (!buffers || !mask || !geometry) return null
  // The key holds what the index is built from: the positions themselves and the grid as text, so
  // that a new mask object with equal values gives equal text. Labels and roles are listed apart
  // under `changes`, since they alter the selection but not the index.
  return {
    key: [buffers.posicoes, JSON.stringify([mask.chave, mask.dims, mask.afim])],
    lookUp: () => construirIndice(buffers.posicoes, buffers.offsets, geometry),
    labels: mask.rotulos,
    changes: [mask.versao, papeis],
    // Uses the state that this choice was made from, so the regions match the labels beside them.
    regions: () => regionsOf(state),
  }
}

/**
 * Roles are kept by label id, and the same id may mean something else in another mask, so they all
 * go.
 */
export function chooseMask(view: TractView, chaveMascara: string) {
  view.setState({ chaveMascara, papeis: {} })
}

/**
 * Null takes the id out instead of storing null. `papeis` is replaced and not changed in place,
 * since it is one of the `changes` that choiceOf hands over.
 */
export function definirPapel(view: TractView, id: number, papel: SelectionRole | null) {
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
    // When nothing is picked, `path` is undefined and the masks and roles stay. The file is read
    // before the state is written, so a failed read also leaves the earlier mask in place.
    if (path) view.setState({ mascaraDeArquivo: await readMask(path), chaveMascara: path, papeis: {} })
  } catch (error) {
    view.setState({ erroRegioes: errorMessage(error) })
  }
}

/** Reads the labels of the file once more. Those that are still there keep what they were chosen for. */
export async function rereadMask(view: TractView): Promise<void> {
  const before = view.getState().mascaraDeArquivo
  if (!before) return
  try {
    // Path, dimensions and affine may all be the same as before. The higher version then tells
    // choiceOf's `changes` that the labels were read again.
    const mask = await readMask(before.chave, before.versao + 1)
    // Another file may have been opened during the read. The entry is compared by identity, so a
    // late result is dropped.
    if (view.getState().mascaraDeArquivo === before)
      view.setState({ mascaraDeArquivo: mask, erroRegioes: null })
  } catch (error) {
    view.setState({ erroRegioes: errorMessage(error) })
  }
}

async function readMask(path: string, versao = 1): Promise<LiveMaskEntry> {
  const { dims, data, header } = unwrap(await api.img.nifti(path))
  const [x, y, z] = dims
  // A grid of 2 × 3 × 4 needs at least 24 values. Longer data is accepted, but only the first 24
  // are read for labels.
  if (data.length < x * y * z) throw new Error(t('tratos.regioes.erro_tamanho'))
  const { rotulos, encontrados } = rotulosDeVolume(data.subarray(0, x * y * z))
  if (encontrados.length === 0) throw new Error(t('tratos.regioes.erro_sem_rotulos'))
  return {
    chave: path,
    rotulo: baseName(path),
    dims: [x, y, z] as Triple,
    rotulos,
    afim: header.affine,
    segmentos: encontrados.map(segmentOf),
    segmentoAtivo: 0,
    versao,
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
  // Without an active filter there is nothing to export, and the call ends without a message.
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
  const feixes = number(chosen.length)
  const message = decimado
    ? t('tratos.regioes.exportado_amostra', { feixes, passo: number(passo) })
    : t('tratos.regioes.exportado_texto', { feixes })
  // Works on the `buffers` and `chosen` taken above. The indices refer to those very offsets, so a
  // later change of state cannot mix two loads.
  const content = () => montarTck(buffers.posicoes, buffers.offsets, chosen, origin)
  await saveFile(`${withoutEnding(name)}-selecao.tck`, content, {
    kind: t('tratos.regioes.filtro_tck'),
    failed: 'tratos.regioes.exportar_erro',
    saved: () => ({ title: t('tratos.regioes.exportado'), message }),
  })
}
