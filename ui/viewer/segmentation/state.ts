import { createStore, useStore } from 'zustand'
import type { TextKey } from '../../../shared/i18n'
import type { Segment } from '../kit'
import type { Misplacement } from '../planes/grids'
import { perView, useView, type VolumeView } from '../planes/view'
import { BACKGROUND, type Behind, behindInner } from './algorithms/behind'
import type { ClickSegmentOptions } from './algorithms/click'
import type { SegmentationState } from './algorithms/labels'
import type { LabelStatistics } from './algorithms/statistics'
import { initialParameters, type ToolParameters } from './parameters'
import { withInner } from './review/proposal'
import type { Review } from './review/review'
import type { Tool } from './tools'

export const SEGMENTATION_TAB = 'segmentacao'

/** The segmentation of one open volume, and the tools that edit it. */
export interface Editing {
  /** Null until a mask is created or opened. Its labels are edited in place: `version` tells when. */
  estado: SegmentationState | null
  /** Another one after every change of the labels. */
  version: number
  /** The same for what lies over them: the previews and the scribble. */
  previewVersion: number
  /** An id that may belong to no segment. */
  segmentoAtivo: number
  ferramenta: Tool
  parametros: ToolParameters
  /** What a click of that tool does now, by the keys that are held. */
  modoClique: NonNullable<ClickSegmentOptions['modo']>

  /** The tool whose computation is about to run, or runs. */
  ocupadoLocal: Tool | null
  /** The mask is being written, or another one read. */
  isSaving: boolean
  abrindo: boolean
  /** Sentences at the top of the panel, already translated. */
  aviso: string | null
  resultado: string | null

  /** What lies between the threshold's limits; null when there is nothing to apply. */
  thresholdPreview: Preview | null
  /** The limits have changed since. */
  isComputingPreview: boolean
  /** What was drawn with the contour tool: 1 in each voxel. */
  scribbled: Uint8Array | null
  /** The contour that is proposed for it. */
  contorno: (Preview & { inf: number; sup: number }) | null

  /** Of the labels that occur, a moment after they have changed. */
  estatisticas: LabelStatistics[]
  statsSujas: boolean
  historico: { passos: number; bytes: number; podeRefazer: boolean }
  /** How often the labels were changed for good, and how many of these changes the last written file holds. */
  changes: number
  savedChanges: number
  /** The file that was last written of this mask. */
  lastMask: string | null
  /** The opened file lies elsewhere than the volume. */
  foraDoLugar: { path: string; misplaced: Misplacement } | null
  /** When a model proposed the segments. */
  revisao: Review | null

  /** Of the labels over the image, from 0 to 1. */
  opacidade: number
  /** Waits for the person. */
  pergunta: Question | null
}

interface Question {
  titulo: TextKey
  texto: TextKey
  valores?: Record<string, string>
  confirmar: TextKey
  /** Nothing is lost by a yes. */
  harmless?: true
  answer(yes: boolean): void
}

/** A mask over the volume that could be added to the active segment. */
export interface Preview {
  /** Not 0 inside. */
  mascara: Uint8Array
  voxels: number
}

/** What is known of each mask, before anything is done to it. */
export const NO_MASK = {
  estado: null,
  segmentoAtivo: 1,
  aviso: null,
  resultado: null,
  scribbled: null,
  contorno: null,
  estatisticas: [],
  statsSujas: false,
  historico: { passos: 0, bytes: 0, podeRefazer: false },
  changes: 0,
  savedChanges: 0,
  lastMask: null,
  foraDoLugar: null,
  revisao: null,
} satisfies Partial<Editing>

export const editorOf = perView((view) =>
  createStore<Editing>(() => ({
    ...NO_MASK,
    version: 0,
    previewVersion: 0,
    ferramenta: 'nenhuma',
    parametros: initialParameters(view.volume),
    modoClique: 'substituir',
    ocupadoLocal: null,
    isSaving: false,
    abrindo: false,
    thresholdPreview: null,
    isComputingPreview: false,
    opacidade: 0.45,
    pergunta: null,
  })),
)

export function useEditor<T>(select: (state: Editing) => T): T {
  return useStore(editorOf(useView()), select)
}

export function setParameters(view: VolumeView, change: Partial<ToolParameters>) {
  editorOf(view).setState(({ parametros }) => ({ parametros: { ...parametros, ...change } }))
}

/** Shows other previews, or what was drawn for them. Their arrays may be the same ones. */
export function showPreview(
  view: VolumeView,
  change: Partial<Pick<Editing, 'thresholdPreview' | 'isComputingPreview' | 'scribbled' | 'contorno'>>,
) {
  editorOf(view).setState(({ previewVersion }) => ({ ...change, previewVersion: previewVersion + 1 }))
}

/** Lets the person decide before something costly goes on. */
export function ask(view: VolumeView, question: Omit<Question, 'answer'>): Promise<boolean> {
  return new Promise((resolve) => {
    const answer = (yes: boolean) => {
      editorOf(view).setState({ pergunta: null })
      resolve(yes)
    }
    editorOf(view).setState({ pergunta: { ...question, answer } })
  })
}

/** There are changes, or decisions, that no file holds. Of an empty mask there is nothing to save. */
export function isUnsaved(state: Editing): boolean {
  const { changes, savedChanges, statsSujas, estatisticas, revisao } = state
  if (revisao && revisao.verdict !== revisao.savedVerdict) return true
  return changes !== savedChanges && (statsSujas || estatisticas.length > 0)
}

/** Ids of what leaves the mask when it is saved. */
export function refusedSegments({ revisao }: Editing): number[] {
  const decisions = [...(revisao?.verdict.decisoes ?? [])]
  return decisions.filter(([, decisao]) => decisao === 'recusado').map(([id]) => id)
}

/** Controls rest meanwhile. */
export function isBusy({ ocupadoLocal, isSaving, abrindo }: Editing): boolean {
  return ocupadoLocal !== null || isSaving || abrindo
}

export function activeSegment({ estado, segmentoAtivo }: Editing): Segment | undefined {
  return estado?.segmentos.find(({ id }) => id === segmentoAtivo)
}

/** Whether tools can write: there is an active segment, and it isn't locked. */
export function hasTarget(state: Editing): boolean {
  return activeSegment(state)?.bloqueado === false
}

/** Those that the active one can be combined with. */
export function otherSegments({ estado, segmentoAtivo }: Editing): Segment[] {
  return estado?.segmentos.filter(({ id }) => id !== segmentoAtivo) ?? []
}

/** The one that it will be combined with: as chosen, or else the first. */
export function otherSegment(state: Editing): Segment | undefined {
  const others = otherSegments(state)
  return others.find(({ id }) => id === state.parametros.outroSegmento) ?? others[0]
}

/**
 * Ids of the structures in which a segment lies, the next one first: what a tool takes from a core stays in the tumour. A
 * lesion lies where its class does.
 */
export function outerSegments(state: Editing, id: number): number[] {
  const { segmentos } = state.estado!
  const { classe = id } = segmentos.find((one) => one.id === id) ?? {}
  const around = segmentos
    .map((one) => ({ id: one.id, inner: innerSegments(state, one.id) }))
    .filter(({ inner }) => inner.includes(classe))
  return around.sort((a, b) => a.inner.length - b.inner.length).map((one) => one.id)
}

/** Looks at the labels as they are now: to be asked before any of the segment is taken away. */
export function behindSegment(state: Editing, id: number): Behind {
  const around = outerSegments(state, id)
  const whole = around.at(-1)
  if (whole === undefined) return BACKGROUND
  const { rotulos, dims } = state.estado!
  const withInside = (one: number) => [one, ...innerSegments(state, one)]
  return behindInner(rotulos, dims, withInside(id), withInside(whole), around[0]!)
}

/** Ids of those that lie inside a segment: its row counts their voxels, too. */
export function innerSegments({ estado, revisao }: Editing, id: number): number[] {
  return withInner(estado?.segmentos ?? [], revisao?.proposta.segmentos ?? [], id).slice(1)
}
