import type { PortalUser } from '../../shared/account'
import { trimmed } from '../../shared/values'

const MAX_TEXT = 500
const DAY_MS = 24 * 60 * 60 * 1000

/** What the portal's answer to a sign-in or a renewal says. */
export interface Credentials {
  token: string
  refreshToken: string | null
  /** Only shown. */
  expiresAt: string
  /** null when the answer leaves it out. */
  user: PortalUser | null
}

export function readCredentials(answer: unknown): Credentials | null {
  const record = asRecord(answer)
  const token = optionalToken(record.token)
  return token === null
    ? null
    : {
        token,
        refreshToken: optionalToken(record.refresh_token ?? record.refreshToken),
        expiresAt: readExpiry(record.expires_at ?? record.expiresAt),
        user: readUser(record.user),
      }
}

/** The account as the portal sends it, or as we keep it. */
export function readUser(value: unknown): PortalUser | null {
  const record = asRecord(value)
  const email = trimmed(record.email)
  if (!email) return null
  const id = Math.trunc(Number(optionalText(record.id)))
  return {
    id: Number.isFinite(id) ? id : 0,
    name: optionalText(record.name) ?? email.split('@')[0]!,
    email,
    institution: optionalText(record.institution),
    researchArea: optionalText(record.research_area ?? record.researchArea),
    createdAt: optionalText(record.created_at ?? record.createdAt),
  }
}

/** A date, or a number of seconds or milliseconds since 1970; anything else is a day from now. */
export function readExpiry(value: unknown): string {
  const given =
    typeof value === 'number' && value > 0
      ? new Date(value < 1e12 ? value * 1000 : value)
      : new Date(typeof value === 'string' ? value : Number.NaN)
  const date = Number.isNaN(given.getTime()) ? new Date(Date.now() + DAY_MS) : given
  return date.toISOString()
}

export function asRecord(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
}

function optionalToken(value: unknown): string | null {
  return typeof value === 'string' && value.trim() ? value : null
}

function optionalText(value: unknown): string | null {
  if (typeof value === 'number' && Number.isFinite(value)) return String(value)
  return (typeof value === 'string' && value.trim().slice(0, MAX_TEXT)) || null
}
