import { useSyncExternalStore } from 'react'
import { relativeTime } from './format'

let minute = 0
let timer: ReturnType<typeof setInterval> | undefined
const listeners = new Set<() => void>()

/** One timer for the page, however many times stand on it. */
function subscribe(listener: () => void) {
  listeners.add(listener)
  timer ??= setInterval(() => {
    minute++
    for (const each of listeners) each()
  }, 60_000)
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    clearInterval(timer)
    timer = undefined
  }
}

/** Draws again each minute, so that "2 min ago" stays true. */
export function useMinute() {
  useSyncExternalStore(subscribe, () => minute)
}

/** How long ago something was. */
export function Ago({ iso }: { iso: string | null | undefined }) {
  useMinute()
  return relativeTime(iso)
}
