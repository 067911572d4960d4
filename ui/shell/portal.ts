import { hasScheme, normalizePortalUrl } from '../../shared/portal-address'
import { api, errorMessage, unwrap } from './api'

/** Where a portal keeps a person's history. */
export const PORTAL_HISTORY_PATH = '/portal/historico'

export type PortalState =
  | { state: 'idle' }
  | { state: 'checking' }
  | { state: 'ok'; version?: string }
  | { state: 'fail'; message: string }

export async function checkPortal(address: string): Promise<PortalState> {
  try {
    const { version } = unwrap(await api.auth.checkPortal(address))
    return { state: 'ok', version }
  } catch (error) {
    return { state: 'fail', message: errorMessage(error) }
  }
}

/** The address as it will be kept, or null when it isn't complete. */
export function addressToSave(typed: string): string | null {
  return (hasScheme(typed.trim()) && normalizePortalUrl(typed)) || null
}

export function portalHost(address: string): string {
  return URL.canParse(address) ? new URL(address).host : address
}

export function joinPortalPath(address: string, path: string): string {
  return address.replace(/\/+$/, '') + path
}
