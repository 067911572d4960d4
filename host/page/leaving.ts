import type { LeaveGuard } from '../leave-data'
import './global'

/** From now on the window asks `guard` before it closes, reloads or quits; null when there is nobody to ask. */
export function guardLeaving(guard: LeaveGuard | null): void {
  globalThis.lumacrestWindow?.guardLeaving(guard)
}
