import { withoutEnding } from '../../shared/files'
import { isRecord } from '../../shared/values'
import { aplicarDecisoes, type IcaDecision, type Vote, type Votes } from './decisions'
import type { IcaComponentRow } from './table'

export const VERSAO_REVISAO = 1

/** A review as it is saved beside the table. */
export interface IcaReviewRecord {
  versao: number
  /** Of the table that was reviewed. */
  assinatura: string
  gravadaEm: string
  cartao: string
  /** The model that labelled the components, when there was one. */
  rotulador: string | null
  tabela: string
  votos: Record<string, Vote>
  decisoes: (Pick<IcaDecision, 'componente' | 'rotuloSugerido' | 'final' | 'origem'> & {
    escoreDoRotulo: number | null
  })[]
}

export type Refusal = 'ilegivel' | 'versao' | 'assinatura'
export type SavedReview = Omit<IcaReviewRecord, 'versao' | 'assinatura' | 'votos' | 'decisoes'> & {
  votos: Votes
}

/** A checksum of the components as they were labelled, which tells one decomposition from another. */
export function assinaturaDaDecomposicao(rows: IcaComponentRow[]): string {
  const items = rows.map(({ componente, rotuloSugerido, escoreDoRotulo: score }) =>
    [componente, rotuloSugerido, Number.isFinite(score) ? score.toFixed(4) : 'na'].join(':'),
  )
  return digestoFnv1a([rows.length, ...items].join('|'))
}

/** FNV-1a of 32 bits over the low byte of each code unit. */
export function digestoFnv1a(text: string): string {
  let hash = 0x811c9dc5
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ (text.charCodeAt(i) & 0xff), 0x01000193)
  return (hash >>> 0).toString(16).padStart(8, '0')
}

export function nomeDoArquivoDeRevisao(table: string): string {
  return `${withoutEnding(table)}-revisao.json`
}

/** Where a review goes whose place another one takes: the first of these names that is free. */
export function earlierReviewName(table: string, number: number): string {
  return `${withoutEnding(table)}-anterior${number > 1 ? `-${number}` : ''}-revisao.json`
}

export function montarRevisao(
  rows: IcaComponentRow[],
  votes: Votes,
  tabela: string,
  cartao: string,
  rotulador: string | null,
  now = new Date(),
): IcaReviewRecord {
  return {
    versao: VERSAO_REVISAO,
    assinatura: assinaturaDaDecomposicao(rows),
    gravadaEm: now.toISOString(),
    cartao,
    rotulador,
    tabela,
    votos: Object.fromEntries(votes),
    decisoes: aplicarDecisoes(rows, votes).map(
      ({ componente, rotuloSugerido, escoreDoRotulo, final, origem }) => ({
        componente,
        rotuloSugerido,
        escoreDoRotulo: Number.isFinite(escoreDoRotulo) ? escoreDoRotulo : null,
        final,
        origem,
      }),
    ),
  }
}

/** The votes of a saved review, unless it belongs to another decomposition or can't be understood. */
export function lerRevisao(text: string, assinatura: string): { revisao: SavedReview } | { recusa: Refusal } {
  const saved = parse(text)
  if (!isRecord(saved) || typeof saved.assinatura !== 'string' || typeof saved.versao !== 'number')
    return { recusa: 'ilegivel' }
  if (saved.versao !== VERSAO_REVISAO) return { recusa: 'versao' }
  if (saved.assinatura !== assinatura) return { recusa: 'assinatura' }
  const votos = new Map<number, Vote>()
  for (const [key, vote] of Object.entries(isRecord(saved.votos) ? saved.votos : {})) {
    const componente = Number(key)
    if (Number.isInteger(componente) && componente >= 1 && (vote === 'remover' || vote === 'manter'))
      votos.set(componente, vote)
  }
  const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
  return {
    revisao: {
      gravadaEm: textOf(saved.gravadaEm),
      cartao: textOf(saved.cartao),
      rotulador: typeof saved.rotulador === 'string' ? saved.rotulador : null,
      tabela: textOf(saved.tabela),
      votos,
    },
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
