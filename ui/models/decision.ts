/** What was confirmed before an AI model's run, handed to the Lab, which keeps it with the run. */
export interface PreRunDecision {
  modelId: string
  cardId?: string
  /** The model's card is still to be written into the run's folder. */
  fichaPendente: boolean
}

export const CHAVE_DECISAO = 'lumacrest.decisaoPreExecucao'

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
