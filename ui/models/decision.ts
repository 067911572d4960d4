import type { CompatibilityKey, ModelCompatibilityReport } from '../../shared/models'

/** What was confirmed before an AI model's run, handed to the Lab, which keeps it with the run. */
export interface PreRunDecision {
  modelId: string
  cardId?: string
  /** The view in which the model was chosen. */
  origem: string
  /** When: as ISO text. */
  quando: string
  /** The files, in the order in which the card gets them. */
  entradas: string[]
  /** The file of each of the model's sequences. */
  mapeamento?: Record<string, string>
  /** What could not be read of the files, and the person affirmed. */
  confirmacoes: { chave: CompatibilityKey; exigido: string; motivo?: string }[]
  /** The sequence that the person named, by file. */
  sequenciasManuais?: Record<string, string>
  relatorio: ModelCompatibilityReport
  /** The model's card is still to be written into the run's folder. */
  fichaPendente: boolean
}

const CHAVE_DECISAO = 'lumacrest.decisaoPreExecucao'

/** Answers whether the window's session storage has taken it. */
export function guardarDecisao(decision: PreRunDecision): boolean {
  try {
    sessionStorage.setItem(CHAVE_DECISAO, JSON.stringify(decision))
    return true
  } catch {
    return false
  }
}

/** The decision waiting in the window's session storage. It is there once: reading takes it out. */
export function lerDecisaoGuardada(): PreRunDecision | null {
  try {
    const text = sessionStorage.getItem(CHAVE_DECISAO)
    if (text === null) return null
    sessionStorage.removeItem(CHAVE_DECISAO)
    const decision: unknown = JSON.parse(text)
    return typeof decision === 'object' && decision !== null ? (decision as PreRunDecision) : null
  } catch {
    return null
  }
}
