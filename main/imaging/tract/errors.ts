import { failure, type IpcFailure } from '../../../shared/result'
import { log, t } from '../../app'

/** A refusal with the sentence that the user reads. */
export class TractError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

/** `tarefa` says in the log what failed. */
export function toFailure(error: unknown, tarefa: string): IpcFailure {
  if (error instanceof TractError) return failure(error.code, error.message)
  const detalhe = error instanceof Error ? error.message : String(error)
  log.error(`[feixe] Falha inesperada ao ${tarefa}:`, detalhe)
  return failure('tract-falhou', t('erro.tract.leitura_falhou', { detalhe }))
}
