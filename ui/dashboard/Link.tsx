import type { ReactNode } from 'react'

export interface LinkProps {
  /** Says where it leads and begins like the link itself: several links of the page read "See all". */
  title?: string
  onFollow: () => void
  children: ReactNode
}

/** Leads to another screen from a heading or a sentence. */
export function Link({ title, onFollow, children }: LinkProps) {
  return (
    <button type="button" className="link" title={title} aria-label={title} onClick={onFollow}>
      {children}
    </button>
  )
}
