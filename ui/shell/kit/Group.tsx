import type { ComponentProps } from 'react'
import { classes } from './Button'

interface GroupProps extends ComponentProps<'span'> {
  /** Accessible name, where the buttons don't say enough. */
  label?: string
}

/** Buttons that belong together stand close. */
export function Group({ label, className, ...native }: GroupProps) {
  const named = label ? { role: 'group', 'aria-label': label } : undefined
  return <span {...native} {...named} className={classes('group', className)} />
}
