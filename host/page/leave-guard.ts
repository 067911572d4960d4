import type { LeaveGuard, PageEnding } from '../leave-data'
import { answer } from './connection'

let guard: LeaveGuard | null = null

export function guardLeaving(next: LeaveGuard | null): void {
  guard = next
}

export function isAtStake(ending: PageEnding): boolean {
  return guard?.atStake(ending) ?? false
}

/** Two questions, so that the host can tell a person who thinks from a page that hangs. */
export function answerLeaving(): void {
  answer('at-stake', isAtStake)
  answer('may-leave', (ending: PageEnding) => guard?.mayLeave(ending) ?? true)
}
