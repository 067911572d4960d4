const MAX_WAITING = 10_000

export interface PerFrame<T> {
  push(event: T): void
  /** Applies at once what still waits. */
  flush(): void
}

/**
 * Collects what the back end pushes and applies it once for each frame, in order: a busy run pushes thousands of
 * events a second, and the screen is to be drawn once for all of them.
 */
export function perFrame<T>(apply: (events: T[]) => void): PerFrame<T> {
  let waiting: T[] = []
  let callOff: (() => void) | null = null

  const flush = () => {
    callOff?.()
    callOff = null
    const events = waiting
    waiting = []
    if (events.length > 0) apply(events)
  }
  return {
    push(event) {
      waiting.push(event)
      if (waiting.length >= MAX_WAITING) flush()
      else callOff ??= atNextFrame(flush)
    },
    flush,
  }
}

/** A hidden page gets no frames, but must not fall behind. Answers how to call it off. */
function atNextFrame(action: () => void): () => void {
  const frame = globalThis.requestAnimationFrame?.(action)
  const timer = setTimeout(action, 250)
  return () => {
    clearTimeout(timer)
    if (frame !== undefined) cancelAnimationFrame(frame)
  }
}
