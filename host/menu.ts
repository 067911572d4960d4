/*
 * Turns a menu template into plain data that the page can draw, and a map that leads from an
 * item's id back to the template's own item with its role and click function. Both come from one
 * walk through the template, so the ids in them agree. Shortcuts pass through one parser, which
 * gives the text to show and the text to compare with pressed keys.
 */
import type { MenuItem, MenuRole } from './host'
import { MODIFIERS, type PageMenuItem } from './menu-data'

type Action = Exclude<MenuItem, { type: 'separator' } | { type: 'submenu' }>

interface RoleKeys {
  keys?: string
  mac?: string
  /** The browser does the same on these keys, in text fields above all. */
  browser?: true
}

/**
 * A role that isn't listed has no shortcut unless its item brings an accelerator.
 */
const ROLE_KEYS: Partial<Record<MenuRole, RoleKeys>> = {
  quit: { keys: 'Ctrl+Q', mac: 'Cmd+Q' },
  close: { keys: 'Ctrl+W', mac: 'Cmd+W' },
  minimize: { keys: 'Ctrl+M', mac: 'Cmd+M' },
  undo: { keys: 'Ctrl+Z', mac: 'Cmd+Z', browser: true },
  redo: { keys: 'Ctrl+Shift+Z', mac: 'Cmd+Shift+Z', browser: true },
  cut: { keys: 'Ctrl+X', mac: 'Cmd+X', browser: true },
  copy: { keys: 'Ctrl+C', mac: 'Cmd+C', browser: true },
  paste: { keys: 'Ctrl+V', mac: 'Cmd+V', browser: true },
  pasteAndMatchStyle: { keys: 'Ctrl+Shift+V', mac: 'Cmd+Shift+V', browser: true },
  selectAll: { keys: 'Ctrl+A', mac: 'Cmd+A', browser: true },
  resetZoom: { keys: 'Ctrl+0', mac: 'Cmd+0', browser: true },
  zoomIn: { keys: 'Ctrl+Plus', mac: 'Cmd+Plus', browser: true },
  zoomOut: { keys: 'Ctrl+-', mac: 'Cmd+-', browser: true },
  togglefullscreen: { keys: 'F11', mac: 'Ctrl+Cmd+F', browser: true },
}

/** Nothing outside macOS's own menu bar can do these. */
const WITHOUT_EFFECT = new Set<MenuRole>(['services', 'hide', 'hideOthers', 'unhide'])

export function describeMenu(template: MenuItem[], platform: NodeJS.Platform) {
  const actions = new Map<string, Action>()
  const mac = platform === 'darwin'

  function describe(items: MenuItem[], place: string): PageMenuItem[] {
    return items.map((item, index) => {
      // The path of positions, separators counted: the third entry of the second submenu is "1.2".
      // Ids therefore hold only for the template they were made from.
      const id = `${place}${index}`
      if (item.type === 'separator') return { type: 'separator' }
      if (item.type === 'submenu') {
        return {
          type: 'submenu',
          label: item.label,
          help: !!item.help,
          items: describe(item.items, `${id}.`),
        }
      }
      // Disabled items are entered too.
      actions.set(id, item)
      const own = item.role && ROLE_KEYS[item.role]
      // The item's own accelerator goes before its role's, and an empty one leaves it without a
      // shortcut. On macOS, "Cmd+Q" is shown as "⌘Q" and compared as "Meta+Q".
      const parts = keyParts(item.accelerator ?? (mac ? own?.mac : own?.keys) ?? '', mac)
      return {
        type: 'item',
        id,
        label: item.label,
        enabled: item.enabled !== false && !(item.role && WITHOUT_EFFECT.has(item.role)),
        shortcut: mac ? parts.map((part) => MAC_SIGNS[part] ?? part).join('') : parts.join('+'),
        keys: own?.browser ? '' : parts.join('+'),
      }
    })
  }

  return { items: describe(template, ''), actions }
}

const MAC_SIGNS: Record<string, string> = { Ctrl: '⌃', Alt: '⌥', Shift: '⇧', Meta: '⌘' }

/** "CmdOrCtrl+Shift+P" becomes ["Ctrl", "Shift", "P"]. */
function keyParts(accelerator: string, mac: boolean): string[] {
  if (!accelerator) return []
  const names: Record<string, string> = {
    CmdOrCtrl: mac ? 'Meta' : 'Ctrl',
    Cmd: 'Meta',
    Plus: '+',
  }
  // The plus key is spelt "Plus" because "+" separates the parts.
  const parts = accelerator.split('+').map((part) => names[part] ?? part)
  // Modifiers are put in the order `pressedKeys` uses, or the two texts would never match:
  // "Shift+Ctrl+P" also becomes "Ctrl+Shift+P".
  return [...MODIFIERS.filter((name) => parts.includes(name)), parts.at(-1)!]
}
