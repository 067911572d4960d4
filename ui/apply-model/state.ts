import { create } from 'zustand'
import { useStore } from '../shell'

export const useChooser = create<{ open: boolean; othersShown: boolean }>()(() => ({
  open: false,
  othersShown: false,
}))

/** Shows the models for the document that is active in the Viewer. */
export function openApplyModel() {
  useChooser.setState({ open: useStore.getState().activeDocPath !== null })
}
