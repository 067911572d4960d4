import type { PageMenuItem } from '../menu-data'
import { listen, tell } from './connection'

let menu: PageMenuItem[] = []
const listeners = new Set<(menu: PageMenuItem[]) => void>()
/** What the keyboard was on before the menu took it: copying and pasting happen there. */
let lastFocus: HTMLElement | null = null

export function receiveMenu(): void {
  listen('host:menu', (items) => {
    menu = items as PageMenuItem[]
    for (const listener of listeners) listener(menu)
  })
  window.addEventListener('focusin', ({ target }) => {
    const isMenu = target instanceof Element && target.closest('[role=menu], [role=menubar], .titlebar')
    if (target instanceof HTMLElement && !isMenu) lastFocus = target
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
  if (lastFocus?.isConnected && document.activeElement !== lastFocus) lastFocus.focus({ preventScroll: true })
  tell('host:choose', id)
}
