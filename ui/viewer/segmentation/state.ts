import { createStore, useStore } from 'zustand'
import type { Segment } from '../kit'
import { perView, useView, type VolumeView } from '../volume/view'
import type { ClickSegmentOptions } from './algorithms/click'
import type { SegmentationState } from './algorithms/labels'
import type { LabelStatistics } from './algorithms/statistics'
import { initialParameters, type ToolParameters } from './parameters'
import type { Ferramenta } from './tools'

export const SEGMENTATION_TAB = 'segmentacao'

/** The segmentation of one open volume, and the tools that edit it. */
export interface Editing {
  /** Null until a mask is created or opened. Its labels are edited in place: `contador` tells when. */
  estado: SegmentationState | null
  /** Another one after every change of the labels or of a preview. */
  contador: number
  /** An id that may belong to no segment. */
  segmentoAtivo: number
  ferramenta: Ferramenta
  parametros: ToolParameters
  /** What a click of that tool does now, by the keys that are held. */
  modoClique: NonNullable<ClickSegmentOptions['modo']>

  /** The tool whose computation is about to run, or runs. */
  ocupadoLocal: Ferramenta | null
  /** The mask is being written. */
  salvando: boolean
  /** Sentences at the top of the panel, already translated. */
  aviso: string | null
  resultado: string | null

  /** What lies between the threshold's limits; null when there is nothing to apply. */
  previaLimiar: Preview | null
  /** The limits have changed since. */
  calculandoPrevia: boolean
  /** What was drawn with the contour tool: 1 in each voxel. */
  risco: Uint8Array | null
  /** The contour that is proposed for it. */
  proposta: (Preview & { inf: number; sup: number }) | null

  /** Of the labels that occur, a moment after they have changed. */
  estatisticas: LabelStatistics[]
  statsSujas: boolean
  historico: { passos: number; bytes: number; podeRefazer: boolean }

  /** Of the labels over the image, from 0 to 1. */
  opacidade: number
}

/** A mask over the volume that could be added to the active segment. */
export interface Preview {
  mascara: Uint8Array
  voxels: number
}

export const editorOf = perView((view) =>
  createStore<Editing>(() => ({
    estado: null,
    contador: 0,
    segmentoAtivo: 1,
    ferramenta: 'nenhuma',
    parametros: initialParameters(view.volume),
    modoClique: 'substituir',
    ocupadoLocal: null,
    salvando: false,
    aviso: null,
    resultado: null,
    previaLimiar: null,
    calculandoPrevia: false,
    risco: null,
    proposta: null,
    estatisticas: [],
    statsSujas: false,
    historico: { passos: 0, bytes: 0, podeRefazer: false },
    opacidade: 0.45,
  })),
)

export function useEditor<T>(select: (state: Editing) => T): T {
  return useStore(editorOf(useView()), select)
}

export function setParameters(view: VolumeView, change: Partial<ToolParameters>) {
  editorOf(view).setState(({ parametros }) => ({ parametros: { ...parametros, ...change } }))
}

/** Controls rest meanwhile. */
export function isBusy({ ocupadoLocal, salvando }: Editing): boolean {
  return ocupadoLocal !== null || salvando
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
