import type { TextKey } from '../../../shared/i18n'
import { t } from '../../shell'
import type { Segment } from '../kit'
import type { VolumeView } from '../planes/view'
import { eraseLabels } from './algorithms/labels'
import { freeId } from './algorithms/reading'
import { withLesions } from './review/proposal'
import { orPutBack } from './runTool'
import { type Editing, editorOf } from './state'
import { abrirPasso, fecharPasso, publicar } from './undo'

/** The colours of new segments, in turn, and their names. */
export const PALETA = [
  ['#ef4444', 'segmentacao.cor.vermelho'],
  ['#f97316', 'segmentacao.cor.laranja'],
  ['#f59e0b', 'segmentacao.cor.ambar'],
  ['#facc15', 'segmentacao.cor.amarelo'],
  ['#a3e635', 'segmentacao.cor.lima'],
  ['#22c55e', 'segmentacao.cor.verde'],
  ['#10b981', 'segmentacao.cor.esmeralda'],
  ['#2dd4bf', 'segmentacao.cor.turquesa'],
  ['#22d3ee', 'segmentacao.cor.ciano'],
  ['#38bdf8', 'segmentacao.cor.ceu'],
  ['#3b82f6', 'segmentacao.cor.azul'],
  ['#6366f1', 'segmentacao.cor.indigo'],
  ['#8b5cf6', 'segmentacao.cor.violeta'],
  ['#e879f9', 'segmentacao.cor.magenta'],
  ['#f472b6', 'segmentacao.cor.rosa'],
  ['#cbd5e1', 'segmentacao.cor.cinza'],
] as const satisfies [string, TextKey][]

/** Puts new segments behind the others, in colours that none has as long as there are such. */
export function acrescentar(
  segmentos: readonly Segment[],
  novos: readonly Omit<Segment, 'cor' | 'visivel' | 'bloqueado'>[],
): Segment[] {
  const all = [...segmentos]
  for (const novo of novos) all.push({ ...novo, cor: newColour(all), visivel: true, bloqueado: false })
  return all
}

function newColour(segmentos: readonly Segment[]): string {
  const next = PALETA.map((_, i) => PALETA[(segmentos.length + i) % PALETA.length]![0])
  return next.find((colour) => !segmentos.some(({ cor }) => cor === colour)) ?? next[0]!
}

export function criarSegmento(view: VolumeView) {
  const store = editorOf(view)
  const state = store.getState()
  const { estado } = state
  if (!estado) return
  const { segmentos } = estado
  const id = freeId(knownIds(state))
  if (id === 0) return store.setState({ aviso: t('segmentacao.segmentos.limite') })
  const novo = { id, valor: newValue(state), nome: newName(segmentos) }
  store.setState({
    estado: { ...estado, segmentos: acrescentar(segmentos, [novo]) },
    segmentoAtivo: id,
    aviso: null,
  })
}

/** The segments that there are and those that were proposed, also when they were deleted. */
export function knownSegments({ estado, revisao }: Editing): Segment[] {
  return [...(estado?.segmentos ?? []), ...(revisao?.proposta.segmentos ?? [])]
}

/** Ids that no new segment may get: what became of a deleted one is recorded, and would be said of the new one. */
export function knownIds(state: Editing): Set<number> {
  const decided = state.revisao?.verdict.decisoes.keys() ?? []
  return new Set([...knownSegments(state).map(({ id }) => id), ...decided])
}

/** The first number beyond all that stand for something, also where a model's table has more than it found. */
export function newValue(state: Editing): number {
  const known = [...knownSegments(state), ...(state.revisao?.proposta.tabela?.itens ?? [])]
  return 1 + Math.max(0, ...known.map(({ valor }) => valor))
}

/** Numbered by its place in the list, or by the next number that none bears. */
function newName(segmentos: readonly Segment[]): string {
  for (let n = segmentos.length + 1; ; n++) {
    const name = t('segmentacao.segmento.nome_padrao', { n })
    if (!segmentos.some(({ nome }) => nome === name)) return name
  }
}

/** Changes no voxel. Lesions are seen and locked with their class. */
export function alterarSegmento(view: VolumeView, id: number, change: Partial<Omit<Segment, 'id'>>) {
  const { visivel, bloqueado } = change
  editorOf(view).setState(({ estado }) => ({
    estado: estado && {
      ...estado,
      segmentos: estado.segmentos.map((segment) => {
        if (segment.id === id) return { ...segment, ...change }
        if (segment.classe !== id) return segment
        return {
          ...segment,
          visivel: visivel ?? segment.visivel,
          bloqueado: bloqueado ?? segment.bloqueado,
        }
      }),
    },
  }))
}

/** With its voxels and the lesions in it, also when it is locked. */
export function apagarSegmento(view: VolumeView, id: number) {
  const store = editorOf(view)
  const { estado, segmentoAtivo } = store.getState()
  if (!estado) return
  const leaving = withLesions(estado.segmentos, id)
  orPutBack(view, () => {
    const step = abrirPasso(view, 'segmentacao.segmento.apagar')
    eraseLabels(estado.rotulos, leaving)
    const others = estado.segmentos.filter((segment) => !leaving.includes(segment.id))
    publicar(view, others)
    fecharPasso(view, step)
    if (leaving.includes(segmentoAtivo)) store.setState({ segmentoAtivo: others[0]?.id ?? 0 })
  })
}
