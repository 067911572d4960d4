import { failure, type IpcFailure, type IpcResult, success } from '../../shared/result'
import { currentHost, idiomaAtual, log, sendRequest, t } from '../app'
import { failureOfStatus, failureOfTransport, sanitize } from './failures'

const DEFAULT_TIMEOUT_MS = 20_000
const MIN_TIMEOUT_MS = 1000
const MAX_TIMEOUT_MS = 120_000
const MAX_REDIRECTS = 5

export interface Call {
  /** Sent as the body, by POST; a call without it is a GET. */
  json?: unknown
  token?: string
  /** Covers everything, from connecting to the last byte of the answer. */
  timeoutMs?: number
}

/** One exchange of JSON. Whatever goes wrong is an answer, never an exception. */
export async function requestJson(url: string, call: Call = {}): Promise<IpcResult<unknown>> {
  const { json, token, timeoutMs = DEFAULT_TIMEOUT_MS } = call
  const method = json === undefined ? 'GET' : 'POST'
  const place = `${method} ${withoutQuery(url)}`
  const limitMs = Math.min(Math.max(Math.round(timeoutMs), MIN_TIMEOUT_MS), MAX_TIMEOUT_MS)

  let body: string | undefined
  try {
    body = JSON.stringify(json)
  } catch (error) {
    log.error('[portal] falha ao serializar o corpo da requisição:', error)
    return failure('invalid-response', t('erro.portal.dados_nao_preparados'))
  }

  try {
    const init = { method, body, headers: headers(token), signal: AbortSignal.timeout(limitMs) }
    const response = await followingRedirects(url, init)
    const text = await response.text()
    return response.ok ? readAnswer(place, text) : refused(place, response.status, text)
  } catch (error) {
    const { name, message, cause } = error as Error
    const reason = cause instanceof Error ? cause.message || cause.name : message
    log.warn(`[portal] falha em ${place}: ${name} ${sanitize(reason)}`)
    return failureOfTransport(error, limitMs)
  }
}

function headers(token: string | undefined): Record<string, string> {
  return {
    'Content-Type': 'application/json',
    Accept: 'application/json',
    'Accept-Language': idiomaAtual(),
    'User-Agent': `TrevalionLumacrest/${currentHost().facts().appVersion || '1.0.0'}`,
    ...(token && { Authorization: `Bearer ${token}` }),
  }
}

/**
 * The platform would send passwords and tokens along to wherever an answer points. We go on only on the
 * same host, never from https to http, and with the same method and body; any other redirect is the answer.
 */
async function followingRedirects(url: string, init: RequestInit): Promise<Response> {
  let here = url
  for (let redirects = 0; ; redirects++) {
    const response = await sendRequest(here, { ...init, redirect: 'manual' })
    const next = redirects < MAX_REDIRECTS ? redirectTarget(response, here) : null
    if (!next) return response
    await response.body?.cancel()
    here = next
  }
}

function redirectTarget(response: Response, from: string): string | null {
  const location = response.headers.get('Location')
  if (![301, 302, 303, 307, 308].includes(response.status) || !location) return null
  if (!URL.canParse(location, from)) return null
  const here = new URL(from)
  const next = new URL(location, from)
  const safe = next.protocol === here.protocol || next.protocol === 'https:'
  return safe && next.host === here.host ? next.href : null
}

function readAnswer(place: string, text: string): IpcResult<unknown> {
  if (!text.trim()) return success(null)
  try {
    return success(JSON.parse(text))
  } catch {
    log.warn(`[portal] resposta não-JSON em ${place} (${Buffer.byteLength(text)} bytes)`)
    return failure('invalid-response', t('erro.portal.formato_inesperado'))
  }
}

function refused(place: string, status: number, text: string): IpcFailure {
  log.warn(`[portal] ${place} respondeu ${status}`)
  return failureOfStatus(status, text)
}

function withoutQuery(url: string): string {
  return url.split('?')[0]!
}
