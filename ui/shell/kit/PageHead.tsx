import type { ReactNode } from 'react'

export interface PageHeadProps {
  title: ReactNode
  subtitle?: ReactNode
  actions?: ReactNode
}

export function PageHead({ title, subtitle, actions }: PageHeadProps) {
  return (
    <header className="page-head">
      <div className="text">
        <h1>{title}</h1>
        {subtitle && <p>{subtitle}</p>}
      </div>
      {actions && <div className="actions">{actions}</div>}
    </header>
  )
}
