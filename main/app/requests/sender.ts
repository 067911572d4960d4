import type { Sender } from '../../../host/host'
import { log } from '../logger'
import { getMainWindow } from '../main-window'
import { urlEhInterna } from '../security'

/** Only the main window's page may ask, and only ours; anybody else gets no answer to learn from. */
export function requireSender(canal: string, { window, url }: Sender): void {
  if (window && window === getMainWindow() && urlEhInterna(url)) return
  log.warn(`[ipc] ${canal}: recusado — remetente desconhecido:`, url)
  throw new Error('Unknown sender')
}
