import type { AuthStatus } from '../../shared/account'
import type { IpcResult } from '../../shared/result'
import { envelope, log, perHost, Refusal, t, tn } from '../app'
import { portalBaseUrl, portalRequest } from './client'
import { graceDays, offlineDaysLeft } from './grace'
import type { Call } from './http'
import { forgetRemembered, type RememberedSession, readRemembered, remember } from './remembered'

/** One sign-in. What the portal says of it later changes this object; another sign-in is another object. */
export interface CurrentSession extends RememberedSession {
  /** The person asked to be remembered. */
  persist: boolean
  /** The portal was out of reach when it was last asked. */
  offline: boolean
}

interface Held {
  session: CurrentSession | null
  /** Why nobody is signed in, ready to show. */
  reason?: string
}

const state = perHost(restore)
const earlier = perHost(() => new Set<number>())

/** The session in use; the first call of a run restores the remembered one. */
export function held(): Readonly<Held> {
  return state()
}

export function hold(session: CurrentSession | null, reason?: string): void {
  const { session: before } = state()
  if (before) earlier().add(before.user.id)
  Object.assign(state(), { session, reason })
}

/** Whether this account is signed in, or was since the application started. */
export function hasBeenSignedIn(id: number): boolean {
  return state().session?.user.id === id || earlier().has(id)
}

export function getStatus(): AuthStatus {
  const { session, reason } = state()
  if (!session) return reason ? { state: 'signed-out', reason } : { state: 'signed-out' }
  const { user, lastVerifiedAt, expiresAt, offline, portalUrl } = session
  return {
    state: 'signed-in',
    session: {
      user,
      lastVerifiedAt,
      expiresAt,
      offline,
      offlineDaysLeft: offlineDaysLeft(lastVerifiedAt),
      portalUrl,
    },
  }
}

export function getToken(): string | null {
  return state().session?.token ?? null
}

/**
 * A call in the name of the signed-in account, with its token unless `anonymous`. Secrets go to the portal
 * that gave them and to no other: while the settings name another address, the account counts as offline.
 */
export function accountRequest(
  path: string,
  { anonymous = false, ...call }: Omit<Call, 'token'> & { anonymous?: boolean } = {},
): Promise<IpcResult<unknown>> {
  return envelope(() => {
    const { session } = state()
    if (!session) throw new Refusal('unauthenticated', t('erro.ipc.sem_sessao'))
    if (session.portalUrl !== portalBaseUrl()) {
      throw new Refusal('network', t('erro.conta.outro_portal', { portal: session.portalUrl }))
    }
    return portalRequest(path, anonymous ? call : { ...call, token: session.token })
  })
}

function restore(): Held {
  const saved = readRemembered()
  if (!saved) return { session: null }
  if (saved === 'unreadable') return dropped(t('erro.conta.sessao_nao_aberta'))
  const { encrypted, ...session } = saved
  const portalUrl = session.portalUrl || portalBaseUrl()
  if (portalUrl !== portalBaseUrl()) {
    log.info('[auth] sessão descartada: endereço do portal alterado')
    return dropped(t('erro.conta.portal_mudou'))
  }
  if (offlineDaysLeft(session.lastVerifiedAt) === 0) {
    log.info('[auth] sessão salva expirou o período de uso offline')
    return dropped(tn('erro.conta.offline_vencido', graceDays()))
  }
  log.info(`[auth] sessão restaurada para a conta #${session.user.id} (${session.lastVerifiedAt})`)
  const current = { ...session, portalUrl, persist: true, offline: false }
  if (!encrypted) remember(current)
  return { session: current }
}

function dropped(reason: string): Held {
  forgetRemembered()
  return { session: null, reason }
}
