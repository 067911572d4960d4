/*
 * Subscribes a component to the media query, so that it renders again when the setting changes.
 */
import { useSyncExternalStore } from 'react'

const preference = () => matchMedia('(prefers-reduced-motion: reduce)')

/** The system asks for less motion. */
export function useReducedMotion(): boolean {
  return useSyncExternalStore(
    (tell) => {
      // The listener must come off the same object it was added to.
      const asked = preference()
      asked.addEventListener('change', tell)
      return () => asked.removeEventListener('change', tell)
    },
    () => preference().matches,
  )
}
