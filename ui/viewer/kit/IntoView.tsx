import type { ReactNode } from 'react'

const bring = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })

/** For an answer to what was just done: it may appear below a panel's edge, where nobody looks. */
export function IntoView({ children }: { children: ReactNode }) {
  return <div ref={bring}>{children}</div>
}
