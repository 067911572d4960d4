import type { ImageKind } from './files'

/** Characters of a request. The portal takes no more. */
export const MAX_PROMPT_ASSISTENTE = 4000

export type ContextLevel = 'estrutura' | 'completo'

export interface AssistantContextFile {
  relPath: string
  kind: ImageKind | 'other'
  sizeBytes: number
  resumo?: string
}

export interface AssistantBidsSummary {
  subjects: number
  sessions: number
  modalities: string[]
}

export interface AssistantContextColumn {
  nome: string
  tipo: 'numero' | 'texto' | 'fator' | 'logico' | 'data' | ''
  ausentes?: number
  niveis?: string[]
  faixa?: { min: number; max: number }
}

export interface AssistantContextTable {
  relPath: string
  linhas: number | null
  colunas: AssistantContextColumn[]
  amostra?: string[]
}

/** What the assistant may know of a data folder. */
export interface AssistantContext {
  nivel: ContextLevel
  folderPath: string
  fileCount: number
  files: AssistantContextFile[]
  bids: AssistantBidsSummary | null
  amostrado: boolean
  colunas?: Record<string, string[]>
  tabelas?: AssistantContextTable[]
  /** What stands here for "‹1›", "‹2›" and so on, and never leaves. */
  ocultos?: string[]
}

export interface AssistantRequest {
  prompt: string
  destino: 'card' | 'playground'
  contexto: AssistantContext | null
  codigoAtual?: string
}

export interface AssistantStatus {
  available: boolean
  provider: string | null
  model: string | null
  reason?: string
}

export interface AssistantReply {
  code: string
  titulo?: string
  resumo?: string
  explicacao?: string
  pacotes: string[]
  avisos: string[]
  provider: string
  model: string
}
