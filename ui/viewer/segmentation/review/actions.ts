import type { TextKey } from '../../../../shared/i18n'
import type { ReviewDecision } from '../../../../shared/rigor'
import type { VolumeView } from '../../planes/view'
import { type LockedIds, rotulosBloqueados, type SegmentationState } from '../algorithms/labels'
import { orPutBack } from '../runTool'
import { knownSegments } from '../segments'
import { type Editing, editorOf, outerSegments } from '../state'
import { abrirPasso, fecharPasso, publicar } from '../undo'
import { limparSegmento, restaurarProposta } from './changes'
import { findCompanions } from './companions'
import { withLesions } from './proposal'
import type { Review } from './review'
import { withDecision } from './verdict'

/** A longer pause between two looks at the clock was the computer's. */
const LONGEST_MS = 90_000
const LOOK_MS = 60_000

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

/** Counts how long an unlocked proposal is on display, until the answered function is called. */
export function followReading(view: VolumeView): () => void {
  const store = editorOf(view)
  const { document } = globalThis
  const look = () => {
    const { estado, revisao } = store.getState()
    const isRead = !!estado && !isLocked(estado) && view.getState().displayed && !document?.hidden
    if (!revisao || isRead === (revisao.inicio !== null)) return
    if (isRead) changeReview(view, () => ({ inicio: Date.now() }))
    else changeReview(view, (review) => ({ readMs: readingTime(review), inicio: null }))
  }
  const keep = () => {
    if (store.getState().revisao?.inicio) {
      changeReview(view, (review) => ({ readMs: readingTime(review), inicio: Date.now() }))
    }
  }
  const timer = setInterval(keep, LOOK_MS)
  document?.addEventListener('visibilitychange', look)
  const unsubscribe = [store.subscribe(look), view.subscribe(look)]
  return () => {
    clearInterval(timer)
    document?.removeEventListener('visibilitychange', look)
    for (const stop of unsubscribe) stop()
  }
}

/** In milliseconds, since the review began or was last saved. */
export function readingTime({ readMs, inicio }: Pick<Review, 'readMs' | 'inicio'>): number {
  return readMs + (inicio === null ? 0 : Math.max(0, Math.min(LONGEST_MS, Date.now() - inicio)))
}

export function decide(view: VolumeView, id: number, decisao: ReviewDecision) {
  const segments = knownSegments(editorOf(view).getState())
  changeReview(view, ({ verdict }) => ({
    verdict: { ...verdict, decisoes: withDecision(verdict.decisoes, segments, id, decisao) },
  }))
}

export function restoreSegment(view: VolumeView, id: number) {
  const state = editorOf(view).getState()
  const segments = knownSegments(state)
  const around = outerSegments(state, id)
  aplicarNaMascara(view, 'revisao.acao.restaurar', (rotulos, locked, { proposta }) => {
    for (const one of withLesions(segments, id)) {
      restaurarProposta(rotulos, proposta.proposta, one, locked, around)
    }
  })
}

/** Takes away what refusing it would. */
export function emptySegment(view: VolumeView, id: number) {
  const state = editorOf(view).getState()
  const all = withLesions(knownSegments(state), id)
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
