import { CSP } from '../../shared/content-policy'
import { devServerAddress } from './environment'
import { openExternalUrl } from './external'
import { log } from './logger'
import { currentHost } from './platform'

const PERMISSOES_LIBERADAS = new Set(['clipboard-sanitized-write', 'fullscreen', 'pointerLock'])

/** Keeps every page inside the application; what leads outside opens in the user's browser. */
export function configurarSeguranca(): void {
  currentHost().onPageCreated((page) => {
    page.onWindowOpen((address) => {
      openExternalUrl(address)
      return false
    })
    page.onNavigate(allowNavigation)
    page.onRedirect(allowNavigation)
    page.onAttachGuest(() => {
      log.warn('Tentativa de anexar <webview> bloqueada.')
      return false
    })
  })
}

/** In development the page's own tooling would break under the policy. */
export function configurarPoliticaDeConteudo(): void {
  const host = currentHost()
  if (!host.facts().packaged) {
    log.info('Modo de desenvolvimento: CSP restritiva desativada para permitir o HMR.')
    return
  }
  host.filterResponseHeaders((headers) => {
    const others = Object.entries(headers).filter(
      ([name]) => name.toLowerCase() !== 'content-security-policy',
    )
    return { ...Object.fromEntries(others), 'Content-Security-Policy': [CSP] }
  })
}

export function configurarPermissoes(): void {
  const isGranted = (name: string) => PERMISSOES_LIBERADAS.has(name)
  currentHost().onPermission((name) => {
    if (!isGranted(name)) log.warn('Permissão do navegador recusada:', name)
    return isGranted(name)
  }, isGranted)
}

function allowNavigation(address: string): boolean {
  if (urlEhInterna(address)) return true
  log.warn('Navegação para fora do aplicativo bloqueada:', address)
  openExternalUrl(address)
  return false
}

/** Whether an address is one of the application's own pages. */
export function urlEhInterna(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, origin } = new URL(address)
  if (protocol === 'devtools:') return true
  // A "blob:" address has the origin of the page that made it, and is none of our pages.
  if (protocol !== 'http:' && protocol !== 'https:') return false
  const devServer = devServerAddress()
  const internal = [currentHost().facts().pageOrigin]
  if (devServer && URL.canParse(devServer)) internal.push(new URL(devServer).origin)
  return internal.includes(origin)
}
