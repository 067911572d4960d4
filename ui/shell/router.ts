import { useSyncExternalStore } from 'react'
import { ROUTES as SHARED_ROUTES } from '../../shared/constants'

/** Every screen's path. The back end's menu and palette know all but the last two. */
export const ROUTES = { ...SHARED_ROUTES, dataset: '/dataset', setup: '/setup' } as const
export type RouteKey = keyof typeof ROUTES

export interface Route {
  path: string
  params: Record<string, string>
  /** The window's own history or a link led here; no screen asked for it. */
  revisited?: true
}

/** Parameters without a value are left out. */
export type RouteParams = Record<string, string | number | boolean | null | undefined>

let current: Route = { path: '', params: {} }
const listeners = new Set<() => void>()

/**
 * Opens a screen. The path may bring its own query, as the menu's do. Opening the screen that is shown
 * gives its readers a new route object, so that "open a file" works twice.
 */
export function navigate(path: string, params: RouteParams = {}) {
  const query = Object.entries(params)
    .filter(([, value]) => value !== null && value !== undefined)
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(String(value))}`)
    .join('&')
  const hash = query ? `${path}${path.includes('?') ? '&' : '?'}${query}` : path
  location.hash = hash
  follow(parseRoute(hash))
}

/** For a screen that has done what its address asked for: "back" must not lead to an address that does something. */
export function forgetParams() {
  history.replaceState(history.state, '', location.hash.replace(/\?.*/, ''))
}

/** The route of the address; drawn again after each change of it. */
export function useRoute(): Route {
  return useSyncExternalStore(subscribe, () => current)
}

/** "#/configuracoes?aba=r" → the path and its parameters */
export function parseRoute(hash: string): Route {
  const [path = '', query = ''] = hash.replace(/^#/, '').split(/\?(.*)/s)
  return { path, params: Object.fromEntries(new URLSearchParams(query)) }
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

function follow(route: Route) {
  current = route
  for (const listener of listeners) listener()
}

if (globalThis.location) {
  current = parseRoute(location.hash)
  // The window's own "back", and links. Our own changes are known already.
  addEventListener('hashchange', () => {
    const { path, params } = parseRoute(location.hash)
    if (path !== current.path || JSON.stringify(params) !== JSON.stringify(current.params))
      follow({ path, params, revisited: true })
  })
}
