/*
 * Turns a thrown error into a failed answer: a Refusal keeps its own code and message, while
 * others are logged and answered as 'tract-falhou'.
 */
import { failure, type IpcFailure } from '../../../shared/result'
import { log, t } from '../../app'
import { detailOf, Refusal } from '../refusal'

/** `tarefa` says in the log what failed. */
export function toFailure(error: unknown, tarefa: string): IpcFailure {
  if (error instanceof Refusal) return failure(error.code, error.message)
  const detalhe = detailOf(error)
  log.error(`[feixe] Falha inesperada ao ${tarefa}:`, detalhe)
  return failure('tract-falhou', t('erro.tract.leitura_falhou', { detalhe }))
}
