/*
 * Keeps callbacks in typed lists that hand back each listener's answer, with one such list for
 * every window event.
 */
import type { WindowEvents } from './host'

export interface Listeners<Args extends unknown[], Answer = void> {
  add(listener: (...args: Args) => Answer): void
  /** Calls them in the order they were added. */
  call(...args: Args): Answer[]
}

export function listeners<Args extends unknown[] = [], Answer = void>(): Listeners<Args, Answer> {
  const all: ((...args: Args) => Answer)[] = []
  return {
    add: (listener) => {
      all.push(listener)
    },
    // Calls a copy, so a listener added during a call waits for the next one. If one throws, those
    // after it aren't called.
    call: (...args) => [...all].map((listener) => listener(...args)),
  }
}

export function windowEvents(): { [E in keyof WindowEvents]: Listeners<WindowEvents[E]> } {
  return {
    'ready-to-show': listeners(),
    closed: listeners(),
    'load-finished': listeners(),
    'load-failed': listeners(),
    unresponsive: listeners(),
    'page-gone': listeners(),
  }
}
