import { AXES } from '../kit'
import { type PressAction, voxelDoPonto } from '../planes/press'
import { controlsOf } from './gestures'
import { editorOf, SEGMENTATION_TAB } from './state'

/** A press on a plane draws with the chosen tool. */
export const drawSegment: PressAction = {
  takes: (view) =>
    view.getState().tab === SEGMENTATION_TAB &&
    editorOf(view).getState().estado !== null &&
    controlsOf(view).desenhaSobreAImagem(),
  takesModifiers: (view) => editorOf(view).getState().ferramenta === 'clique',
  cursor: 'crosshair',
  press(view, at) {
    const controls = controlsOf(view)
    const across = AXES[at.plane].slice
    let last = voxelDoPonto(view, at)
    controls.iniciarGesto()
    controls.traco(last, last, at.plane)
    return {
      move(at) {
        const voxel = voxelDoPonto(view, at)
        // On another slice a new line begins: nobody saw one lead there.
        controls.traco(voxel[across] === last[across] ? last : voxel, voxel, at.plane)
        last = voxel
      },
      end: () => controls.concluirGesto(),
    }
  },
}
