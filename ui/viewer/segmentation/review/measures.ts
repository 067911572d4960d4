import type { ReviewDecision } from '../../../../shared/rigor'
import { eraseLabels } from '../algorithms/labels'
import { wordsOf } from '../algorithms/words'

/** How far a segment, with those inside it, has moved from what was proposed. */
export interface SegmentEdit {
  id: number
  /** The number in the file. */
  valor: number
  nome: string
  propostaVoxels: number
  atualVoxels: number
  /** Without those inside it. */
  voxelsProprios: number
  /** Voxels that belong to it in both. */
  interseccao: number
  adicionados: number
  removidos: number
  /** null when nothing was proposed. */
  dice: number | null
  semProposta: boolean
  /** Whether it counts voxels of others, or its voxels are counted in another. */
  sobreposto: boolean
}

/** How many voxels were proposed with one label and bear another now: the first times 256, and the second. */
export interface EditCounts {
  pares: Uint32Array
  semProposta: boolean
}

/** By segment, the ids of those that lie inside it. */
export type Nesting = ReadonlyMap<number, readonly number[]>

/** Counts all segments in one pass. */
export function countEdits(proposta: Uint8Array | null, atual: Uint8Array): EditCounts {
  if (proposta && proposta.length !== atual.length) {
    throw new Error(
      `metricas: máscaras de tamanhos diferentes (${proposta.length} contra ${atual.length}). Compare apenas máscaras da mesma grade.`,
    )
  }
  const pares = new Uint32Array(256 * 256)
  const before = proposta ?? new Uint8Array(atual.length)
  const wordsBefore = wordsOf(before)
  const words = wordsOf(atual)
  for (let word = 0; word <= words.length; word++) {
    // Most of a scan is background in both.
    if (word < words.length && (words[word]! | wordsBefore[word]!) === 0) continue
    const end = Math.min(atual.length, word * 4 + 4)
    for (let i = word * 4; i < end; i++) pares[256 * before[i]! + atual[i]!]!++
  }
  return { pares, semProposta: proposta === null }
}

/**
 * A segment counts those inside it too, but for the refused ones, which its volume loses. One that is refused itself
 * shows what it was.
 */
export function compararSegmentos(
  counts: EditCounts,
  segmentos: readonly { id: number; valor: number; nome: string }[],
  contem: Nesting = new Map(),
  recusados: ReadonlySet<number> = new Set(),
): SegmentEdit[] {
  const othersIn = (id: number) => (contem.get(id) ?? []).filter((inner) => inner !== id)
  const contained = new Set([...contem.keys()].flatMap(othersIn))
  return segmentos.map(({ id, valor, nome }) => {
    const inner = othersIn(id)
    const left = recusados.has(id) ? inner : inner.filter((one) => !recusados.has(one))
    return {
      id,
      valor,
      nome,
      ...editOf(counts, [id, ...inner], [id, ...left]),
      voxelsProprios: count(counts.pares, ALL_LABELS, [id]),
      sobreposto: inner.length > 0 || contained.has(id),
    }
  })
}

/**
 * The mask, without the refused segments, against its background: a voxel that changed from one segment to another
 * changes nothing here.
 */
export function resumoDaEdicao(counts: EditCounts, recusados: readonly number[] = []): Measures {
  const marked = ALL_LABELS.slice(1)
  const left = marked.filter((label) => !recusados.includes(label))
  return editOf(counts, marked, left)
}

type Measures = Omit<SegmentEdit, 'id' | 'valor' | 'nome' | 'voxelsProprios' | 'sobreposto'>

const ALL_LABELS = Array.from({ length: 256 }, (_, label) => label)

/** Compares what was proposed with some labels with what bears some now. */
function editOf({ pares, semProposta }: EditCounts, proposed: number[], current: number[]): Measures {
  const propostaVoxels = count(pares, proposed, ALL_LABELS)
  const atualVoxels = count(pares, ALL_LABELS, current)
  const interseccao = count(pares, proposed, current)
  return {
    propostaVoxels,
    atualVoxels,
    interseccao,
    adicionados: atualVoxels - interseccao,
    removidos: propostaVoxels - interseccao,
    dice: propostaVoxels === 0 ? null : (2 * interseccao) / (propostaVoxels + atualVoxels),
    semProposta,
  }
}

function count(pares: Uint32Array, proposed: number[], current: number[]): number {
  let voxels = 0
  for (const before of proposed) for (const now of current) voxels += pares[256 * before + now]!
  return voxels
}

export function houveEdicao({ adicionados, removidos }: SegmentEdit): boolean {
  return adicionados > 0 || removidos > 0
}

export function decisaoSugerida(edit: SegmentEdit): ReviewDecision {
  return houveEdicao(edit) ? 'corrigido' : 'aceito'
}

/** What was changed can't have been accepted as it was. */
export function decisaoCoerente(decisao: ReviewDecision, edit: SegmentEdit): ReviewDecision {
  return decisao === 'aceito' ? decisaoSugerida(edit) : decisao
}

export type Decisions = ReadonlyMap<number, ReviewDecision>

/** For every segment, also where nobody has chosen. */
export function decisoesConferidas(edits: readonly SegmentEdit[], decisoes: Decisions): Decisions {
  return new Map(
    edits.map((edit) => [edit.id, decisaoCoerente(decisoes.get(edit.id) ?? decisaoSugerida(edit), edit)]),
  )
}

/** The labels without the refused segments. */
export function mascaraPublicavel(rotulos: Uint8Array, recusados: Iterable<number>) {
  const dados = rotulos.slice()
  return { dados, zerados: eraseLabels(dados, recusados) }
}
