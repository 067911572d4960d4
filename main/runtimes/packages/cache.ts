import type { Ecosystem, UpdateCheckResult } from '../../../shared/runtimes'
import { isRecord, lista, trimmed } from '../../../shared/values'
import { createStore } from '../../app'

/** What the public indexes said when they were last asked. */
export interface PackageVersionCache {
  /** As an ISO time; null when they never were. */
  checkedAt: string | null
  /** The newest version that fits, by name. */
  cran: Record<string, string>
  pypi: Record<string, string>
  unavailable: UpdateCheckResult['unavailable']
  /** The versions of R and Python that these fit. */
  runtimes: string
}

const CACHE_TTL_MS = 12 * 3_600_000
const NOTHING: PackageVersionCache = { checkedAt: null, cran: {}, pypi: {}, unavailable: [], runtimes: '' }

const store = createStore<unknown>('package-updates.json', NOTHING)

export function lerCache(): PackageVersionCache {
  const stored = store.get()
  if (!isRecord(stored)) return NOTHING
  const unavailable = lista(stored.unavailable).filter(isRecord)
  return {
    checkedAt: trimmed(stored.checkedAt) || null,
    cran: versionsOf(stored.cran),
    pypi: versionsOf(stored.pypi),
    unavailable: unavailable.flatMap(({ ecosystem, reason }) => {
      const text = trimmed(reason)
      return isEcosystem(ecosystem) && text ? [{ ecosystem, reason: text }] : []
    }),
    runtimes: trimmed(stored.runtimes),
  }
}

export function gravarCache(cache: PackageVersionCache): void {
  store.set(cache)
}

/** Whether the indexes need not be asked again yet. */
export function cacheFresco({ checkedAt, runtimes }: PackageVersionCache, runtimesNow: string): boolean {
  const age = Date.now() - Date.parse(checkedAt ?? '')
  return age >= 0 && age < CACHE_TTL_MS && runtimes === runtimesNow
}

function isEcosystem(value: unknown): value is Ecosystem {
  return value === 'r' || value === 'python'
}

function versionsOf(value: unknown): Record<string, string> {
  const entries = Object.entries(isRecord(value) ? value : {})
  return Object.fromEntries(
    entries.flatMap(([name, version]) => {
      const text = trimmed(version)
      return text ? [[name, text]] : []
    }),
  )
}
