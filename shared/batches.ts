import type { Artifact } from './jobs'

/** One card over every participant and session of a cohort. */
export interface BatchRequest {
  cohortId: string
  scriptId: string
  /** The role of a session's file, and the card input that it feeds. Files go to the card in the order of the keys. */
  mapeamento: Record<string, string>
  params?: Record<string, unknown>
  paralelismo?: number
  /** A batch to go on with; all else is not used then. */
  retomarDe?: string
}

export type BatchState = 'pendente' | 'rodando' | 'concluido' | 'erro' | 'cancelado'

export interface BatchItem {
  participanteId: string
  sessaoId: string | null
  /** "pulado": its result was there already. */
  estado: 'pendente' | 'rodando' | 'ok' | 'erro' | 'pulado' | 'cancelado'
  erro?: string
  jobId?: string
  duracaoS?: number
}

export interface BatchRecord {
  id: string
  cohortId: string
  cohortNome: string
  scriptId: string
  scriptTitulo: string
  criadoEm: string
  estado: BatchState
  itens: BatchItem[]
  params: Record<string, unknown>
  /** The folder with the results. */
  saida?: string
  terminadoEm?: string
}

export interface BatchEvent {
  batchId: string
  tipo: 'estado' | 'item' | 'fim'
  batch: BatchRecord
  item?: BatchItem
}

/** What an item of a batch gave. */
export interface BatchCollectionEntry {
  participanteId: string
  sessaoId: string | null
  jobId: string
  /** It comes from an earlier run of the same analysis. */
  reaproveitado: boolean
  artefatos: Artifact[]
}

/** Several cards in a row, each with every combination of the parameters that are to be compared. */
export interface Protocol {
  id: string
  nome: string
  versao: number
  criadoEm: string
  atualizadoEm: string
  passos: ProtocolStep[]
  exploratorio: boolean
  cohortIdOrigem: string | null
}

export interface ProtocolStep {
  scriptId: string
  params: Record<string, unknown>
  mapeamento: Record<string, string>
  rotulo?: string
  /** The values to try, by parameter. */
  grade?: Record<string, unknown>
}
