import type { MaskReviewRecord, ReviewDecision } from '../../../../shared/rigor'
import type { Segment } from '../../kit'
import type { Decisions } from './measures'
import { withLesions } from './proposal'
import { decisoesDaRevisao } from './record'

/** A class is refused with its lesions, and taken back with them, or by taking back one of them. */
export function withDecision(
  decisoes: Decisions,
  segmentos: readonly Segment[],
  id: number,
  decisao: ReviewDecision,
): Decisions {
  const next = new Map(decisoes)
  const all = withLesions(segmentos, id)
  if (decisao === 'recusado') {
    for (const one of all) next.set(one, decisao)
    return next
  }
  if (next.get(id) === 'recusado') for (const one of all) next.delete(one)
  const { classe = 0 } = segmentos.find((one) => one.id === id) ?? {}
  if (next.get(classe) === 'recusado') next.delete(classe)
  return next.set(id, decisao)
}

/** Those of a stored review. Older ones refused a class without its lesions. */
export function resumedDecisions(record: MaskReviewRecord, proposals: readonly Segment[]): Decisions {
  const stored = decisoesDaRevisao(record)
  const refused = [...stored].filter(([, decisao]) => decisao === 'recusado')
  return refused.reduce<Decisions>((all, [id]) => withDecision(all, proposals, id, 'recusado'), stored)
}
