/*
 * Turns a failed request into a sentence for the user by looking for a known error code in the
 * error and its chain of causes.
 */
import type { TextKey } from '../../../shared/i18n'
import { messageOf } from '../../../shared/result'
import { codeOf, t } from '../../app'

const REASONS: Record<string, TextKey> = {
  ENOTFOUND: 'erro.pacotes.rede_dns',
  EAI_AGAIN: 'erro.pacotes.rede_dns',
  ECONNREFUSED: 'erro.pacotes.rede_recusada',
  ECONNRESET: 'erro.pacotes.rede_interrompida',
  UND_ERR_SOCKET: 'erro.pacotes.rede_interrompida',
  ETIMEDOUT: 'erro.pacotes.rede_sem_resposta',
  UND_ERR_CONNECT_TIMEOUT: 'erro.pacotes.rede_sem_resposta',
  UND_ERR_HEADERS_TIMEOUT: 'erro.pacotes.rede_sem_resposta',
  UND_ERR_BODY_TIMEOUT: 'erro.pacotes.rede_sem_resposta',
  ENETUNREACH: 'erro.pacotes.rede_inacessivel',
  EHOSTUNREACH: 'erro.pacotes.rede_inacessivel',
  CERT_HAS_EXPIRED: 'erro.pacotes.rede_certificado',
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: 'erro.pacotes.rede_certificado',
  SELF_SIGNED_CERT_IN_CHAIN: 'erro.pacotes.rede_certificado',
}
const DEEPEST_CAUSE = 6

/** Why an index could not be asked, in the user's language. */
export function motivoDeRede(error: unknown): string {
  // fetch reports just "fetch failed" and keeps the system's error as its cause, so the code is
  // often one level down. The outermost known code wins, and the limit also ends a chain that
  // loops.
  for (let cause = error, i = 0; cause instanceof Error && i < DEEPEST_CAUSE; cause = cause.cause, i++) {
    const reason = REASONS[codeOf(cause)?.toUpperCase() ?? '']
    if (reason) return t(reason)
  }
  const message = messageOf(error)
  // Other messages are passed on as they are; an empty one or the bare "fetch failed" would tell
  // the user nothing.
  return !message || message === 'fetch failed' ? t('erro.pacotes.rede_sem_conexao') : message
}
