import type { PageMenuItem } from '../menu-data'
import './global'

export type { PageMenuItem }

/** Hands over the application's menu, at once and whenever it changes; the title bar draws it. */
export function onMenu(listener: (menu: PageMenuItem[]) => void): () => void {
  return globalThis.lumacrestWindow?.onMenu(listener) ?? (() => {})
}

export function chooseMenuItem(id: string): void {
  globalThis.lumacrestWindow?.chooseItem(id)
}
