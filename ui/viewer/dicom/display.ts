import type { StoreApi } from 'zustand'
import { errorMessage } from '../../shell'
import type { Frames } from './frames'
import {
  chaveQuadro,
  type DicomState,
  instanceOf,
  type PaneId,
  quadroPedido,
  type Shown,
  seriesOf,
} from './state'
import { defaultWindow } from './window'

type Wanted = Omit<Shown, 'frame'> & { quadro: number }

/** Images that take longer are not worth asking for while the hand still moves. */
const SLOW_MS = 100
const REST_MS = 100

/**
 * Brings a pane what its position asks for, with one request at a time: whoever scrolls past ten images while one is
 * being decoded gets the tenth next, and the nine others are never asked for. Call
 * the answer whenever the state has changed, and with `false` at the end.
 */
export function createDisplay(store: StoreApi<DicomState>, frames: Frames, pane: PaneId) {
  let asking = false
  let resting: ReturnType<typeof setTimeout> | undefined

  const set = (change: Partial<DicomState['a']>) =>
    store.setState((state) => ({ [pane]: { ...state[pane], ...change } }))

  const show = ({ quadro: _, ...wanted }: Wanted, frame: Shown['frame']) =>
    store.setState((state) => {
      const { filePath } = wanted.instance
      const counted = frame.frameCount > 1 && state.frameCounts[filePath] !== frame.frameCount
      return {
        [pane]: {
          ...state[pane],
          shown: { ...wanted, frame },
          frameError: null,
          frameLoading: false,
          win: state[pane].win ?? defaultWindow(frame),
        },
        ...(counted && { frameCounts: { ...state.frameCounts, [filePath]: frame.frameCount } }),
      }
    })

  const ask = async (wanted: Wanted) => {
    asking = true
    const began = performance.now()
    const answer = await frames.fetch(wanted.instance.filePath, wanted.quadro).then(
      (frame) => ({ frame }),
      (error) => ({ reason: errorMessage(error) }),
    )
    asking = false
    const isSlow = performance.now() - began > SLOW_MS
    const isWanted = wantedBy(store.getState(), pane)?.key === wanted.key
    if (!isWanted && isSlow) waitForRest()
    else if (!isWanted) update()
    else if ('frame' in answer) show(wanted, answer.frame)
    else set({ shown: null, frameError: { key: wanted.key, reason: answer.reason }, frameLoading: false })
  }

  /** Receiving a large image keeps the page busy: one after the other would make the wheel itself stutter. */
  function waitForRest() {
    const place = wantedBy(store.getState(), pane)?.key
    resting = setTimeout(() => {
      resting = undefined
      if (wantedBy(store.getState(), pane)?.key === place) update()
      else waitForRest()
    }, REST_MS)
  }

  function update(goesOn = true) {
    if (!goesOn) {
      clearTimeout(resting)
      resting = undefined
      return
    }
    const state = store.getState()
    const { shown, frameError, frameLoading } = state[pane]
    const wanted = wantedBy(state, pane)
    if (!wanted) {
      if (shown || frameError || frameLoading) set({ shown: null, frameError: null, frameLoading: false })
      return
    }
    const settled = frameError?.key === wanted.key || shown?.key === wanted.key
    if (settled) {
      if (frameLoading) set({ frameLoading: false })
      return
    }
    const cached = frames.get(wanted.key)
    if (cached) return show(wanted, cached)
    if (!frameLoading) set({ frameLoading: true })
    if (!asking && resting === undefined) ask(wanted)
  }
  return update
}

/** Null when there is no image, or none that can be shown. */
function wantedBy(state: DicomState, pane: PaneId): Wanted | null {
  const series = seriesOf(state, pane)
  const instance = instanceOf(state, pane)
  if (!series || !instance?.supported || (pane === 'b' && !state.comparando)) return null
  const quadro = quadroPedido(state, pane)
  const { instanceIndex } = state[pane]
  return { key: chaveQuadro(instance.filePath, quadro), series, instance, instanceIndex, quadro }
}
