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

/**
 * Brings a pane what its position asks for, with one request at a time: whoever scrolls past ten images while one is
 * being decoded gets the tenth next, and the nine others are never asked for. Call it whenever the state has changed.
 */
export function createDisplay(store: StoreApi<DicomState>, frames: Frames, pane: PaneId) {
  let asking = false

  const set = (change: Partial<DicomState['a']>) =>
    store.setState((state) => ({ [pane]: { ...state[pane], ...change } }))

  const show = ({ quadro: _, ...wanted }: Wanted, frame: Shown['frame']) =>
    store.setState((state) => {
      const { filePath } = wanted.instance
      const counted = frame.frameCount > 1 && state.frameCounts[filePath] !== frame.frameCount
      return {
        [pane]: {
          ...state[pane],
          ...{ shown: { ...wanted, frame }, frameError: null, frameLoading: false },
          win: state[pane].win ?? defaultWindow(frame),
        },
        ...(counted && { frameCounts: { ...state.frameCounts, [filePath]: frame.frameCount } }),
      }
    })

  const ask = async (wanted: Wanted) => {
    asking = true
    const answer = await frames.fetch(wanted.instance.filePath, wanted.quadro).then(
      (frame) => ({ frame }),
      (error) => ({ reason: errorMessage(error) }),
    )
    asking = false
    const isWanted = wantedBy(store.getState(), pane)?.key === wanted.key
    if (!isWanted) update()
    else if ('frame' in answer) show(wanted, answer.frame)
    else set({ shown: null, frameError: { key: wanted.key, reason: answer.reason }, frameLoading: false })
  }

  function update() {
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
    if (!asking) ask(wanted)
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
