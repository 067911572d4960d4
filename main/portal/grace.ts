import { OFFLINE_GRACE_DAYS_DEFAULT } from '../../shared/constants'
import { getSettings } from '../app'

const DAY_MS = 24 * 60 * 60 * 1000

/** How many days an account can be used without its portal. */
export function graceDays(): number {
  try {
    return Math.floor(getSettings().offlineGraceDays) || OFFLINE_GRACE_DAYS_DEFAULT
  } catch {
    return OFFLINE_GRACE_DAYS_DEFAULT
  }
}

/**
 * Days left of the grace that began at the last verification. A clock may be set back a little; a
 * verification more than a day ahead of it must not make the grace endless.
 */
export function offlineDaysLeft(lastVerifiedAt: string): number {
  const elapsedDays = (Date.now() - Date.parse(lastVerifiedAt)) / DAY_MS
  if (Number.isNaN(elapsedDays) || elapsedDays < -1) return 0
  const grace = graceDays()
  return Math.min(Math.max(Math.ceil(grace - elapsedDays), 0), grace)
}
