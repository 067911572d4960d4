import { armazem, lerRevisor } from '../../../shell'
import type { Companions } from './companions'
import type { Decisions, EditCounts } from './measures'
import type { MaskProposal } from './proposal'
import type { ReviewModel } from './record'
import type { CountDivergence } from './volume-table'

/** A model's proposal on its way to a mask that somebody answers for. It ends with the segmentation it belongs to. */
export interface Review extends Companions {
  proposta: MaskProposal
  /** null when the file's name is no model's: then nobody could be told later what was reviewed. */
  modelo: ReviewModel | null
  verdict: Verdict
  /** The one that the last record holds. */
  savedVerdict: Verdict
  revisor: { nome: string; email: string; guardar: boolean }
  /** Those that have changed the mask. */
  ferramentas: string[]
  /** How long the unlocked proposal was on display since it was last saved, until `inicio`. */
  readMs: number
  /** Since when it is; null while it isn't. */
  inicio: number | null
  /** What counts of the time before: in seconds, of the review that is continued, or saved from here. */
  duracaoAnterior: number

  /** Of the labels a moment ago, like the editor's statistics. */
  contagem: EditCounts | null
  /** The version of the labels for which all of many segments were asked to be shown. */
  requestedMeasure: number | null
  /** Between the last written file and what was measured here. */
  divergencias: CountDivergence[]
}

interface Verdict {
  decisoes: Decisions
  observacao: string
}

export function beginReview(
  proposta: MaskProposal,
  modelo: ReviewModel | null,
  companions: Companions,
): Review {
  const { nome = '', email = '' } = lerRevisor(armazem()) ?? {}
  const verdict: Verdict = { decisoes: new Map(), observacao: '' }
  return {
    proposta,
    modelo,
    verdict,
    savedVerdict: verdict,
    revisor: { nome, email, guardar: true },
    ferramentas: [],
    readMs: 0,
    inicio: null,
    duracaoAnterior: 0,
    contagem: null,
    requestedMeasure: null,
    divergencias: [],
    ...companions,
  }
}

/** The one to go on with: the newest of that reader, else of anybody. */
export function earlierReview({ anteriores, revisor }: Pick<Review, 'anteriores' | 'revisor'>) {
  const nameOf = (nome = '') => nome.trim().toLowerCase()
  const own = anteriores.find(
    ({ registro }) => nameOf(revisor.nome) && nameOf(registro.revisor?.nome) === nameOf(revisor.nome),
  )
  return own ?? anteriores[0]
}
