import { hostname } from 'node:os'
import { type AuthStatus, EMAIL } from '../../shared/account'
import type { IpcResult } from '../../shared/result'
import { codeOf, currentHost, emit, envelope, log, perHost, Refusal, t, tn } from '../app'
import { asRecord, type Credentials, readCredentials, readUser } from './answers'
import { portalBaseUrl, portalRequest } from './client'
import { isAuthError, isOfflineError } from './failures'
import { graceDays, offlineDaysLeft } from './grace'
import { accountRequest, type CurrentSession, getStatus, held, hold } from './held-session'
import { clearPending } from './history'
import { forgetRemembered, remember } from './remembered'

const REVALIDATE_INTERVAL_MS = 30 * 60_000
const LOGOUT_TIMEOUT_MS = 6000
const MAX_EMAIL_LEN = 320
const MAX_PASSWORD_LEN = 256

export function login(
  email: string,
  password: string,
  wantsRemembering: boolean,
): Promise<IpcResult<AuthStatus>> {
  return envelope(() => signIn(email.trim(), password, wantsRemembering))
}

async function signIn(email: string, password: string, wantsRemembering: boolean): Promise<AuthStatus> {
  if (!email || !password) throw new Refusal('invalid-input', t('erro.conta.credenciais_obrigatorias'))
  if (email.length > MAX_EMAIL_LEN || password.length > MAX_PASSWORD_LEN) {
    throw new Refusal('invalid-input', t('erro.conta.credenciais_longas'))
  }
  if (!EMAIL.test(email)) throw new Refusal('invalid-input', t('erro.conta.email_invalido'))

  const portalUrl = portalBaseUrl()
  const json = { email, password, ...thisDevice() }
  const answer = await portalRequest('/auth/login', { json }).catch((error) => {
    log.info(`[auth] login recusado (${codeOf(error) ?? 'sem código'})`)
    throw error
  })
  const credentials = readCredentials(answer)
  if (!credentials?.user) {
    log.warn('[auth] resposta de login sem token ou usuário válidos')
    throw new Refusal('invalid-response', t('erro.conta.login_resposta_inesperada'))
  }

  const session: CurrentSession = {
    ...verified({ ...credentials, user: credentials.user }),
    portalUrl,
    persist: wantsRemembering,
  }
  // They belong to whoever was signed in before.
  clearPending()
  hold(session)
  const remembered = save(session)
  log.info(
    `[auth] sessão iniciada para a conta #${session.user.id} em ${portalUrl}`,
    remembered ? '(lembrar ativado)' : '(somente nesta execução)',
  )
  const status = publish()
  return { ...status, ...(wantsRemembering && !remembered && { notRemembered: true }) }
}

/** Asks the portal whether the session still holds. Calls that overlap share one answer. */
export function refresh(): Promise<AuthStatus> {
  const { session } = held()
  if (!session) return Promise.resolve(getStatus())
  let answer = revalidations.get(session)
  if (!answer) {
    answer = revalidate(session).finally(() => revalidations.delete(session))
    revalidations.set(session, answer)
  }
  return answer
}

const revalidations = new Map<CurrentSession, Promise<AuthStatus>>()

async function revalidate(session: CurrentSession): Promise<AuthStatus> {
  const answer = await accountRequest('/auth/me')
  // Signed out or in again meanwhile: the answer is about a session that is no more.
  if (held().session !== session) return getStatus()
  if (answer.ok) {
    if (session.offline) log.info('[auth] conexão com o portal restabelecida')
    return keep(session, verified({ user: readUser(asRecord(answer.data).user) ?? session.user }))
  }
  if (!isAuthError(answer.code)) return enterOfflineMode(session, answer.error)
  if (!session.refreshToken) return signOutWith(t('erro.conta.sessao_expirada'))
  return renew(session, session.refreshToken)
}

/** A renewal token may be good for one use only, so that nobody else may use this one meanwhile. */
async function renew(session: CurrentSession, refreshToken: string): Promise<AuthStatus> {
  const json = { refresh_token: refreshToken }
  const answer = await accountRequest('/auth/refresh', { json, anonymous: true })
  if (held().session !== session) return getStatus()
  if (!answer.ok) {
    return isOfflineError(answer.code)
      ? enterOfflineMode(session, answer.error)
      : signOutWith(t('erro.conta.sessao_expirada_portal'))
  }
  const credentials = readCredentials(answer.data)
  if (!credentials) return signOutWith(t('erro.conta.renovacao_falhou'))
  log.info(`[auth] token renovado para a conta #${session.user.id}`)
  return keep(session, verified({ ...credentials, user: credentials.user ?? session.user }))
}

export async function logout(): Promise<void> {
  const { session } = held()
  if (session) {
    const answer = await accountRequest('/auth/logout', { json: {}, timeoutMs: LOGOUT_TIMEOUT_MS })
    if (!answer.ok) log.warn('[auth] portal não confirmou o encerramento da sessão:', answer.error)
    // Somebody signed in while the portal took its time.
    if (held().session && held().session !== session) return
  }
  signOutWith(t('erro.conta.saida'))
}

const timer = perHost((): { running?: NodeJS.Timeout } => ({}))

export function startPeriodicRevalidation(periodMs = REVALIDATE_INTERVAL_MS): void {
  if (timer().running) return
  const period = periodMs >= 60_000 ? periodMs : REVALIDATE_INTERVAL_MS
  const tick = () => refresh().catch((error) => log.warn('[auth] revalidação periódica falhou:', error))
  timer().running = setInterval(tick, period).unref()
  log.info(`[auth] revalidação periódica ativada (${Math.round(period / 60_000)} min)`)
}

function thisDevice() {
  const { platform, appVersion } = currentHost().facts()
  return {
    device_name: `${machineName()} (${platform})`.slice(0, 120),
    app_version: appVersion || '1.0.0',
  }
}

function machineName(): string {
  try {
    return hostname() || 'desktop'
  } catch {
    return 'desktop'
  }
}

/** What a good answer of the portal makes true. */
function verified<T extends Partial<Credentials>>(news: T) {
  return { ...news, lastVerifiedAt: new Date().toISOString(), offline: false }
}

function keep(session: CurrentSession, news: Partial<CurrentSession>): AuthStatus {
  Object.assign(session, news)
  save(session)
  return publish()
}

function save(session: CurrentSession): boolean {
  if (session.persist) return remember(session)
  forgetRemembered()
  return false
}

/** The session goes on without its portal, as long as the grace lasts. */
function enterOfflineMode(session: CurrentSession, detail: string): AuthStatus {
  const daysLeft = offlineDaysLeft(session.lastVerifiedAt)
  if (daysLeft === 0) return signOutWith(tn('erro.conta.offline_esgotado', graceDays()))
  if (!session.offline) {
    const days = daysLeft === 1 ? '1 dia restante' : `${daysLeft} dias restantes`
    log.warn(`[auth] modo offline ativado (${days}): ${detail}`)
  }
  session.offline = true
  return publish()
}

function signOutWith(reason: string): AuthStatus {
  if (held().session) log.info('[auth] sessão encerrada:', reason)
  hold(null, reason)
  forgetRemembered()
  clearPending()
  return publish()
}

const published = perHost(() => ({ last: '' }))

/** Tells the interface, when there is something new to tell. */
function publish(): AuthStatus {
  const status = getStatus()
  const written = JSON.stringify(status)
  if (written !== published().last) {
    published().last = written
    try {
      emit('authChanged', status)
    } catch (error) {
      log.warn('[auth] falha ao notificar a interface:', error)
    }
  }
  return status
}
