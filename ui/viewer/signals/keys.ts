import { listenToKeys } from '../../shell'
import { irParaEvento, stepWindow } from './moves'
import type { SignalView } from './view'

const STEPS: Record<string, 1 | -1> = { ArrowRight: 1, PageDown: 1, ArrowLeft: -1, PageUp: -1 }

/** Leads through the recording by the window's keys while the viewer is the one in use. Answers how to stop. */
export function followKeys(view: SignalView): () => void {
  return listenToKeys(
    ({ key, shiftKey }) => {
      const step = STEPS[key]
      const go = shiftKey ? irParaEvento : stepWindow
      return step && (() => go(view, step))
    },
    // Else a filter's list would take its next entry, unseen.
    { overLists: true },
  )
}
