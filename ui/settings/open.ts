import { openExternal as openInBrowser, openPath } from '../shell'

/** Opens an address in the system's browser, and says so when it can't. */
export function openExternal(address: string) {
  return openInBrowser(address, 'config.erro.navegador')
}

/** Opens a folder in the system's file manager, and says so when it can't. */
export function openFolder(path: string) {
  return openPath(path, 'config.erro.pasta')
}

/** A path below one of the application's folders, as this system writes it. */
export function joinSystemPath(base: string, child: string, platform: string): string {
  return base.replace(/[/\\]+$/, '') + (platform === 'win32' ? '\\' : '/') + child
}
