import type { ReviewDecision } from '../../../../shared/rigor'
import { wordsOf } from '../algorithms/words'

/** How far a segment, or the whole mask, has moved from what was proposed. */
export interface SegmentEdit {
  /** 0 for the whole mask. */
  id: number
  nome: string
  propostaVoxels: number
  atualVoxels: number
  /** Voxels that belong to it in both. */
  interseccao: number
  adicionados: number
  removidos: number
  /** null when nothing was proposed. */
  dice: number | null
  semProposta: boolean
}

/** Voxels by label: those proposed, the current ones, and those that are both. */
export interface EditCounts {
  proposta: Uint32Array | null
  atual: Uint32Array
  ambos: Uint32Array
  /** Voxels with any label in both. */
  marcadosEmAmbos: number
}

/** Counts all segments in one pass. */
export function contarEdicao(proposta: Uint8Array | null, atual: Uint8Array): EditCounts {
  const counts = {
    proposta: proposta && new Uint32Array(256),
    atual: new Uint32Array(256),
    ambos: new Uint32Array(256),
    marcadosEmAmbos: 0,
  }
  if (proposta && proposta.length !== atual.length) {
    throw new Error(
      `metricas: máscaras de tamanhos diferentes (${proposta.length} contra ${atual.length}). Compare apenas máscaras da mesma grade.`,
    )
  }
  const before = proposta ?? new Uint8Array(atual.length)
  const proposed = counts.proposta ?? new Uint32Array(256)
  const wordsBefore = wordsOf(before)
  const words = wordsOf(atual)
  for (let word = 0; word <= words.length; word++) {
    // Most of a scan is background in both.
    if (word < words.length && (words[word]! | wordsBefore[word]!) === 0) continue
    const end = Math.min(atual.length, word * 4 + 4)
    for (let i = word * 4; i < end; i++) {
      const [a, b] = [before[i]!, atual[i]!]
      proposed[a]!++
      counts.atual[b]!++
      if (a === b) counts.ambos[a]!++
      if (a && b) counts.marcadosEmAmbos++
    }
  }
  return counts
}

export function compararSegmentos(
  { proposta, atual, ambos }: EditCounts,
  segmentos: readonly { id: number; nome: string }[],
): SegmentEdit[] {
  return segmentos.map(({ id, nome }) =>
    editOf(id, nome, proposta && proposta[id]!, atual[id]!, proposta ? ambos[id]! : 0),
  )
}

/** The mask against its background: a voxel that changed from one segment to another changes nothing here. */
export function resumoDaEdicao({ proposta, atual, marcadosEmAmbos }: EditCounts): SegmentEdit {
  const marked = (counts: Uint32Array) => counts.reduce((sum, voxels, id) => (id ? sum + voxels : 0), 0)
  return editOf(0, '', proposta && marked(proposta), marked(atual), marcadosEmAmbos)
}

function editOf(
  id: number,
  nome: string,
  proposed: number | null,
  atualVoxels: number,
  interseccao: number,
): SegmentEdit {
  const propostaVoxels = proposed ?? 0
  const all = propostaVoxels + atualVoxels
  return {
    id,
    nome,
    propostaVoxels,
    atualVoxels,
    interseccao,
    adicionados: atualVoxels - interseccao,
    removidos: propostaVoxels - interseccao,
    dice: proposed === null ? null : all === 0 ? 1 : (2 * interseccao) / all,
    semProposta: proposed === null,
  }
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
  const refused = new Uint8Array(256)
  for (const id of recusados) if (Number.isInteger(id) && id >= 1 && id <= 255) refused[id] = 1
  const dados = rotulos.slice()
  let zerados = 0
  for (let i = 0; i < dados.length; i++) {
    if (!refused[dados[i]!]) continue
    dados[i] = 0
    zerados++
  }
  return { dados, zerados }
}
