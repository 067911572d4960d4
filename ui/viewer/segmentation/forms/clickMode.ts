import { useStore } from '../../../shell'
import type { VolumeView } from '../../planes/view'
import { editorOf } from '../state'

const EVENTS = ['keydown', 'keyup', 'pointerdown'] as const

/** Whether Ctrl counts as Alt: some window managers keep Alt and a click for moving windows. A Mac's makes a right click of Ctrl. */
export function ctrlRemoves(): boolean {
  return useStore.getState().appInfo?.platform !== 'darwin'
}

/** Lets Shift and Alt say what a click does, before anything else hears of the event. Answers how to stop that. */
export function followClickMode(view: VolumeView): () => void {
  const read = ({ shiftKey, altKey, ctrlKey }: KeyboardEvent | PointerEvent) => {
    const removes = altKey || (ctrlKey && ctrlRemoves())
    const modoClique = removes ? 'remover' : shiftKey ? 'acrescentar' : 'substituir'
    if (editorOf(view).getState().modoClique !== modoClique) editorOf(view).setState({ modoClique })
  }
  for (const event of EVENTS) window.addEventListener(event, read, true)
  return () => {
    for (const event of EVENTS) window.removeEventListener(event, read, true)
  }
}
