/** The ways in which the window's host ends or restarts the page. */
export type PageEnding = 'close' | 'reload' | 'quit'

export interface LeaveGuard {
  /** Whether an ending would cost something. Answered at once. */
  atStake(ending: PageEnding): boolean
  /** Asks the person, and answers whether to go on. */
  mayLeave(ending: PageEnding): Promise<boolean>
}
