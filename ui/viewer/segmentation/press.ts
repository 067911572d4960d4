import type { Triple } from '../../../shared/imaging'
import { AXES } from '../kit'
import { type PressAction, voxelDoPonto } from '../planes/press'
import { controlsOf } from './gestures'
import { editorOf, SEGMENTATION_TAB } from './state'

/** A press on a plane draws with the chosen tool. */
export const drawSegment: PressAction = {
  takes: (view) =>
    view.getState().tab === SEGMENTATION_TAB &&
    // The slice that would be drawn on isn't the one that is seen.
    view.getState().projection === 'fatia' &&
    editorOf(view).getState().estado !== null &&
    controlsOf(view).desenhaSobreAImagem(),
  takesModifiers: (view) => editorOf(view).getState().ferramenta === 'clique',
  cursor: 'crosshair',
  press(view, at) {
    const controls = controlsOf(view)
    const across = AXES[at.plane].slice
    const first = voxelDoPonto(view, at)
    let last: Triple | null = first
    controls.iniciarGesto()
    controls.traco(first, first, at.plane)
    return {
      move(at) {
        const voxel = voxelDoPonto(view, at)
        // On another slice, or back from beside the pane, a new line begins: nobody saw one lead there.
        controls.traco(last?.[across] === voxel[across] ? last : voxel, voxel, at.plane)
        last = voxel
      },
      leave() {
        last = null
      },
      end: () => controls.concluirGesto(),
    }
  },
}
