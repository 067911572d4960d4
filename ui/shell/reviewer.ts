import { trimmed } from '../../shared/values'

/** Who reviews masks on this machine: asked once, offered again at each review, edited in the settings. */
export interface Reviewer {
  nome: string
  email?: string
}

export const CHAVE_REVISOR = 'lumacrest.revisor'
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
  try {
    const stored: unknown = JSON.parse(storage?.getItem(CHAVE_REVISOR) || 'null')
    if (typeof stored !== 'object' || stored === null) return null
    return reviewer(stored)
  } catch {
    return null
  }
}

/** False when there is no name, or the storage refuses. */
export function gravarRevisor(storage: Pick<Storage, 'setItem'> | null, given: Reviewer): boolean {
  const revisor = reviewer(given)
  if (!storage || !revisor) return false
  try {
    storage.setItem(CHAVE_REVISOR, JSON.stringify(revisor))
    return true
  } catch {
    return false
  }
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
