import { EVENTS, type EventKey } from '../../bridge/channels'
import type { Events } from '../../bridge/contract'
import type { Win } from '../../host/host'
import { messageOf } from '../../shared/result'
import { log } from './logger'
import { currentHost } from './platform'

/** Publishes to every open window; with none it does nothing. */
export function emit<K extends EventKey>(event: K, payload: Events[K]): void {
  let windows: Win[]
  try {
    windows = currentHost().windows()
  } catch (error) {
    log.warn('[bus] Não foi possível listar as janelas:', messageOf(error))
    return
  }
  for (const window of windows) {
    try {
      if (!window.destroyed()) window.send(EVENTS[event], payload)
    } catch (error) {
      log.warn(`[bus] Falha ao emitir "${EVENTS[event]}":`, messageOf(error))
    }
  }
}
