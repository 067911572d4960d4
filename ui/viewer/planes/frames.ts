import { api, errorMessage, unwrap } from '../../shell'
import { perView, type VolumeState, type VolumeView } from './view'

const KEPT_BYTES = 192_000_000
const MAX_KEPT = 32
const STEP_MS = 125

/** The frames of a series: brings the one that is asked for onto the display, and plays them. */
export const framesOf = perView((view) => {
  const { filePath, timePoints } = view.volume
  /** The first frame needs no place here: the volume itself holds it. */
  const kept = new Map<number, Float32Array>()
  const room = Math.min(MAX_KEPT, Math.max(2, Math.floor(KEPT_BYTES / view.volume.data.byteLength))) - 1
  const frameAt = (time: number) => (time === 0 ? view.volume.data : kept.get(time))

  const show = (time: number, samples: Float32Array) => view.setState({ frame: { time, data: samples } })

  /** One frame is read at a time, and then the one that is asked for by then. */
  let reading = false
  const read = async () => {
    if (reading) return
    reading = true
    while (isReading(view.getState()) && !view.ended.aborted) {
      const { time } = view.getState()
      try {
        const { data } = unwrap(await api.img.niftiVolume(filePath, time))
        kept.set(time, data)
        if (kept.size > room) kept.delete(kept.keys().next().value!)
        if (view.getState().time !== time) continue
        show(time, data)
        view.setState({ frameError: null })
      } catch (error) {
        if (view.getState().time !== time) continue
        view.setState(({ frame }) => ({ playing: false, frameError: errorMessage(error), time: frame.time }))
      }
    }
    reading = false
  }

  view.subscribe((state, before) => {
    // What can be read again takes no memory while nobody sees it.
    if (!state.displayed && before.displayed) kept.clear()
    if (!isReading(state)) return
    const samples = frameAt(state.time)
    if (samples) show(state.time, samples)
    else read()
  })

  return {
    /** Plays until the answered function is called. */
    play(): () => void {
      let last = performance.now()
      const step = (now: number) => {
        request = requestAnimationFrame(step)
        if (now - last < STEP_MS) return
        const state = view.getState()
        const next = (state.time + 1) % timePoints
        if (isReading(state) && !frameAt(next)) return
        last = now
        view.setState({ time: next })
      }
      let request = requestAnimationFrame(step)
      return () => cancelAnimationFrame(request)
    },
  }
})

/** Lets go of the voxels of a volume that nobody sees, until they are handed back. */
export function releaseVoxels(view: VolumeView) {
  view.volume.data = new Float32Array()
  view.setState(({ time }) => ({ frame: { time, data: view.volume.data } }))
}

export function returnVoxels(view: VolumeView, data: Float32Array) {
  view.volume.data = data
  view.setState({ frame: { time: 0, data } })
}

/** The frame asked for isn't the one on display yet. */
export function isReading({ time, frame }: VolumeState): boolean {
  return time !== frame.time
}

/** A frame that the person chose; it ends the film. */
export function chooseTime(view: VolumeView, time: number) {
  // Reads what is asked for from now on: a film may never have been played.
  framesOf(view)
  const last = view.volume.timePoints - 1
  view.setState({ playing: false, time: Math.max(0, Math.min(last, time)) })
}
