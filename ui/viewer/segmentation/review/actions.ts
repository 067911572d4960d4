import type { Chave } from '../../../../shared/i18n'
import type { ReviewDecision } from '../../../../shared/rigor'
import type { VolumeView } from '../../planes/view'
import { type LockedIds, rotulosBloqueados, type SegmentationState } from '../algorithms/labels'
import { orPutBack } from '../runTool'
import { segmentosConhecidos } from '../segments'
import { type Editing, editorOf } from '../state'
import type { Ferramenta } from '../tools'
import { abrirPasso, fecharPasso, publicar } from '../undo'
import { limparSegmento, restaurarProposta } from './changes'
import { procurarAoLado } from './companions'
import { comLesoes } from './proposal'
import type { Review } from './review'
import { comDecisao } from './verdict'

const OP_RESTAURAR = 'revisao:restaurar-proposta'
const OP_LIMPAR = 'revisao:limpar-segmento'

/** Changes the review that is open, if there is one. */
export function mudarRevisao(view: VolumeView, change: (review: Review) => Partial<Review>) {
  editorOf(view).setState(({ revisao }) => ({ revisao: revisao && { ...revisao, ...change(revisao) } }))
}

/** Looks again for what lies beside the proposal. */
export async function atualizarAoLado(view: VolumeView) {
  const { revisao } = editorOf(view).getState()
  if (!revisao) return
  const companions = await procurarAoLado(revisao.proposta.caminho)
  mudarRevisao(view, ({ proposta }) => (proposta === revisao.proposta ? companions : {}))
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
      mudarRevisao(view, () => ({ inicio: Date.now() }))
    }
  })
}

export function decidir(view: VolumeView, id: number, decisao: ReviewDecision) {
  const segments = segmentosConhecidos(editorOf(view).getState())
  mudarRevisao(view, ({ parecer }) => ({
    parecer: { ...parecer, decisoes: comDecisao(parecer.decisoes, segments, id, decisao) },
  }))
}

export function registrarFerramenta(view: VolumeView, ferramenta: Ferramenta) {
  // What is drawn for a contour is no label yet.
  if (ferramenta !== 'contorno') noteUse(view, ferramenta)
}

function noteUse(view: VolumeView, name: string) {
  if (editorOf(view).getState().revisao?.ferramentas.includes(name) === false) {
    mudarRevisao(view, ({ ferramentas }) => ({ ferramentas: [...ferramentas, name] }))
  }
}

export function restaurarSegmento(view: VolumeView, id: number) {
  noteUse(view, OP_RESTAURAR)
  const segments = segmentosConhecidos(editorOf(view).getState())
  aplicarNaMascara(view, 'revisao.acao.restaurar', (rotulos, locked, { proposta }) => {
    for (const one of comLesoes(segments, id)) {
      restaurarProposta(rotulos, proposta.proposta, one, locked)
    }
  })
}

export function esvaziarSegmento(view: VolumeView, id: number) {
  noteUse(view, OP_LIMPAR)
  const segments = segmentosConhecidos(editorOf(view).getState())
  aplicarNaMascara(view, 'revisao.acao.limpar', (rotulos, locked) => {
    for (const one of comLesoes(segments, id)) limparSegmento(rotulos, one, locked)
  })
}

/** Changes the labels as one step. */
function aplicarNaMascara(
  view: VolumeView,
  name: Chave,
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
