import type { AppInfo } from '../../../shared/app'
import { api, showInFolder, t } from '../../shell'

/**
 * Lets the person name a program's file; answers null when they think better of it.
 * @param windowsName What the file is called on Windows, where programs are known by their ending.
 */
export function chooseProgram(windowsName: string, app: AppInfo | null): Promise<string | null> {
  const every = { name: t('config.arquivo.todos'), extensions: ['*'] }
  return api.settings.chooseFile(
    app?.platform === 'win32' ? [{ name: windowsName, extensions: ['exe'] }, every] : [every],
  )
}

export function showProgram(path: string) {
  return showInFolder(path, 'config.erro.pasta')
}
