import type { VolumeView } from '../planes/view'
import { controlsOf } from './gestures'

/** Where these keys undo something else, or where a change of the mask would go unseen. */
const OTHERS = 'input, textarea, select, [contenteditable], [role=dialog]'

/** Undo and redo by keys, anywhere in the window. Answers how to stop. */
export function listenToUndo(view: VolumeView): () => void {
  const { desfazer, refazer } = controlsOf(view)
  const press = (event: KeyboardEvent) => {
    const key = event.key.toLowerCase()
    if (!(event.ctrlKey || event.metaKey) || event.altKey || (key !== 'z' && key !== 'y')) return
    if (event.target instanceof Element && event.target.closest(OTHERS)) return
    // The menu has these keys, too.
    event.preventDefault()
    if (key === 'y' || event.shiftKey) refazer()
    else desfazer()
  }
  addEventListener('keydown', press)
  return () => removeEventListener('keydown', press)
}
