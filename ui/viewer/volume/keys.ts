import { focusPlane, type VolumeView } from '../planes/view'
import { ajustarPlano, zoomByHand } from './fit'

/** Where keys mean something else. */
const OTHERS = 'input, textarea, select, [contenteditable], [role=dialog], [role=menu], [role=listbox]'

/** The window's keys while the viewer is the one in use. Answers how to stop. */
export function listenToKeys(view: VolumeView): () => void {
  const press = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey || event.defaultPrevented) return
    if (event.target instanceof Element && event.target.closest(OTHERS)) return
    if (event.key === 'Escape') return view.setState({ mode: 'ortho' })
    const plane = focusPlane(view, view.getState())
    const { girarDireita, girarEsquerda, espelharH, espelharV } = view.viewports[plane].getState()
    const actions: Record<string, () => void> = {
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
    const action = Object.hasOwn(actions, event.key) && actions[event.key]
    if (!action) return
    event.preventDefault()
    action()
  }
  addEventListener('keydown', press)
  return () => removeEventListener('keydown', press)
}
