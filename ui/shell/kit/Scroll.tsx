import type { ComponentProps } from 'react'

export interface ScrollProps extends ComponentProps<'div'> {
  /** "pre" shows a text with its own spaces and line ends. */
  as?: 'div' | 'pre'
}

/** An area that scrolls: reachable by Tab, so that the keyboard scrolls it too. */
export function Scroll({ as = 'div', ...props }: ScrollProps) {
  const Element = as as 'div'
  return <Element tabIndex={0} {...props} />
}
