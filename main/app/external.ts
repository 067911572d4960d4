import { DEFAULT_PORTAL_URL } from '../../shared/constants'
import { log } from './logger'
import { currentHost } from './platform'

/** Opens an https address in the user's browser; anything else is refused. Never fails its caller. */
export function openExternalUrl(address: string): void {
  if (!URL.canParse(address)) {
    log.warn('Endereço externo inválido recusado:', address)
    return
  }
  const url = new URL(address)
  // The portal that came with this start may be a small one on this machine, without https.
  if (url.protocol !== 'https:' && url.origin !== new URL(DEFAULT_PORTAL_URL).origin) {
    log.warn('Endereço externo recusado (somente https é permitido):', address)
    return
  }
  currentHost()
    .openExternal(url.href)
    .catch((error) => log.error('Não foi possível abrir o endereço no navegador:', address, error))
}

/** Shows a folder in the system's file manager. */
export async function abrirPastaLocal(path: string): Promise<void> {
  try {
    const problem = await currentHost().openPath(path)
    if (problem) log.error('Não foi possível abrir a pasta:', path, problem)
  } catch (error) {
    log.error('Falha ao abrir a pasta:', path, error)
  }
}
