import type { ModelCatalogEntry } from '../../../../shared/models'
import {
  DECISOES,
  type MaskReview,
  type MaskReviewRecord,
  type SegmentReview,
} from '../../../../shared/rigor'
import type { Reviewer } from '../../../shell'
import { type Decisions, decisoesConferidas, type SegmentEdit } from './measures'
import { type MeasurementSpace, tabelaDeVolumes } from './volume-table'

/** The model whose proposal is reviewed. */
export interface ReviewModel {
  id: string
  titulo: string
  /** Of its weights, when there is a single file with a known digest. */
  pesoSha256?: string
  cardId?: string
  jobId?: string
}

export interface ReviewToRecord {
  modelo: ReviewModel
  edicoes: readonly SegmentEdit[]
  decisoes: Decisions
  espaco: MeasurementSpace
  revisor?: Reviewer
  /** Tools and operations, in any order and as often as used. */
  ferramentas: readonly string[]
  duracaoS: number
  observacao: string
  caminhoProposta?: string
}

/** What is kept of a review for years. */
export function montarRevisao(review: ReviewToRecord): MaskReview & { caminhoProposta?: string } {
  const { modelo, edicoes, decisoes, espaco, revisor, ferramentas, duracaoS } = review
  const decided = decisoesConferidas(edicoes, decisoes)
  const rows = tabelaDeVolumes(edicoes, decisoes, espaco)
  const { id: modelId, titulo: modelTitulo, ...origem } = modelo
  const observacao = review.observacao.trim()
  return {
    modelId,
    modelTitulo,
    segmentos: edicoes.map(
      ({ id, valor, nome, adicionados, removidos, dice }): SegmentReview => ({
        id,
        valor,
        nome,
        decisao: decided.get(id)!,
        voxelsAdicionados: adicionados,
        voxelsRemovidos: removidos,
        dice,
        // What is refused or empty has no row.
        volumeMm3: rows.find((row) => row.id === id)?.volumeMm3 ?? 0,
      }),
    ),
    ferramentas: [...new Set(ferramentas)].filter(Boolean).sort(),
    ...origem,
    duracaoS: Math.round(duracaoS),
    ...(observacao && { observacao }),
    ...(revisor && { revisor }),
    ...(review.caminhoProposta && { caminhoProposta: review.caminhoProposta }),
  }
}

/** In seconds, with what earlier reviews took. */
export function duracaoAcumulada(startMs: number, nowMs: number, earlierS = 0): number {
  return Math.round(Math.max(0, (nowMs - startMs) / 1000) + Math.max(0, earlierS || 0))
}

/** Of several files, none stands for the weights. */
export function resolverPesoSha256(entry: ModelCatalogEntry | undefined): string | undefined {
  const digests = (entry?.arquivos ?? []).flatMap(({ sha256 }) => sha256 || [])
  return digests.length === 1 ? digests[0] : undefined
}

/** The decisions of a stored record, which may have been edited elsewhere. */
export function decisoesDaRevisao(record: MaskReviewRecord | null): Decisions {
  const known = (record?.segmentos ?? []).filter(
    ({ id, decisao }) => Number.isInteger(id) && id >= 1 && id <= 255 && DECISOES.includes(decisao),
  )
  return new Map(known.map(({ id, decisao }) => [id, decisao]))
}
