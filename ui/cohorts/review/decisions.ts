import { CATEGORIAS, type ExclusionCategory } from '../../../shared/cohorts'
import { csvCell } from '../../../shared/csv'
import { isRecord } from '../../../shared/values'
import { armazem } from '../../shell'
import type { ReviewQueueItem } from './queue'

export const DECISOES = ['incluir', 'ressalva', 'excluir'] as const

export interface ReviewDecision {
  decisao: (typeof DECISOES)[number]
  /** Why; an exclusion needs one. */
  motivo: string
  categoria: ExclusionCategory
  /** The last press on one of the three buttons. */
  decididoEm: string
}

/** By code. */
export type Decisions = ReadonlyMap<string, ReviewDecision>

export const NONE: Decisions = new Map()

/** What was decided without a name joins what somebody had decided, as if it had been pressed there. */
export function join(own: Decisions, unnamed: Decisions): Decisions {
  if (unnamed.size === 0) return own
  const joined = new Map(own)
  for (const [code, decision] of unnamed) {
    const before = own.get(code)
    const keepsReason = before && !decision.motivo.trim()
    joined.set(
      code,
      keepsReason ? { ...decision, motivo: before.motivo, categoria: before.categoria } : decision,
    )
  }
  return joined
}

/** Exclusions whose reason is still missing. */
export function codesWithoutReason(itens: readonly ReviewQueueItem[], decisions: Decisions): string[] {
  return itens.flatMap(({ codigo }) => {
    const decision = decisions.get(codigo)
    return decision?.decisao === 'excluir' && !decision.motivo.trim() ? codigo : []
  })
}

/** The case to go on with: from the last decision on, the next that still needs something. */
export function whereToGoOn(itens: readonly ReviewQueueItem[], decisions: Decisions): number {
  let last = 0
  let latest = ''
  itens.forEach(({ codigo }, index) => {
    const { decididoEm = '' } = decisions.get(codigo) ?? {}
    if (decididoEm > latest) [last, latest] = [index, decididoEm]
  })
  const unexplained = new Set(codesWithoutReason(itens, decisions))
  const open = itens.flatMap(({ codigo }, index) =>
    !decisions.has(codigo) || unexplained.has(codigo) ? index : [],
  )
  return open.find((index) => index >= last) ?? open[0] ?? last
}

/** The file of decisions: a line for each decided case, in the order of the queue. */
export function registroParaCsv(
  itens: readonly ReviewQueueItem[],
  decisions: Decisions,
  avaliador: string,
): string {
  const rows = itens.flatMap(({ codigo }) => {
    const decision = decisions.get(codigo)
    if (!decision) return []
    const { decisao, motivo, categoria, decididoEm } = decision
    return [[codigo, decisao, motivo, categoria, avaliador.trim(), decididoEm]]
  })
  const header = ['codigo_cego', 'decisao', 'motivo', 'categoria', 'avaliador', 'decidido_em']
  return [header, ...rows].map((row) => `${row.map(csvCell).join(',')}\n`).join('')
}

/** What this reviewer has decided on this queue so far. */
export function lerRascunho(
  path: string,
  reviewer: string,
  storage: Pick<Storage, 'getItem'> | null = armazem(),
): Decisions {
  try {
    const stored: unknown = JSON.parse(storage?.getItem(draftKey(path, reviewer)) ?? 'null')
    if (!isRecord(stored)) return NONE
    return new Map(
      Object.entries(stored).flatMap(([code, value]) => (isDecision(value) ? [[code, value]] : [])),
    )
  } catch {
    return NONE
  }
}

/** False when the window's storage is full or forbidden. */
export function gravarRascunho(
  path: string,
  reviewer: string,
  decisions: Decisions,
  storage: Pick<Storage, 'setItem' | 'removeItem'> | null = armazem(),
): boolean {
  const key = draftKey(path, reviewer)
  try {
    if (decisions.size > 0) storage?.setItem(key, JSON.stringify(Object.fromEntries(decisions)))
    else storage?.removeItem(key)
    return storage !== null
  } catch {
    return false
  }
}

/** Whether two names are one reviewer's. */
export function sameReviewer(a: string, b: string): boolean {
  return a.trim().toLowerCase() === b.trim().toLowerCase()
}

function draftKey(path: string, reviewer: string) {
  return `lumacrest.fila-de-revisao.${reviewer.trim().toLowerCase()}@${path}`
}

function isDecision(value: unknown): value is ReviewDecision {
  return (
    isRecord(value) &&
    DECISOES.some((name) => name === value.decisao) &&
    CATEGORIAS.some((name) => name === value.categoria) &&
    typeof value.motivo === 'string' &&
    typeof value.decididoEm === 'string'
  )
}
