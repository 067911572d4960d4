import { useSyncExternalStore } from 'react'

const preference = () => matchMedia('(prefers-reduced-motion: reduce)')

/** The system asks for less motion. */
export function useReducedMotion(): boolean {
  return useSyncExternalStore(follow, () => preference().matches)
}

/** Calls `stop` if the system asks for less motion, now or later. Answers how to end that. */
export function onReducedMotion(stop: () => void): () => void {
  const tell = () => preference().matches && stop()
  tell()
  return follow(tell)
}

function follow(tell: () => void): () => void {
  const asked = preference()
  asked.addEventListener('change', tell)
  return () => asked.removeEventListener('change', tell)
}
