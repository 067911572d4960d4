import { api, t, useStore } from '../shell'

/** Opens an address in the system's browser, and says so when it can't. */
export async function openExternal(address: string) {
  const answer = await api.app.openExternal(address)
  if (!answer.ok)
    useStore.getState().toast({ kind: 'error', title: t('config.erro.navegador'), message: answer.error })
}

/** Opens a folder in the system's file manager, and says so when it can't. */
export async function openFolder(path: string) {
  const answer = await api.app.openPath(path)
  if (!answer.ok)
    useStore.getState().toast({ kind: 'error', title: t('config.erro.pasta'), message: answer.error })
}

/** A path below one of the application's folders, as this system writes it. */
export function joinSystemPath(base: string, child: string, platform: string): string {
  return base.replace(/[/\\]+$/, '') + (platform === 'win32' ? '\\' : '/') + child
}
