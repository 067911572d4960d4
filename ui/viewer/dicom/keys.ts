/*
 * Turns a key pressed on a pane into a step, a viewport action, a cine toggle or the putting away
 * of a tool. The tables at the top give each key its meaning, and `aoTeclar` tries them in a fixed
 * order, frames before images.
 */
import { passoQuadro, stepInstance, toggleCine } from './moves'
import { type PaneId, quadroTotal } from './state'
import type { Dicom, ViewportAction } from './viewer'

const PAGE = 10

const ACTIONS: Record<string, ViewportAction> = {
  r: 'girarD',
  R: 'girarE',
  h: 'espelharH',
  H: 'espelharH',
  v: 'espelharV',
  V: 'espelharV',
  '0': 'ajustar',
  '1': 'cem',
  '+': 'mais',
  '=': 'mais',
  '-': 'menos',
  _: 'menos',
}

const STEPS: Record<string, number> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
  PageDown: PAGE,
  PageUp: -PAGE,
  Home: -Infinity,
  End: Infinity,
}

const FRAME_STEPS: Record<string, number> = { ',': -1, '<': -1, '.': 1, '>': 1 }

/** Moves, turns and plays by the keyboard. Answers whether the key meant something. */
export function aoTeclar(
  dicom: Dicom,
  pane: PaneId,
  event: Pick<KeyboardEvent, 'key' | 'shiftKey'>,
): boolean {
  const { key, shiftKey } = event
  const state = dicom.store.getState()
  // Only pane A has frames to choose from.
  const hasFrames = pane === 'a' && quadroTotal(state, 'a') > 1
  const step = STEPS[key]
  // With several frames in pane A, Shift+PageDown moves 10 frames. Elsewhere `frameStep` is
  // undefined, so the same keys step through images and "," means nothing.
  const frameStep = hasFrames ? (FRAME_STEPS[key] ?? (shiftKey ? step : undefined)) : undefined
  // Escape counts while a tool is chosen; without one the answer is false, which leaves the key to
  // the caller.
  const action = ACTIONS[key]
  if (frameStep !== undefined) dicom.change(passoQuadro, frameStep)
  else if (step !== undefined) dicom.change(stepInstance, pane, step)
  else if (action) dicom.acaoViewport(pane, action)
  else if (key === ' ') dicom.change(toggleCine, hasFrames ? 'quadros' : 'imagens')
  else if (key === 'Escape' && state.ferramenta !== 'nenhuma') dicom.store.setState({ ferramenta: 'nenhuma' })
  else return false
  return true
}
