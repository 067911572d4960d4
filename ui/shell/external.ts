import type { TextKey } from '../../shared/i18n'
import type { IpcResult } from '../../shared/result'
import { api } from './api'
import { tellFailure } from './store'

// What the system opens for us. Each tells of its failure under the given title.

/** Opens a file or a folder with the system's program for it. */
export async function openPath(path: string, failure: TextKey) {
  told(failure, await api.app.openPath(path))
}

/** Shows a file among its neighbours, in the system's file manager. */
export async function showInFolder(path: string, failure: TextKey) {
  told(failure, await api.app.showItemInFolder(path))
}

/** Opens a page in the system's browser. */
export async function openExternal(address: string, failure: TextKey) {
  told(failure, await api.app.openExternal(address))
}

/** Whether a text that somebody wrote, such as a reference, is the address of a page. */
export function isUrl(text: string): boolean {
  return /^https?:\/\//i.test(text.trim())
}

function told(failure: TextKey, answer: IpcResult<unknown>) {
  if (!answer.ok) tellFailure(failure, answer.error)
}
