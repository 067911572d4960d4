import { type PageMenuItem, pressedKeys } from '../menu-data'
import { hasOpenDialog } from './elements'
import { chooseItem, currentMenu } from './window-menu'

const MAC = navigator.platform.startsWith('Mac')
/** Editing and zooming stay with the browser, which does them as everywhere else. */
const LEFT_TO_BROWSER = /^(?:Ctrl|Meta)\+(?:[ACVXYZ0=+-]|Shift\+[VZ=+_])$/

/**
 * Every key belongs to the page first. The browser's own action is stopped for all shortcuts; the menu
 * acts afterwards, and only when nothing in the page has claimed the key by `preventDefault`.
 */
export function installShortcuts(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.isComposing || event.getModifierState('AltGraph')) return
      const item = findItem(currentMenu(), event)
      // The key may close it.
      const isBehindDialog = hasOpenDialog()
      if (!item && !isBrowserShortcut(event)) return
      event.preventDefault()

      let claimed = false
      Object.defineProperty(event, 'defaultPrevented', { get: () => claimed })
      event.preventDefault = () => {
        claimed = true
      }
      setTimeout(() => {
        if (item?.enabled && !claimed && !event.repeat && !isBehindDialog && !hasOpenDialog())
          chooseItem(item.id)
      })
    },
    true,
  )
}

type Item = Extract<PageMenuItem, { type: 'item' }>

function findItem(items: PageMenuItem[], event: KeyboardEvent): Item | null {
  const written = new Set(keyNames(event).map((key) => pressedKeys(event, key)))
  const all = items.flatMap(function flat(item): Item[] {
    if (item.type === 'submenu') return item.items.flatMap(flat)
    return item.type === 'item' ? [item] : []
  })
  return all.find(({ keys }) => keys !== '' && written.has(keys)) ?? null
}

/** By its sign, and by its place: letters of other scripts, and digits that need Shift. */
function keyNames({ key, code }: KeyboardEvent): string[] {
  const place = /^(?:Key|Digit|Numpad)([A-Z0-9])$/.exec(code)?.[1]
  const sign = key.length === 1 ? key.toUpperCase() : key
  return place && (/\d/.test(place) || sign > '\x7f') ? [sign, place] : [sign]
}

function isBrowserShortcut(event: KeyboardEvent): boolean {
  const { key, altKey, shiftKey } = event
  if (/^F\d+$/.test(key)) return key !== 'F11' && !altKey
  if (!(MAC ? event.metaKey : event.ctrlKey))
    return !MAC && altKey && /^(?:ArrowLeft|ArrowRight|Home|.)$/.test(key)
  if (key.length > 1) return key === 'Tab' || key.startsWith('Page') || (key === 'Delete' && shiftKey)
  return !keyNames(event).some((name) => LEFT_TO_BROWSER.test(pressedKeys(event, name)))
}
