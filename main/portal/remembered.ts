import { rmSync } from 'node:fs'
import type { PortalUser } from '../../shared/account'
import { messageOf } from '../../shared/result'
import { createStore, currentHost, log, perHost } from '../app'
import { readUser } from './answers'

/** What `session.json` keeps between starts. */
interface SessionFile {
  version: 1
  /** True: the tokens are Base64 of what the system's secure storage made of them. */
  encrypted: boolean
  token: string | null
  refreshToken: string | null
  expiresAt: string | null
  lastVerifiedAt: string | null
  portalUrl: string
  user: PortalUser | null
}

export interface RememberedSession {
  token: string
  refreshToken: string | null
  expiresAt: string
  lastVerifiedAt: string
  portalUrl: string
  user: PortalUser
}

const EMPTY: SessionFile = {
  version: 1,
  encrypted: false,
  token: null,
  refreshToken: null,
  expiresAt: null,
  lastVerifiedAt: null,
  portalUrl: '',
  user: null,
}

const store = createStore<SessionFile>('session.json', EMPTY)

/** "unreadable" when there is a session whose token the system doesn't give back. */
export function readRemembered(): (RememberedSession & { encrypted: boolean }) | 'unreadable' | null {
  const file = store.get()
  if (typeof file.token !== 'string' || !file.token || !file.user || !file.lastVerifiedAt) return null
  const encrypted = file.encrypted === true
  const open = (secret: string) => (encrypted ? decipher(secret) : secret)
  const token = open(file.token)
  if (!token) return 'unreadable'
  const user = readUser(file.user)
  if (!user) {
    forgetRemembered()
    return null
  }
  return {
    encrypted,
    token,
    refreshToken: file.refreshToken ? open(file.refreshToken) : null,
    expiresAt: file.expiresAt ?? new Date().toISOString(),
    lastVerifiedAt: file.lastVerifiedAt,
    portalUrl: file.portalUrl,
    user,
  }
}

/** Answers whether the session will be there at the next start. No token is ever written in clear. */
export function remember({ token, refreshToken, ...session }: RememberedSession): boolean {
  const secrets = encipher([token, refreshToken])
  if (!secrets) {
    forgetRemembered()
    return false
  }
  return write({
    version: 1,
    encrypted: true,
    token: secrets[0]!,
    refreshToken: secrets[1]!,
    expiresAt: session.expiresAt,
    lastVerifiedAt: session.lastVerifiedAt,
    portalUrl: session.portalUrl,
    user: session.user,
  })
}

export function forgetRemembered(): void {
  write(EMPTY)
}

function write(file: SessionFile): boolean {
  const error = store.trySet(file)
  if (!error) return true
  log.error(
    file === EMPTY ? '[auth] falha ao limpar a sessão salva:' : '[auth] falha ao gravar a sessão:',
    error.message,
  )
  // Better none than that of somebody who has signed out. Removing works on a full disk too.
  try {
    rmSync(store.path, { force: true })
  } catch {}
  return false
}

const warnedOfStorage = perHost(() => ({ done: false }))

function encipher(tokens: (string | null)[]): (string | null)[] | null {
  const { secrets } = currentHost()
  try {
    if (secrets.available()) {
      return tokens.map((token) => token && Buffer.from(secrets.protect(token)).toString('base64'))
    }
  } catch {
    // The same to the user as a system without secure storage.
  }
  if (!warnedOfStorage().done) {
    log.warn(
      '[auth] sem o armazenamento seguro do sistema, a sessão não será lembrada ao fechar o aplicativo',
    )
    warnedOfStorage().done = true
  }
  return null
}

function decipher(secret: string): string | null {
  try {
    return currentHost().secrets.restore(Buffer.from(secret, 'base64')) || null
  } catch (error) {
    log.warn('[auth] não foi possível decifrar a sessão salva:', messageOf(error))
    return null
  }
}
