import { DEFAULT_PORTAL_URL } from '../../shared/constants'
import { joinPortalPath, PORTAL_HISTORY_PATH, useStore } from '../shell'

/** The address of the history that the portal keeps. */
export function usePortalHistory(): string {
  const address = useStore(
    ({ settings, auth }) =>
      settings?.portalUrl ?? (auth.state === 'signed-in' ? auth.session.portalUrl : DEFAULT_PORTAL_URL),
  )
  return joinPortalPath(address, PORTAL_HISTORY_PATH)
}
