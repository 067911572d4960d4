import { listenToKeys } from '../../shell'
import { type Electrodes, turn } from './state'

/** Around the head, and upwards. */
const KEYS: Record<string, readonly [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
}

/** Turns the head by the window's keys while the viewer is the one in use. Answers how to stop. */
export function followKeys(bench: Electrodes): () => void {
  return listenToKeys(({ key, shiftKey }) => {
    const direction = KEYS[key]
    const step = shiftKey ? 0.3 : 0.08
    return direction && (() => turn(bench, direction[0] * step, direction[1] * step))
  })
}
