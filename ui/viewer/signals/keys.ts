import { irParaEvento, stepWindow } from './moves'
import type { SignalView } from './view'

/** Where these keys mean something else. A list keeps ↑ and ↓. */
const OTHERS =
  'input:not([type=checkbox]), textarea, [contenteditable], [role=tab], [role=dialog], [role=menu], [role=listbox]'

/** Leads through the recording by the window's keys while the viewer is the one in use. Answers how to stop. */
export function listenToKeys(view: SignalView): () => void {
  const press = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey || event.defaultPrevented) return
    if (event.target instanceof Element && event.target.closest(OTHERS)) return
    const go = event.shiftKey ? irParaEvento : stepWindow
    if (event.key === 'ArrowRight' || event.key === 'PageDown') go(view, 1)
    else if (event.key === 'ArrowLeft' || event.key === 'PageUp') go(view, -1)
    else return
    // Else a closed list would take its next entry, and a panel would scroll.
    event.preventDefault()
  }
  addEventListener('keydown', press)
  return () => removeEventListener('keydown', press)
}
