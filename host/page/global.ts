import type { LeaveGuard } from '../leave-data'
import type { PageMenuItem } from '../menu-data'

/** What the window offers the page beside `lumacrest`. */
export interface PageWindow {
  onMenu(listener: (menu: PageMenuItem[]) => void): () => void
  chooseItem(id: string): void
  guardLeaving(guard: LeaveGuard | null): void
  /** Sends any request by its channel, also those that `lumacrest` has no member for. */
  invoke(channel: string, args: unknown[]): Promise<unknown>
}

declare global {
  /** Missing in a plain browser. */
  var lumacrestWindow: PageWindow | undefined
}
