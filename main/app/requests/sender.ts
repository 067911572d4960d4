import type { Sender } from '../../../host/host'
import { log } from '../logger'
import { currentHost } from '../platform'

/** Only the application's own window may ask; anybody else gets no answer to learn from. */
export function exigirRemetente(canal: string, { window, url }: Sender): void {
  if (window && currentHost().windows().includes(window)) return
  log.warn(`[ipc] ${canal}: recusado — remetente desconhecido:`, url)
  throw new Error('Unknown sender')
}
