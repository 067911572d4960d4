/** An address that somebody can sign in with; "user@localhost" is none. */
export const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@.]{2,}$/

export interface PortalUser {
  id: number
  name: string
  email: string
  institution: string | null
  researchArea: string | null
  createdAt: string | null
}

export interface PortalSession {
  user: PortalUser
  lastVerifiedAt: string
  expiresAt: string
  offline: boolean
  offlineDaysLeft: number
  portalUrl: string
}

export type AuthStatus =
  | { state: 'signed-out'; reason?: string }
  | {
      state: 'signed-in'
      session: PortalSession
      /**
       * Only in the answer to a sign-in, and true: the person asked to be remembered, but this machine
       * can't keep the session, so that the next start asks again.
       */
      notRemembered?: true
    }

export interface LoginRequest {
  email: string
  password: string
  remember: boolean
}

/** The answer of a portal's health check. */
export interface PortalCheck {
  reachable: true
  version?: string
}
