import { listenToKeys } from '../../shell'
import { handleSliceStep } from '../planes/crosshair'
import { focusPlane, type VolumeView } from '../planes/view'
import { ajustarPlano, zoomByHand } from './fit'

/** The window's keys while the viewer is the one in use. Answers how to stop. */
export function followKeys(view: VolumeView): () => void {
  return listenToKeys(({ key }) => {
    const plane = focusPlane(view, view.getState())
    const { girarDireita, girarEsquerda, espelharH, espelharV } = view.viewports[plane].getState()
    const actions: Record<string, () => void> = {
      Escape: () => view.setState({ mode: 'ortho' }),
      ArrowUp: () => handleSliceStep(view, plane, 1),
      ArrowDown: () => handleSliceStep(view, plane, -1),
      r: girarDireita,
      R: girarEsquerda,
      h: espelharH,
      H: espelharH,
      v: espelharV,
      V: espelharV,
      '0': () => ajustarPlano(view, plane),
      '+': () => zoomByHand(view, plane, 'aproximar'),
      '=': () => zoomByHand(view, plane, 'aproximar'),
      '-': () => zoomByHand(view, plane, 'afastar'),
      _: () => zoomByHand(view, plane, 'afastar'),
    }
    return actions[key]
  })
}
