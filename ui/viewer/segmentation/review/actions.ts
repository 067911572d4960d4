import type { TextKey } from '../../../../shared/i18n'
import type { ReviewDecision } from '../../../../shared/rigor'
import type { VolumeView } from '../../planes/view'
import { type LockedIds, rotulosBloqueados, type SegmentationState } from '../algorithms/labels'
import { orPutBack } from '../runTool'
import { knownSegments } from '../segments'
import { type Editing, editorOf, innerSegments } from '../state'
import type { Tool } from '../tools'
import { abrirPasso, fecharPasso, publicar } from '../undo'
import { limparSegmento, restaurarProposta } from './changes'
import { findCompanions } from './companions'
import { withLesions } from './proposal'
import type { Review } from './review'
import { withDecision } from './verdict'

const OP_RESTAURAR = 'revisao:restaurar-proposta'
const OP_LIMPAR = 'revisao:limpar-segmento'

/** Changes the review that is open, if there is one. */
export function changeReview(view: VolumeView, change: (review: Review) => Partial<Review>) {
  editorOf(view).setState(({ revisao }) => ({ revisao: revisao && { ...revisao, ...change(revisao) } }))
}

/** Looks again for what lies beside the proposal. */
export async function refreshCompanions(view: VolumeView) {
  const { revisao } = editorOf(view).getState()
  if (!revisao) return
  const companions = await findCompanions(revisao.proposta.caminho)
  changeReview(view, ({ proposta }) => (proposta === revisao.proposta ? companions : {}))
}

/** A proposal arrives so: nothing of it changes by accident. */
export function isLocked({ segmentos }: SegmentationState): boolean {
  return segmentos.length > 0 && segmentos.every(({ bloqueado }) => bloqueado)
}

export function destravarProposta(view: VolumeView) {
  editorOf(view).setState(({ estado }) => ({
    estado: estado && {
      ...estado,
      segmentos: estado.segmentos.map((segment) => ({ ...segment, bloqueado: false })),
    },
  }))
}

/** The time of a review counts from here on. */
export function followUnlocking(view: VolumeView): () => void {
  return editorOf(view).subscribe(({ estado, revisao }) => {
    if (estado && revisao?.inicio === null && !isLocked(estado)) {
      changeReview(view, () => ({ inicio: Date.now() }))
    }
  })
}

export function decide(view: VolumeView, id: number, decisao: ReviewDecision) {
  const segments = knownSegments(editorOf(view).getState())
  changeReview(view, ({ verdict }) => ({
    verdict: { ...verdict, decisoes: withDecision(verdict.decisoes, segments, id, decisao) },
  }))
}

export function registrarFerramenta(view: VolumeView, ferramenta: Tool) {
  // What is drawn for a contour is no label yet.
  if (ferramenta !== 'contorno') noteUse(view, ferramenta)
}

function noteUse(view: VolumeView, name: string) {
  if (editorOf(view).getState().revisao?.ferramentas.includes(name) === false) {
    changeReview(view, ({ ferramentas }) => ({ ferramentas: [...ferramentas, name] }))
  }
}

export function restoreSegment(view: VolumeView, id: number) {
  noteUse(view, OP_RESTAURAR)
  const segments = knownSegments(editorOf(view).getState())
  aplicarNaMascara(view, 'revisao.acao.restaurar', (rotulos, locked, { proposta }) => {
    for (const one of withLesions(segments, id)) {
      restaurarProposta(rotulos, proposta.proposta, one, locked)
    }
  })
}

export function emptySegment(view: VolumeView, id: number) {
  noteUse(view, OP_LIMPAR)
  const all = [id, ...innerSegments(editorOf(view).getState(), id)]
  aplicarNaMascara(view, 'revisao.acao.limpar', (rotulos, locked) => {
    for (const one of all) limparSegmento(rotulos, one, locked)
  })
}

/** Changes the labels as one step. */
function aplicarNaMascara(
  view: VolumeView,
  name: TextKey,
  change: (rotulos: Uint8Array, locked: LockedIds, review: Review) => void,
) {
  const { estado, revisao }: Editing = editorOf(view).getState()
  if (!estado || !revisao) return
  orPutBack(view, () => {
    const step = abrirPasso(view, name)
    change(estado.rotulos, rotulosBloqueados(estado.segmentos), revisao)
    publicar(view)
    fecharPasso(view, step)
  })
}
