import { EVENTS, type EventKey } from '../../bridge/channels'
import type { Events } from '../../bridge/contract'
import { currentHost } from './platform'

/** Publishes to every open window; with none it does nothing. */
export function emit<K extends EventKey>(event: K, payload: Events[K]): void {
  for (const window of currentHost().windows()) window.send(EVENTS[event], payload)
}
