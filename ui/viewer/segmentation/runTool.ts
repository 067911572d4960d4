import { t } from '../../shell'
import type { VolumeView } from '../planes/view'
import { rotulosBloqueados, type SegmentationState } from './algorithms/labels'
import { type Pieces, piecesOf } from './algorithms/pieces'
import { asOne } from './algorithms/whole'
import type { ToolParameters } from './parameters'
import { withLesions } from './review/proposal'
import { activeSegment, behindSegment, editorOf, hasTarget, innerSegments, isBusy } from './state'
import { ROTULO_FERRAMENTA, type Tool } from './tools'
import { abandonStep, abrirPasso, fecharPasso, publicar } from './undo'

/** What a tool works on. */
export interface Target extends SegmentationState {
  alvo: number
  bloqueados: Set<number>
  parametros: ToolParameters
  /** The segment's, as they were before the tool runs. */
  pieces: Pieces
  /** The intensities of the frame on display. */
  volume: Float32Array
}

/**
 * Runs a tool on the active segment and what lies inside it, as one step. `acao` changes the labels, and answers what tells of it once it is
 * known whether anything did change.
 */
export function runOnTarget(
  view: VolumeView,
  ferramenta: Tool,
  acao: (target: Target) => (changed: boolean) => string | null,
) {
  if (!alvoValido(view)) return
  executarPesado(view, ferramenta, () => {
    const state = editorOf(view).getState()
    const { estado, segmentoAtivo: alvo, parametros } = state
    if (!estado) return null
    const step = abrirPasso(view, ROTULO_FERRAMENTA[ferramenta])
    const bloqueados = rotulosBloqueados(estado.segmentos)
    const volume = view.getState().frame.data
    const [, ...lesions] = withLesions(estado.segmentos, alvo)
    const pieces = piecesOf(estado.rotulos, estado.dims, alvo, lesions)
    // To be split is what belongs to no lesion yet.
    const apart = ferramenta === 'componentes' ? lesions : []
    const inner = innerSegments(state, alvo).filter((id) => !apart.includes(id))
    const tell = asOne(estado.rotulos, alvo, inner, behindSegment(state, alvo), bloqueados, () =>
      acao({ ...estado, alvo, bloqueados, parametros, pieces, volume }),
    )
    publicar(view)
    return tell(fecharPasso(view, step))
  })
}

/** Says why, when there is nothing that tools could write into. */
function alvoValido(view: VolumeView): boolean {
  const store = editorOf(view)
  const state = store.getState()
  if (!state.estado) return false
  if (hasTarget(state)) return true
  store.setState({
    aviso: t(activeSegment(state) ? 'segmentacao.aviso.travado' : 'segmentacao.aviso.sem_segmento'),
  })
  return false
}

/** Answers the sentence that tells what came of it, or null. */
export type HeavyAction = () => string | null | Promise<string | null>

/** Runs what takes a while, once the page shows that it does. What is asked meanwhile is left out. */
export async function executarPesado(view: VolumeView, ferramenta: Tool, acao: HeavyAction) {
  const store = editorOf(view)
  if (isBusy(store.getState())) return
  store.setState({ ocupadoLocal: ferramenta, aviso: null, resultado: null })
  await nextFrame()
  await nextFrame()
  if (view.ended.aborted) return
  let resultado: string | null = null
  try {
    resultado = await acao()
  } catch (error) {
    putBack(view, error)
  }
  store.setState({ ocupadoLocal: null, resultado })
}

/** Runs what must be done at once. */
export function orPutBack(view: VolumeView, acao: () => void) {
  try {
    acao()
  } catch (error) {
    putBack(view, error)
  }
}

/** When something fails half-way, mostly for want of memory, the mask is as before and the person is told. */
function putBack(view: VolumeView, error: unknown) {
  if (view.ended.aborted) return
  abandonStep(view)
  // What a typed array throws when there is no room for it.
  const isMemory = error instanceof RangeError
  if (!isMemory) console.error(error)
  editorOf(view).setState({
    aviso: t(isMemory ? 'segmentacao.aviso.sem_memoria' : 'segmentacao.aviso.interrompida'),
  })
}

function nextFrame(): Promise<unknown> {
  return new Promise(requestAnimationFrame)
}
