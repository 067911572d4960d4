import type { ReactNode } from 'react'
import { Icon } from './Icon'

export interface SectionProps {
  icon?: string
  title: ReactNode
  /** Tags or buttons behind the heading. */
  aside?: ReactNode
  children?: ReactNode
}

/** A part of a page: a heading over a line, and what it is about. */
export function Section({ icon, title, aside, children }: SectionProps) {
  return (
    <section className="section">
      <div className="section-head">
        {icon && <Icon>{icon}</Icon>}
        <h2>{title}</h2>
        {aside}
      </div>
      {children}
    </section>
  )
}
