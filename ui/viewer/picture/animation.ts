import { bytesOf } from './decode'

/** Frames that name no time, or hardly any, are shown this long; every browser does so. */
const DEFAULT_FRAME_MS = 100

/** Plays an animated picture, as often as it says: `show` gets each frame when its time has come. Answers its end. */
export function play(dataUrl: string, show: (frame: VideoFrame) => void): () => void {
  const decoder = new ImageDecoder({ data: bytesOf(dataUrl), type: 'image/gif' })
  let timer = 0
  let stopped = false
  const until = (time: number) =>
    new Promise((resolve) => {
      timer = setTimeout(resolve, Math.max(0, time - performance.now()))
    })

  const run = async () => {
    await Promise.all([decoder.completed, decoder.tracks.ready])
    const { frameCount, repetitionCount } = decoder.tracks.selectedTrack!
    const total = frameCount === 1 ? 1 : frameCount * (repetitionCount + 1)
    let due = performance.now()
    for (let shown = 0; shown < total; shown++) {
      await until(due)
      const { image } = await decoder.decode({ frameIndex: shown % frameCount })
      if (!stopped) show(image)
      const ms = (image.duration ?? 0) / 1000
      image.close()
      due = performance.now() + (ms > 10 ? ms : DEFAULT_FRAME_MS)
    }
  }
  // A frame that can't be decoded leaves the last one standing; so does the end.
  run().catch(() => {})
  return () => {
    stopped = true
    clearTimeout(timer)
    decoder.close()
  }
}
