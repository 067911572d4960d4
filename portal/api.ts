/*
 * Turns a request into a call of one endpoint and what that returns into JSON. `answerApi` finds
 * the endpoint by path, checks the method, reads the body and, for endpoints with `withToken`,
 * resolves the bearer token to an account. The handlers take single fields out of the body with
 * `text` and `count` and pass them to `Accounts`. Whatever doesn't fit is thrown as a `Refusal`,
 * which the caller has to turn into an answer.
 */
import { isFromApplication } from '../main/portal/own-portal'
import type { Account, Accounts } from './accounts'
import { type Answer, type PortalRequest, Refusal } from './http'
import { type Language, say } from './language'
import { REFUSALS } from './texts'

type Body = Record<string, unknown>

interface Open {
  accounts: Accounts
  body: Body
  language: Language
  /** Whether the profile's own application asks. */
  byApplication: boolean
}
interface WithToken extends Open {
  token: string
  user: Account
}
/** What an endpoint returns is sent as JSON; nothing means 204. */
interface Endpoint {
  method: 'GET' | 'POST'
  /**
   * Left out, the default of `readBody` holds, 64 KiB.
   */
  limitBytes?: number
  /**
   * Each entry sets either `open` or `withToken`. If both were set, `withToken` would win.
   */
  open?: (context: Open) => unknown
  withToken?: (context: WithToken) => unknown
}

const ENDPOINTS = new Map<string, Endpoint>([
  ['/health', { method: 'GET', open: () => ({ ok: true, service: 'trevalion-portal', api_version: '1' }) }],
  ['/auth/login', { method: 'POST', open: signIn }],
  ['/auth/refresh', { method: 'POST', open: renew }],
  ['/auth/me', { method: 'GET', withToken: ({ user }) => ({ user }) }],
  ['/auth/logout', { method: 'POST', withToken: ({ accounts, token }) => accounts.signOut('access', token) }],
  ['/history', { method: 'GET', withToken: ({ accounts, user }) => accounts.history(user.id) }],
  ['/history/search', { method: 'POST', withToken: recordSearch }],
  ['/history/download', { method: 'POST', withToken: recordDownload }],
  ['/assistente/status', { method: 'GET', withToken: assistantStatus }],
  ['/assistente/gerar', { method: 'POST', limitBytes: 32 * 1024 * 1024, withToken: generate }],
])

/** Answers the application. `path` is what follows /api/v1. */
export async function answerApi(
  request: PortalRequest,
  path: string,
  accounts: Accounts,
  secret: string,
): Promise<Answer> {
  const { headers, language } = request
  // The application sends no Origin; a page in a browser cannot leave it out.
  if (headers.origin !== undefined) throw new Refusal(403, REFUSALS.fromBrowser)
  const endpoint = ENDPOINTS.get(path)
  if (!endpoint) throw new Refusal(404, REFUSALS.notFound)
  if (request.method !== endpoint.method) throw new Refusal(405, REFUSALS.wrongMethod)

  // Comes before the token is looked at: a POST with broken JSON gets 422 even if its session has
  // ended as well.
  const sent = endpoint.method === 'POST' ? await request.body(endpoint.limitBytes) : null
  // Null stands for a GET. An empty POST body is no valid JSON and is refused, so even
  // `/auth/logout` needs at least `{}`.
  const body = sent === null ? {} : readJson(request, sent)
  // Gets the text as it was sent, not the parsed body. For a GET the answer is false.
  const byApplication = sent !== null && isFromApplication(headers, secret, sent)
  const context = { accounts, body, language, byApplication }
  // `bearer` throws while the argument is being built, so a handler never runs without a user.
  const result = endpoint.withToken
    ? await endpoint.withToken({ ...context, ...bearer(headers.authorization, accounts) })
    : await endpoint.open?.(context)
  // Only undefined counts as nothing; null would go out as JSON with status 200.
  if (result === undefined) return { status: 204 }
  return { status: 200, headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(result) }
}

async function signIn({ accounts, body, byApplication }: Open) {
  // The limit applies before trimming, so spaces around the address count towards the 320. The
  // password is taken untrimmed.
  const email = text(body, 'email', 320).trim()
  const account = await accounts.check(email, text(body, 'password', 256), byApplication)
  if (account === 'wrong') throw new Refusal(401, REFUSALS.badCredentials)
  if (account === 'too-many') throw new Refusal(429, REFUSALS.tooManyAttempts)
  return accounts.signIn(account)
}

function renew({ accounts, body }: Open) {
  const renewed = accounts.renew(text(body, 'refresh_token', 200))
  // Unknown, expired and already swept tokens all end here, with nothing to tell them apart.
  if (!renewed) throw new Refusal(401, REFUSALS.sessionEnded)
  return renewed
}

/**
 * Names each field instead of passing `body` on, so that unexpected fields, a `created_at` for
 * instance, don't reach the stored history.
 */
function recordSearch({ accounts, body, user }: WithToken) {
  return accounts.record(user.id, 'searches', {
    query: text(body, 'query', 500),
    modality: text(body, 'modality', 50),
    results_count: count(body, 'results_count'),
  })
}

function recordDownload({ accounts, body, user }: WithToken) {
  return accounts.record(user.id, 'downloads', {
    dataset_id: text(body, 'dataset_id', 30),
    dataset_name: text(body, 'dataset_name', 400),
    filename: text(body, 'filename', 500),
    kind: text(body, 'kind', 30),
  })
}

function assistantStatus({ language }: WithToken) {
  return { available: false, provider: null, model: null, reason: say(language, REFUSALS.noAssistant) }
}

/**
 * Reached only after the body was read and the token accepted, so 413, 422 and 401 come before
 * this 503.
 */
function generate(): never {
  throw new Refusal(503, REFUSALS.noAssistant)
}

function bearer(header: string | undefined, accounts: Accounts): { token: string; user: Account } {
  // Any case of the scheme will do: "bearer abc" gives `abc`. "Bearer a b" doesn't match, as no
  // space may follow within the token.
  const token = /^Bearer (\S+)$/i.exec(header ?? '')?.[1] ?? ''
  const user = accounts.holder('access', token)
  if (!user) throw new Refusal(401, REFUSALS.sessionEnded)
  return { token, user }
}

function readJson(request: PortalRequest, sent: string): Body {
  // A form on a foreign page can post text, but not this type.
  if (!/^application\/json\s*(;|$)/i.test(request.headers['content-type'] ?? '')) {
    throw new Refusal(415, REFUSALS.notJson)
  }
  try {
    const body: unknown = JSON.parse(sent)
    // `typeof` calls null and arrays objects too, hence the other two tests. What fails them falls
    // through to the same 422 as text that can't be parsed.
    if (typeof body === 'object' && body !== null && !Array.isArray(body)) return body as Body
  } catch {
    // No JSON, and so no data that we know.
  }
  throw new Refusal(422, REFUSALS.badData)
}

/**
 * Refuses a missing field as well as one that is too long or no string. An empty string passes, so
 * callers that need content must check for it.
 */
function text(body: Body, name: string, longest: number): string {
  const value = Object.hasOwn(body, name) ? body[name] : undefined
  if (typeof value === 'string' && value.length <= longest) return value
  throw new Refusal(422, REFUSALS.badData)
}

/**
 * Takes whole numbers from 0 to 2^53 - 1; 1.5, -1 and the string "12" are refused.
 */
function count(body: Body, name: string): number {
  const value = Object.hasOwn(body, name) ? body[name] : undefined
  if (Number.isSafeInteger(value) && (value as number) >= 0) return value as number
  throw new Refusal(422, REFUSALS.badData)
}
