import type { MaskReviewRecord, SegmentReview } from '../../../../shared/rigor'
import { isRecord, lista, numeroOuNulo, trimmed } from '../../../../shared/values'

/** What of a record can be relied on: it may have been edited elsewhere. Null when it tells of no review. */
export function parseRecord(record: MaskReviewRecord): MaskReviewRecord | null {
  const { segmentos, quando } = record
  if (!Array.isArray(segmentos) || typeof quando !== 'string') return null
  const revisor = isRecord(record.revisor) ? record.revisor : {}
  return {
    ...record,
    segmentos: lista(segmentos)
      .filter(isRecord)
      .map(({ valor, ...segment }) => {
        const known = { ...segment, valor: numeroOuNulo(valor) ?? undefined, nome: trimmed(segment.nome) }
        return known as SegmentReview
      }),
    ferramentas: lista(record.ferramentas).filter((name) => typeof name === 'string'),
    revisor: { nome: trimmed(revisor.nome) || undefined, email: trimmed(revisor.email) || undefined },
    observacao: trimmed(record.observacao),
    duracaoS: numeroOuNulo(record.duracaoS) ?? undefined,
  }
}

/** Stands in for the record of a mask that has none. */
export function withoutRecord(quando: string): MaskReviewRecord {
  return { modelId: '', modelTitulo: '', segmentos: [], ferramentas: [], quando, hashRevisada: '' }
}
