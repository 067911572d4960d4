/*
 * Keeps a reviewer's decisions as a JSON draft in storage, merges two sets of them and writes them
 * out as CSV. Decisions are keyed by contact name throughout, which is how the export matches them
 * to the table. Reading and writing a draft build the same key from table and reviewer. When
 * storage fails, reading gives null and writing gives false instead of throwing.
 */
import { csvCell } from '../../../shared/csv'
import type { ContactRecord } from './table'

/**
 * The type and the check on stored drafts both follow this list: taking a value out makes
 * lerRascunho drop the decisions that carry it.
 */
export const DECISOES = ['confirmado', 'corrigir', 'descartar'] as const
export type Decision = (typeof DECISOES)[number]

export interface ContactDecision {
  decisao: Decision
  motivo: string
  /** When it was taken, as an ISO time. */
  decididoEm: string
}

/** By the names of the contacts. */
export type Decisions = Readonly<Record<string, ContactDecision>>

const PREFIXO_RASCUNHO = 'lumacrest.contatos-bench.'

function chaveDoRascunho(table: string, reviewer: string): string {
  // Case and outer spaces of the name do not matter, so " AB " and "ab" share one draft; the
  // table's path counts exactly.
  return `${PREFIXO_RASCUNHO}${reviewer.trim().toLowerCase()}@${table}`
}

/** What a reviewer has decided on this computer; null for one who has not begun. */
export function lerRascunho(storage: Storage | null, table: string, reviewer: string): Decisions | null {
  try {
    const stored: unknown = JSON.parse(storage?.getItem(chaveDoRascunho(table, reviewer)) || 'null')
    if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return null
    // Malformed entries are dropped singly and the rest survive; if none do, the result is null,
    // as if there were no draft.
    const decisions = Object.entries(stored).filter(([, decision]) => isDecision(decision))
    return decisions.length ? Object.fromEntries(decisions) : null
  } catch {
    return null
  }
}

function isDecision(value: unknown): value is ContactDecision {
  if (typeof value !== 'object' || value === null) return false
  const { decisao, motivo, decididoEm } = value as Record<string, unknown>
  return (
    DECISOES.some((one) => one === decisao) && typeof motivo === 'string' && typeof decididoEm === 'string'
  )
}

/** False when the storage refuses. */
export function gravarRascunho(
  storage: Storage | null,
  table: string,
  reviewer: string,
  decisions: Decisions,
): boolean {
  try {
    // With null storage this throws, and the catch turns it into false, just as for a full
    // storage.
    storage!.setItem(chaveDoRascunho(table, reviewer), JSON.stringify(decisions))
    return true
  } catch {
    return false
  }
}

/** Of each contact the later decision. */
export function joinDecisions(one: Decisions, other: Decisions): Decisions {
  const together = { ...one }
  for (const [name, decision] of Object.entries(other)) {
    const before = together[name]
    // ISO times in UTC of the same form sort as text in order of time. On a tie the decision from
    // the first argument stays.
    if (!before || decision.decididoEm > before.decididoEm) together[name] = decision
  }
  return together
}

const COLUNAS_DO_REGISTRO = [
  'nome',
  'eletrodo',
  'numero',
  'x_mm',
  'y_mm',
  'z_mm',
  'decisao',
  'motivo',
  'revisor',
  'decidido_em',
  'origem_do_grupo',
  'arquivo_de_origem',
]

/** A row for each contact that was decided, in the order of the table. */
export function csvDaRevisao(
  contacts: readonly ContactRecord[],
  decisions: Decisions,
  reviewer: string,
  table: string,
  grupoDerivado: boolean,
): string {
  const origem = grupoDerivado ? 'derivado_do_nome' : 'lido_da_tabela'
  const rows = contacts.flatMap(({ nome, eletrodo, numero, x, y, z }) => {
    const decision = decisions[nome]
    if (!decision) return []
    const { decisao, motivo, decididoEm } = decision
    // Cells match COLUNAS_DO_REGISTRO by position alone, so change both together.
    return [[nome, eletrodo, numero, x, y, z, decisao, motivo, reviewer, decididoEm, origem, table]]
  })
  // A null number becomes an empty cell, and without decisions only the header row is written.
  return [COLUNAS_DO_REGISTRO, ...rows]
    .map((row) => `${row.map((cell) => csvCell(String(cell ?? ''))).join(',')}\n`)
    .join('')
}
