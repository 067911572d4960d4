/** The menu as data for the page, which draws it and tells the back end the `id` that was chosen. */
export type PageMenuItem =
  | { type: 'separator' }
  | { type: 'submenu'; label: string; help: boolean; items: PageMenuItem[] }
  | {
      type: 'item'
      id: string
      label: string
      enabled: boolean
      /** Its shortcut as people write it on this system; empty when it has none. */
      shortcut: string
      /** The same as `pressedKeys` writes it; empty when the browser itself acts on these keys. */
      keys: string
    }

export const MODIFIERS = ['Ctrl', 'Alt', 'Shift', 'Meta']

/** How a key press is written: the modifiers in their order, then the key. */
export function pressedKeys(
  event: { ctrlKey: boolean; altKey: boolean; shiftKey: boolean; metaKey: boolean },
  key: string,
): string {
  const held = [event.ctrlKey, event.altKey, event.shiftKey, event.metaKey]
  return [...MODIFIERS.filter((_, index) => held[index]), key].join('+')
}
