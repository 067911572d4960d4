import type { PageMenuItem } from '../menu-data'
import { listen, tell } from './connection'

let menu: PageMenuItem[] = []
const listeners = new Set<(menu: PageMenuItem[]) => void>()
const MENUS = '[role=menu], [role=menubar], .titlebar'
/** What the keyboard was on before a menu took it: copying and pasting happen there. */
let lastFocus: HTMLElement | null = null

export function receiveMenu(): void {
  listen('host:menu', (items) => {
    menu = items as PageMenuItem[]
    for (const listener of listeners) listener(menu)
  })
  window.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLElement && !target.closest(MENUS)) lastFocus = target
  })
}

export function currentMenu(): PageMenuItem[] {
  return menu
}

/** Calls back at once, and whenever the menu changes. */
export function onMenu(listener: (menu: PageMenuItem[]) => void): () => void {
  listeners.add(listener)
  listener(menu)
  return () => listeners.delete(listener)
}

export function chooseItem(id: string): void {
  if (document.activeElement?.closest(MENUS)) lastFocus?.focus({ preventScroll: true })
  tell('host:choose', id)
}
