import type { ReactNode } from 'react'
import { classes } from './Button'

/** "mod" turns its words into capitals; "mod exact" keeps their letters. */
export type TagVariant = 'ok' | 'warn' | 'err' | 'mod' | 'mod exact' | 'violet'

export interface TagProps {
  variant?: TagVariant
  title?: string
  /** Makes the tag a button that can be on or off. */
  onClick?: () => void
  active?: boolean
  children?: ReactNode
}

export function Tag({ variant, title, onClick, active, children }: TagProps) {
  const className = classes('tag', variant, active && 'active')
  if (!onClick)
    return (
      <span className={className} title={title}>
        {children}
      </span>
    )
  return (
    <button type="button" className={className} title={title} onClick={onClick} aria-pressed={active}>
      {children}
    </button>
  )
}

/** The small round status mark; the words beside it say what it means. */
export function Dot({ state }: { state?: 'busy' | 'ok' | 'warn' | 'err' }) {
  return <span className={classes('dot', state)} />
}
