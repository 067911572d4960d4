const TURN_MS = 20

const waiting: (() => void)[] = []
let turnStarted = 0

/**
 * Keeps the back end answering during long work. Await `pause.ifDue()` once per row, chunk or few
 * thousand steps: it goes on at once until the event loop has been busy for 20 ms, and then lets
 * everything else have its turn. Of several long tasks, one goes on per turn, the longest waiting first.
 */
export const pause = {
  ifDue(): Promise<void> | undefined {
    if (performance.now() - turnStarted < TURN_MS) return undefined
    return new Promise((resolve) => {
      waiting.push(resolve)
      if (waiting.length === 1) setImmediate(nextTurn)
    })
  },
}

function nextTurn(): void {
  turnStarted = performance.now()
  waiting.shift()!()
  if (waiting.length > 0) setImmediate(nextTurn)
}
