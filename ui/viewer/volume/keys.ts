import { handleSliceStep } from '../planes/crosshair'
import { focusPlane, type VolumeView } from '../planes/view'
import { ajustarPlano, zoomByHand } from './fit'

/** Where keys mean something else. */
const OTHERS = 'input, textarea, select, [contenteditable], [role=dialog], [role=menu], [role=listbox]'

/** What scrolls by the arrow keys once it has the focus. */
const SCROLLING = 'div[tabindex], pre[tabindex]'

/** The window's keys while the viewer is the one in use. Answers how to stop. */
export function listenToKeys(view: VolumeView): () => void {
  const press = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey || event.defaultPrevented) return
    if (event.target instanceof Element && event.target.closest(OTHERS)) return
    if (event.key === 'Escape') return view.setState({ mode: 'ortho' })
    const plane = focusPlane(view, view.getState())
    const { girarDireita, girarEsquerda, espelharH, espelharV } = view.viewports[plane].getState()
    const scrolls = event.target instanceof Element && event.target.matches(SCROLLING)
    const actions: Record<string, () => void> = {
      ...(!scrolls && {
        ArrowUp: () => handleSliceStep(view, plane, 1),
        ArrowDown: () => handleSliceStep(view, plane, -1),
      }),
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
