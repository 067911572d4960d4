import type {
  AssistantContext,
  AssistantContextColumn,
  AssistantContextFile,
  AssistantContextTable,
  ContextLevel,
} from '../../shared/assistant'
import { sci, type Translate, type TranslatePlural } from '../shell'

/** How much is sent: what the context was made for, or else what the settings say. */
export function nivelDoEnvio(context: AssistantContext | null, preferred: string | undefined): ContextLevel {
  return (context?.nivel ?? preferred) === 'completo' ? 'completo' : 'estrutura'
}

const TIPOS = ['numero', 'texto', 'fator', 'logico', 'data'] as const

export function rotuloDoTipo(t: Translate, type: string): string {
  const known = TIPOS.find((tipo) => tipo === type)
  return known ? t(`assistente.tipo.${known}`) : type
}

export function detalheDaColuna(t: Translate, tn: TranslatePlural, column: AssistantContextColumn): string {
  const { faixa, niveis, ausentes } = column
  return [
    faixa && t('assistente.coluna.faixa', { min: sci(faixa.min), max: sci(faixa.max) }),
    niveis?.length && t('assistente.coluna.niveis', { lista: niveis.join(', ') }),
    ausentes && ausentes > 0 && tn('assistente.coluna.ausentes', ausentes),
  ]
    .filter(Boolean)
    .join(' · ')
}

/** The kinds of the files with their counts, the most frequent first. */
export function contarPorTipo(files: AssistantContextFile[]): [AssistantContextFile['kind'], number][] {
  const counts = new Map<AssistantContextFile['kind'], number>()
  for (const { kind } of files) counts.set(kind, (counts.get(kind) ?? 0) + 1)
  return [...counts].sort(([a, n], [b, m]) => m - n || a.localeCompare(b))
}

/** A context without details of its tables still knows the names of their columns. */
export function contextTables({ tabelas, colunas }: AssistantContext): AssistantContextTable[] {
  if (tabelas?.length) return tabelas
  return Object.entries(colunas ?? {}).map(([relPath, names]) => ({
    relPath,
    linhas: null,
    colunas: names.map((nome) => ({ nome, tipo: '' })),
  }))
}
