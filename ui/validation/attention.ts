import { type RefObject, useEffect } from 'react'

/** As the `ref` of what appears below the form: nobody has to look for it. */
export function bringIntoSight(element: HTMLElement | null) {
  element?.scrollIntoView({ block: 'nearest' })
}

/**
 * Hands the focus to the dialog when the button that had it has gone or can't be pressed again; else the Escape key
 * would do nothing.
 */
export function useKeptFocus(part: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const { activeElement, body } = document
    if (activeElement === body || activeElement?.matches(':disabled'))
      part.current?.closest<HTMLElement>('[role="dialog"]')?.focus()
  })
}
