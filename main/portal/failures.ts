import { Refusal, t } from '../app'

const MAX_SERVER_MESSAGE = 300

/** Out of reach or overloaded: the caller may go on with what it has. */
export function isOfflineError(code: string | undefined): boolean {
  const status = httpStatusOf(code)
  return code === 'network' || code === 'timeout' || status === 408 || status === 429 || status >= 500
}

/** The portal doesn't accept the account's token. */
export function isAuthError(code: string | undefined): boolean {
  return code === 'http-401' || code === 'http-403'
}

function httpStatusOf(code: string | undefined): number {
  return Number(/^http-(\d{3})$/.exec(code ?? '')?.[1] ?? 0)
}

/** The portal's own sentence when it sent one, else ours for the status. */
export function refusalOfStatus(status: number, body: string): Refusal {
  return new Refusal(`http-${status}`, sentenceIn(body) ?? sentenceFor(status))
}

function sentenceIn(body: string): string | undefined {
  let answer: unknown
  try {
    answer = JSON.parse(body)
  } catch {
    return undefined
  }
  if (typeof answer !== 'object' || answer === null || Array.isArray(answer)) return undefined
  const { error, message, detail, msg } = answer as Record<string, unknown>
  const sentence = [error, message, detail, msg].find((text) => typeof text === 'string' && text.trim())
  return sentence ? sanitize(sentence as string) : undefined
}

/** A text of the portal's, on one line and of a length that can be shown. */
export function sanitize(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim()
  return line.length > MAX_SERVER_MESSAGE ? `${line.slice(0, MAX_SERVER_MESSAGE)}…` : line
}

function sentenceFor(status: number): string {
  switch (status) {
    case 400:
    case 422:
      return t('erro.portal.http.dados_recusados')
    case 401:
      return t('erro.portal.http.credenciais_invalidas')
    case 403:
      return t('erro.portal.http.sem_permissao')
    case 404:
      return t('erro.portal.http.nao_encontrado')
    case 408:
      return t('erro.portal.http.espera_encerrada')
    case 429:
      return t('erro.portal.http.tentativas_demais')
    default:
      if (status < 400) return t('erro.portal.http.redirecionado')
      return t(status >= 500 ? 'erro.portal.http.indisponivel' : 'erro.portal.http.outro', { status })
  }
}

/** No answer at all. */
export function refusalOfTransport(error: unknown, limitMs: number): Refusal {
  if (error instanceof Error && (error.name === 'TimeoutError' || error.name === 'AbortError')) {
    return new Refusal('timeout', t('erro.portal.tempo_esgotado', { segundos: Math.round(limitMs / 1000) }))
  }
  switch (systemErrorCode(error)) {
    case 'ENOTFOUND':
    case 'EAI_AGAIN':
      return new Refusal('network', t('erro.portal.endereco_nao_encontrado'))
    case 'ECONNREFUSED':
      return new Refusal('network', t('erro.portal.conexao_recusada'))
    case 'ECONNRESET':
    case 'EPIPE':
      return new Refusal('network', t('erro.portal.conexao_interrompida'))
    case 'ETIMEDOUT':
    case 'UND_ERR_CONNECT_TIMEOUT':
      return new Refusal('timeout', t('erro.portal.conexao_expirou'))
    case 'CERT_HAS_EXPIRED':
    case 'DEPTH_ZERO_SELF_SIGNED_CERT':
    case 'UNABLE_TO_VERIFY_LEAF_SIGNATURE':
    case 'SELF_SIGNED_CERT_IN_CHAIN':
      return new Refusal('network', t('erro.portal.certificado_invalido'))
    default:
      return new Refusal('network', t('erro.portal.sem_contato'))
  }
}

/** The platform wraps the system's error in one of its own. */
function systemErrorCode(error: unknown): unknown {
  const { code, cause } = error as { code?: unknown; cause?: { code?: unknown } }
  return code ?? cause?.code
}
