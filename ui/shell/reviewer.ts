import { trimmed } from '../../shared/values'
import { signedInPerson, useStore } from './store'

/** Who signs the reviews of an account: the account's own name, until another is given at a review or in the settings. */
export interface Reviewer {
  nome: string
  email?: string
}

const CHAVE_REVISOR = 'lumacrest.revisor'
const MAX_LENGTH = 200

/** The page's own storage; null when it can't be reached. */
export function armazem(): Storage | null {
  try {
    return globalThis.localStorage ?? null
  } catch {
    return null
  }
}

export function lerRevisor(storage: Pick<Storage, 'getItem'> | null): Reviewer | null {
  const { auth } = useStore.getState()
  const own = auth.state === 'signed-in' ? reviewer({ nome: auth.session.user.name }) : null
  try {
    const stored: unknown = JSON.parse(storage?.getItem(ownKey()) || 'null')
    return (typeof stored === 'object' && stored !== null && reviewer(stored)) || own
  } catch {
    return own
  }
}

/** False when there is no name, or the storage refuses. */
export function gravarRevisor(storage: Pick<Storage, 'setItem'> | null, given: Reviewer): boolean {
  const revisor = reviewer(given)
  if (!storage || !revisor) return false
  try {
    storage.setItem(ownKey(), JSON.stringify(revisor))
    return true
  } catch {
    return false
  }
}

export function forgetReviewer(storage: Pick<Storage, 'removeItem'> | null): void {
  try {
    storage?.removeItem(ownKey())
  } catch {
    // A storage that refuses this has kept nothing either.
  }
}

/** People who share a machine sign with their own names. */
function ownKey(): string {
  return `${CHAVE_REVISOR}.${signedInPerson() ?? ''}`
}

/** An empty address is fine: it may be left out. */
export function emailPlausivel(email: string): boolean {
  const address = email.trim()
  return address === '' || (address.length <= MAX_LENGTH && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address))
}

function reviewer(given: { nome?: unknown; email?: unknown }): Reviewer | null {
  const nome = texto(given.nome)
  const email = texto(given.email)
  if (!nome) return null
  return email ? { nome, email } : { nome }
}

function texto(value: unknown): string {
  return trimmed(value).slice(0, MAX_LENGTH)
}
