const FIELDS = 'input:not([type=checkbox]), textarea, select, [contenteditable], [role=listbox]'

/** They have all keys while they are open: an arrow that leads to the next menu has removed its own one by now. */
const OVERLAYS = '[role=menu], [role=dialog]'

const BUTTONS = 'button, summary, [role=button], [role=tab], input[type=checkbox]'

/** What scrolls by ↑ and ↓ once it has the focus. */
const SCROLLING = 'div[tabindex]:not([role]), pre[tabindex]'

interface Options {
  /** Takes the keys of closed lists, too. */
  overLists?: boolean
}

/**
 * Hears the window's plain keys, but for those that a control, a menu or a dialog has taken. `actionOf` tells what a key
 * does, if anything. Answers how to stop.
 */
export function listenToKeys(
  actionOf: (event: KeyboardEvent) => (() => void) | undefined,
  { overLists = false }: Options = {},
): () => void {
  const press = (event: KeyboardEvent) => {
    if (isTaken(event, overLists)) return
    const action = actionOf(event)
    if (!action) return
    event.preventDefault()
    action()
  }
  addEventListener('keydown', press)
  return () => removeEventListener('keydown', press)
}

/** A question or a picture stands over the screen: keys for what lies below it wait. */
export function isCovered(): boolean {
  return document.querySelector('[role=dialog], [aria-modal=true]') !== null
}

function isTaken(event: KeyboardEvent, overLists: boolean): boolean {
  const { key, target } = event
  if (event.ctrlKey || event.metaKey || event.altKey || event.defaultPrevented) return true
  if (document.querySelector(OVERLAYS)) return true
  if (!(target instanceof Element)) return false
  if (target.closest(FIELDS)) return !(overLists && target.matches('select'))
  if (key === ' ') return target.closest(BUTTONS) !== null
  if (key === 'ArrowLeft' || key === 'ArrowRight') return target.closest('[role=tab]') !== null
  return (key === 'ArrowUp' || key === 'ArrowDown') && target.matches(SCROLLING)
}
