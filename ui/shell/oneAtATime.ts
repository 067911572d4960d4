import { useState } from 'react'

type Run = (action: () => Promise<void>) => Promise<void>

/** Runs one action at a time. What is asked meanwhile is ignored, however fast the second click. */
export function useOneAtATime(): [busy: boolean, run: Run] {
  const [busy, setBusy] = useState(false)
  const [run] = useState(() => oneAtATime(setBusy))
  return [busy, run]
}

export function oneAtATime(setBusy: (busy: boolean) => void): Run {
  let running = false
  return async (action) => {
    if (running) return
    running = true
    setBusy(true)
    try {
      await action()
    } finally {
      running = false
      setBusy(false)
    }
  }
}
