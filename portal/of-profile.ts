import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { prepareProfile } from '../host/profile'
import { applicationDataFolder } from '../host/system-folders'
import { environmentText } from '../main/app/environment'
import { writeFileAtomic } from '../main/app/write-file-atomic'
import { lastAddress } from '../main/portal/own-portal'
import { APP_NAME, DEFAULT_PORTAL_URL } from '../shared/constants'
import { type Portal, startPortal } from '.'

/**
 * Starts the profile's small portal. Settings that name it follow it when it had to take another port. A person
 * who uses another portal gets none, unless this one has run before: its accounts stay within reach.
 */
export async function startPortalOfProfile(
  userData = environmentText('userData') ?? applicationDataFolder(APP_NAME),
): Promise<Portal | null> {
  try {
    prepareProfile(userData)
  } catch {
    return null // the application itself says why it cannot open
  }
  const folder = join(userData, 'portal')
  const file = join(userData, 'settings.json')
  const settings = readSettings(file)
  const chosen = settings.portalUrl
  const before = lastAddress(folder)
  const usesAnother = chosen && chosen !== before && chosen !== DEFAULT_PORTAL_URL
  if (usesAnother && !before) return null

  const portal = await startPortal(folder)
  if (chosen && !usesAnother && chosen !== portal.address) {
    writeFileAtomic(file, JSON.stringify({ ...settings, portalUrl: portal.address }, null, 2))
  }
  return portal
}

function readSettings(file: string): Record<string, unknown> {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) ?? {}
  } catch {
    return {}
  }
}
