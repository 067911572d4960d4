import { createStore, useStore } from 'zustand'
import type { Triple } from '../../../../shared/imaging'
import { api, baseName, saveFile, t, tellFailure, unwrap, useStore as useShell } from '../../../shell'
import {
  type Annotation,
  type AnnotationKind,
  type AnnotationSet,
  adicionarMarcacao,
  aridadeDoTipo,
  caminhoDoSidecar,
  conjuntoVazio,
  criarMarcacao,
  desserializar,
  paraTabela,
  removerMarcacao,
  serializar,
  stemOf,
  type VoxelPoint,
} from '../../kit'
import { moveTo } from '../../planes/crosshair'
import { type PressAction, voxelDoPonto } from '../../planes/press'
import { perView, useView, type VolumeView } from '../../planes/view'
import { isConversion, rowsSince } from '../earlier'

export const ANNOTATIONS_TAB = 'marcacoes'

/** The reader's own limit. */
const MAX_FILE_BYTES = 20_000_000

interface Annotating {
  marcacoes: AnnotationSet | null
  /** The one last chosen in the list, by its id. */
  activeAnnotation: string | null
  /** There are changes that no file holds. */
  areAnnotationsUnsaved: boolean
  /** Of the next annotation. */
  annotationKind: AnnotationKind
  /** The points of the one that is being placed; null while none is. */
  emCurso: VoxelPoint[] | null
}

export const annotationsOf = perView((view) => {
  const store = createStore<Annotating>(() => ({
    marcacoes: null,
    activeAnnotation: null,
    areAnnotationsUnsaved: false,
    annotationKind: 'ponto',
    emCurso: null,
  }))
  const arquivo = baseName(view.original)
  const unsaved = { unsaved: () => t('nifti.marcacoes.nao_salvas', { arquivo }) }
  store.subscribe(({ areAnnotationsUnsaved, marcacoes }) => {
    // Of an empty set there is nothing to save.
    const annotations = areAnnotationsUnsaved && marcacoes?.marcacoes.length ? unsaved : null
    if (annotations !== (view.getState().marks.annotations ?? null))
      view.setState(({ marks }) => ({ marks: { ...marks, annotations } }))
  })
  return store
})

export function useAnnotations<T>(select: (state: Annotating) => T): T {
  return useStore(annotationsOf(useView()), select)
}

export const placePoint: PressAction = {
  takes: (view) => view.getState().tab === ANNOTATIONS_TAB && annotationsOf(view).getState().emCurso !== null,
  cursor: 'copy',
  press(view, at) {
    const [x, y, z] = voxelDoPonto(view, at)
    addPoint(view, { x, y, z })
    return null
  },
}

/** Ends the annotation with its last point. */
function addPoint(view: VolumeView, point: VoxelPoint) {
  const store = annotationsOf(view)
  const { emCurso, annotationKind, marcacoes } = store.getState()
  const points = [...(emCurso ?? []), point]
  if (points.length < aridadeDoTipo(annotationKind).min) return store.setState({ emCurso: points })
  const { dims, header } = view.volume
  const { pixDims, affine } = header
  const set = marcacoes ?? conjuntoVazio(view.original, dims, pixDims)
  const usedColours = set.marcacoes.map(({ cor }) => cor)
  const nome = t(`nifti.marcacoes.tipo.${annotationKind}`)
  const marcacao = criarMarcacao(annotationKind, points, { nome, usedColours, pixDims, affine })
  store.setState({ marcacoes: adicionarMarcacao(set, marcacao), areAnnotationsUnsaved: true, emCurso: null })
}

export function irParaMarcacao(view: VolumeView, { id, pontos: [first] }: Annotation) {
  if (!first) return
  moveTo(view, [first.x, first.y, first.z].map(Math.round) as Triple)
  annotationsOf(view).setState({ activeAnnotation: id })
}

export function remove(view: VolumeView, id: string) {
  annotationsOf(view).setState(({ marcacoes }) => ({
    marcacoes: marcacoes && removerMarcacao(marcacoes, id),
    areAnnotationsUnsaved: true,
  }))
}

export async function gravarMarcacoes(view: VolumeView) {
  const store = annotationsOf(view)
  const { marcacoes } = store.getState()
  if (!marcacoes) return
  const name = baseName(caminhoDoSidecar(view.original))
  const saved = await saveFile(name, () => serializar(marcacoes), {
    failed: 'nifti.captura.erro',
    saved: 'nifti.marcacoes.salvas',
  })
  // What was added while the file was being written isn't in it.
  if (saved && store.getState().marcacoes === marcacoes) store.setState({ areAnnotationsUnsaved: false })
}

export async function abrirMarcacoes(view: VolumeView) {
  try {
    const [path] = await api.fs.pickFiles([{ name: 'JSON', extensions: ['json'] }])
    if (!path) return
    const text = unwrap(await api.fs.readText(path, MAX_FILE_BYTES))
    const read = await readAnnotations(view, text)
    if (!read) return
    annotationsOf(view).setState({ marcacoes: read, areAnnotationsUnsaved: false })
    const title = t('nifti.marcacoes.carregadas', { n: read.marcacoes.length })
    useShell.getState().toast({ kind: 'success', title })
  } catch (error) {
    tellFailure('nifti.marcacoes.erro_carregar', error)
  }
}

/** Null when the person would rather leave them. */
export async function readAnnotations(view: VolumeView, text: string): Promise<AnnotationSet | null> {
  const { dims, header } = view.volume
  const read = desserializar(text, dims, header.pixDims)
  if ('codigo' in read) throw new Error(read.erro)
  const rows = await rowsSince(view, read.volumePath)
  if (!rows) return null
  const set = isConversion(read.volumePath) ? { ...read, volumePath: view.original } : read
  if (rows === 'same') return set
  const turned = ({ pontos, ...others }: Annotation) => ({
    ...others,
    pontos: pontos.map((point) => ({ ...point, y: dims[1] - 1 - point.y })),
  })
  return { ...set, marcacoes: set.marcacoes.map(turned) }
}

export async function exportarMarcacoes(view: VolumeView) {
  const { marcacoes } = annotationsOf(view).getState()
  if (!marcacoes) return
  const name = `${stemOf(view.volume.filePath)}.marcacoes.tsv`
  await saveFile(name, () => tabSeparated(marcacoes), {
    failed: 'nifti.captura.erro',
    saved: 'nifti.marcacoes.exportadas',
  })
}

function tabSeparated(set: AnnotationSet): string {
  const { colunas, linhas } = paraTabela(set)
  // A name or a note may hold what would end its cell.
  const line = (cells: readonly (string | number)[]) =>
    `${cells.map((cell) => String(cell).replace(/\s+/g, ' ')).join('\t')}\n`
  return [colunas, ...linhas].map(line).join('')
}
