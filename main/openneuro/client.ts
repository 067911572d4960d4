import { OPENNEURO_GRAPHQL } from '../../shared/constants'
import type { IpcResult } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { envelope, log, Refusal, reasonOfNetwork, sendRequest, t } from '../app'

const REQUEST_TIMEOUT_MS = 30_000
export const USER_AGENT = 'TrevalionLumacrest/1.0'
const HEADERS = {
  'Content-Type': 'application/json',
  Accept: 'application/json',
  'User-Agent': USER_AGENT,
}

export type Answer = Record<string, unknown>

/** Asks the repository. Whatever goes wrong is a failed envelope. */
export function gql(query: string, variables: Record<string, unknown> = {}): Promise<IpcResult<Answer>> {
  // Covers everything, from connecting to the last byte of the answer.
  const signal = AbortSignal.timeout(REQUEST_TIMEOUT_MS)
  return envelope(
    async () => {
      const body = JSON.stringify({ query, variables })
      const response = await sendRequest(OPENNEURO_GRAPHQL, {
        method: 'POST',
        headers: HEADERS,
        body,
        signal,
      })
      if (!response.ok) {
        await response.body?.cancel()
        throw new Refusal(`HTTP_${response.status}`, t('erro.acervo.http', { status: response.status }))
      }
      return dataIn(parse(await response.text()))
    },
    (error) =>
      signal.aborted
        ? new Refusal('TIMEOUT', t('erro.acervo.tempo_esgotado'))
        : new Refusal('NETWORK', t('erro.acervo.sem_contato', { detalhe: reasonOfNetwork(error) })),
  )
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal('BAD_JSON', t('erro.acervo.formato_inesperado'))
  }
}

function dataIn(answer: unknown): Answer {
  if (!isRecord(answer)) throw new Refusal('EMPTY_RESPONSE', t('erro.acervo.resposta_vazia'))
  const { data, errors } = answer
  if (Array.isArray(errors) && errors.length > 0) throw refusalOf(errors[0])
  if (!isRecord(data)) throw new Refusal('NO_DATA', t('erro.acervo.sem_dados'))
  return data
}

/** Also when data came along: they lack what the error speaks of. */
function refusalOf(error: unknown): Refusal {
  const { message, path } = isRecord(error) ? error : {}
  log.warn('[openneuro] consulta recusada em', Array.isArray(path) ? path.join('.') : '?', message)
  const sentence =
    typeof message === 'string' && message
      ? t('erro.acervo.consulta_recusada_detalhe', { detalhe: message })
      : t('erro.acervo.consulta_recusada')
  return new Refusal('GRAPHQL', sentence)
}

/**
 * Whether a failed `gql` says that the thing asked for isn't there. Only the repository's own words tell, inside
 * our sentence: none of our sentences may hold one of these phrases.
 */
export function looksLikeNotFound(message: string): boolean {
  return /does not exist|doesn't exist|not found|no such/i.test(message)
}

/** The answer to a query; `absent` refuses when what was asked for isn't there. */
export async function ask(
  query: string,
  variables: Record<string, unknown>,
  absent: () => Refusal,
): Promise<Answer> {
  const answer = await gql(query, variables)
  if (answer.ok) return answer.data
  throw looksLikeNotFound(answer.error) ? absent() : new Refusal(answer.code!, answer.error)
}
