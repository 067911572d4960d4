import { join } from 'node:path'
import { currentHost, idiomaAtual, log, paths, Refusal, reasonOfNetwork, sendRequest, t } from '../app'
import { refusalOfStatus, refusalOfTransport, sanitize } from './failures'
import { proofHeaders } from './own-portal'

const DEFAULT_TIMEOUT_MS = 20_000
const MIN_TIMEOUT_MS = 1000
const MAX_TIMEOUT_MS = 120_000
const MAX_REDIRECTS = 5
const MAX_ANSWER_BYTES = 16 * 1024 * 1024

export interface Call {
  /** Sent as the body, by POST; a call without it is a GET. */
  json?: unknown
  token?: string
  /** Covers everything, from connecting to the last byte of the answer. */
  timeoutMs?: number
}

/** One exchange of JSON. Whatever goes wrong is a refusal. */
export async function requestJson(url: string, call: Call = {}): Promise<unknown> {
  const { json, token, timeoutMs = DEFAULT_TIMEOUT_MS } = call
  const method = json === undefined ? 'GET' : 'POST'
  const place = `${method} ${withoutQuery(url)}`
  const limitMs = Math.min(Math.max(Math.round(timeoutMs), MIN_TIMEOUT_MS), MAX_TIMEOUT_MS)

  let body: string | undefined
  try {
    body = JSON.stringify(json)
  } catch (error) {
    log.error('[portal] falha ao serializar o corpo da requisição:', error)
    throw new Refusal('invalid-response', t('erro.portal.dados_nao_preparados'))
  }

  let response: Response
  let text: string | null
  try {
    const init = { method, body, headers: headers(url, token, body), signal: AbortSignal.timeout(limitMs) }
    response = await followingRedirects(url, init)
    text = await readText(response)
  } catch (error) {
    log.warn(`[portal] falha em ${place}: ${(error as Error).name} ${sanitize(reasonOfNetwork(error))}`)
    throw refusalOfTransport(error, limitMs)
  }
  if (response.ok) return readAnswer(place, text)
  log.warn(`[portal] ${place} respondeu ${response.status}`)
  throw refusalOfStatus(response.status, text ?? '')
}

/** null when the answer is longer than any of a portal's: whatever sends it may never end. */
async function readText(response: Response): Promise<string | null> {
  const pieces: Uint8Array[] = []
  let bytes = 0
  for await (const piece of response.body ?? []) {
    bytes += piece.length
    if (bytes > MAX_ANSWER_BYTES) return null
    pieces.push(piece)
  }
  return new TextDecoder().decode(Buffer.concat(pieces))
}

function headers(url: string, token?: string, body?: string): Record<string, string> {
  return {
    'Content-Type': 'application/json',
    Accept: 'application/json',
    'Accept-Language': idiomaAtual(),
    'User-Agent': `TrevalionLumacrest/${currentHost().facts().appVersion || '1.0.0'}`,
    ...(token
      ? { Authorization: `Bearer ${token}` }
      : proofHeaders(join(paths.userDataDir(), 'portal'), url, body ?? '')),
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

function readAnswer(place: string, text: string | null): unknown {
  if (text !== null && !text.trim()) return null
  try {
    if (text !== null) return JSON.parse(text)
    log.warn(`[portal] resposta longa demais em ${place}`)
  } catch {
    log.warn(`[portal] resposta não-JSON em ${place} (${Buffer.byteLength(text!)} bytes)`)
  }
  throw new Refusal('invalid-response', t('erro.portal.formato_inesperado'))
}

function withoutQuery(url: string): string {
  return url.split('?')[0]!
}
