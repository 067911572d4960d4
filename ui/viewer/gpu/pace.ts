const POLL_MS = 4
/** Fewer don't make a picture faster, and say little of the card: then it is the picture itself that takes time. */
const FEW = 50_000

/** How fast the card draws, learnt from what it has drawn: it works on its own, and says nothing by itself. */
export interface Pace {
  /** How many indices it draws in so long. Always some, or one slow picture would make all later ones poor. */
  within(ms: number): number
  /** To be told after so many were sent to it. */
  follow(indices: number, onDrawn?: () => void): void
  end(): void
}

export function createPace(gl: WebGL2RenderingContext, msPerIndex: number): Pace {
  const sent: { drawn: WebGLSync; indices: number; at: number; onDrawn?: () => void }[] = []
  let lastDone = 0
  let timer = 0
  const poll = () => {
    timer = 0
    if (gl.isContextLost()) return
    while (sent.length > 0 && gl.clientWaitSync(sent[0]!.drawn, 0, 0) !== gl.TIMEOUT_EXPIRED) {
      const { drawn, indices, at, onDrawn } = sent.shift()!
      gl.deleteSync(drawn)
      const now = performance.now()
      const took = now - Math.max(at, lastDone)
      lastDone = now
      if (indices > FEW / 2) msPerIndex += 0.5 * (took / indices - msPerIndex)
      onDrawn?.()
    }
    if (sent.length > 0) timer = window.setTimeout(poll, POLL_MS)
  }
  return {
    within: (ms) => Math.max(FEW, Math.floor(ms / msPerIndex)),
    follow(indices, onDrawn) {
      const drawn = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
      if (!drawn) return
      gl.flush()
      sent.push({ drawn, indices, at: performance.now(), onDrawn })
      timer ||= window.setTimeout(poll, POLL_MS)
    },
    end() {
      clearTimeout(timer)
    },
  }
}
