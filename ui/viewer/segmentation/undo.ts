import type { TextKey } from '../../../shared/i18n'
import { t } from '../../shell'
import type { Segment } from '../kit'
import { perView, type VolumeView } from '../planes/view'
import { type LabelChange, PilhaDesfazer } from './algorithms/history'
import type { SegmentationState } from './algorithms/labels'
import { type Editing, editorOf, NO_MASK } from './state'
import { ROTULO_FERRAMENTA, type Tool } from './tools'

/** What the steps may take of memory. */
export const TETO_HISTORICO = 128 * 1024 ** 2

/** What can be taken back: the labels, and beside them the segments as they were when each step was opened. */
interface History {
  stack: PilhaDesfazer
  passado: Beside[]
  futuro: Beside[]
  aberto: Step | null
}

/** What goes with the labels. */
interface Beside {
  segmentos: Segment[]
  /** Of the review, the tools that have changed them. */
  ferramentas?: string[]
  /** Of the step between these labels and the others. */
  name: TextKey
}

/** A change of the labels that is under way. */
export type Step = Beside

/** By the name of a step, what reviews call the tool. */
const TOOLS: Partial<Record<TextKey, string>> = {
  ...Object.fromEntries(Object.entries(ROTULO_FERRAMENTA).map(([tool, name]) => [name, tool])),
  'revisao.acao.restaurar': 'revisao:restaurar-proposta',
  'revisao.acao.limpar': 'revisao:limpar-segmento',
  'segmentacao.segmento.apagar': 'revisao:apagar-segmento',
}

const historyOf = perView(
  (): History => ({ stack: new PilhaDesfazer(TETO_HISTORICO), passado: [], futuro: [], aberto: null }),
)

/** To be called before the labels change. Closes a step that was left open: its release was lost. */
export function abrirPasso(view: VolumeView, name: TextKey): Step | null {
  const { estado } = editorOf(view).getState()
  if (!estado) return null
  const history = historyOf(view)
  if (history.aberto) fecharPasso(view, history.aberto)
  history.stack.iniciar(estado.rotulos)
  history.aberto = besideLabels(view, name)
  return history.aberto
}

export function isOpen(view: VolumeView, step: Step | null | undefined): boolean {
  return !!step && historyOf(view).aberto === step
}

/** Answers whether something had changed: else there is nothing to take back. */
export function fecharPasso(view: VolumeView, step: Step | null): boolean {
  const { estado } = editorOf(view).getState()
  const history = historyOf(view)
  if (!estado || !step || history.aberto !== step) return false
  const { name, ferramentas } = step
  const { stack, passado } = history
  const changed = stack.confirmar(estado.rotulos, t(name))
  history.aberto = null
  if (!changed) return false
  passado.push(step)
  // The oldest steps may have gone, for want of room.
  passado.splice(0, passado.length - stack.passos)
  history.futuro = []
  const tool = TOOLS[name]
  if (tool && ferramentas) setTools(view, [...new Set([...ferramentas, tool])])
  tellChange(view)
  return true
}

function besideLabels(view: VolumeView, name: TextKey): Beside {
  const { estado, revisao } = editorOf(view).getState()
  return { segmentos: estado?.segmentos ?? [], ferramentas: revisao?.ferramentas, name }
}

function setTools(view: VolumeView, ferramentas: string[] = []) {
  editorOf(view).setState(({ revisao }) => ({ revisao: revisao && { ...revisao, ferramentas } }))
}

/** Puts everything back as it was when the open step began. */
export function abandonStep(view: VolumeView) {
  const { estado } = editorOf(view).getState()
  const history = historyOf(view)
  if (!estado || !history.aberto) return
  const { segmentos } = history.aberto
  history.stack.revert(estado.rotulos)
  history.aberto = null
  publicar(view, segmentos)
}

/** What was changed by some tools and not taken back, the latest step first. */
export function* changesBy(view: VolumeView, tools: readonly Tool[]): Generator<LabelChange> {
  const { stack, passado } = historyOf(view)
  const names = tools.map((tool): TextKey => ROTULO_FERRAMENTA[tool])
  for (let i = passado.length - 1; i >= 0; i--) if (names.includes(passado[i]!.name)) yield stack.changeOf(i)
}

/** Tells everybody that the labels have changed in place, and hands over the new list of segments when there is one. */
export function publicar(view: VolumeView, segmentos?: Segment[]) {
  editorOf(view).setState(({ estado, version }) => ({
    version: version + 1,
    ...(segmentos && estado && { estado: { ...estado, segmentos } }),
  }))
}

export function desfazer(view: VolumeView) {
  move(view, 'desfazer')
}

export function refazer(view: VolumeView) {
  move(view, 'refazer')
}

function move(view: VolumeView, way: 'desfazer' | 'refazer') {
  const { estado, ocupadoLocal } = editorOf(view).getState()
  const history = historyOf(view)
  // What is being drawn belongs to no step yet.
  if (!estado || ocupadoLocal || history.aberto || !history.stack[way](estado.rotulos)) return
  const { passado, futuro } = history
  const [from, to] = way === 'desfazer' ? [passado, futuro] : [futuro, passado]
  const { segmentos, ferramentas, name } = from.pop()!
  to.push(besideLabels(view, name))
  publicar(view, segmentos)
  setTools(view, ferramentas)
  // It told of a step that may be the one taken back.
  editorOf(view).setState({ resultado: null })
  tellChange(view)
}

/** Another mask takes the place of the one that there is, whose steps are forgotten. */
export function replaceSegmentation(
  view: VolumeView,
  estado: SegmentationState,
  change: Partial<Editing> = {},
) {
  const stack = new PilhaDesfazer(TETO_HISTORICO)
  // Takes the memory for the first step now, so that the first stroke doesn't wait for it.
  stack.iniciar(estado.rotulos)
  Object.assign(historyOf(view), { stack, passado: [], futuro: [], aberto: null } satisfies History)
  editorOf(view).setState(({ version }) => ({ ...NO_MASK, ...change, estado, version: version + 1 }))
}

/** Something was done, taken back or done again. */
function tellChange(view: VolumeView) {
  const { passos, bytesUsados, podeRefazer } = historyOf(view).stack
  editorOf(view).setState(({ changes }) => ({
    changes: changes + 1,
    historico: { passos, bytes: bytesUsados, podeRefazer },
  }))
}
