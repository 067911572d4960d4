import type { ReactNode } from 'react'
import { classes, IconButton } from '../../shell'
import { showProgram } from './program'

/** What is known of a runtime: rows of `Fact`. */
export function Known({ children }: { children: ReactNode }) {
  return <dl className="rows known">{children}</dl>
}

export interface FactProps {
  label: string
  value: string | null
  /** The value is a path or another thing written for machines. */
  mono?: boolean
  /** The value is a file, which a button of this name shows in its folder. */
  show?: string
}

export function Fact({ label, value, mono = false, show }: FactProps) {
  return (
    <div>
      <dt>{label}</dt>
      <dd className={classes('cut', mono && 'mono')} title={value ?? undefined}>
        {value || '—'}
      </dd>
      {show && value && (
        <dd>
          <IconButton size="sm" title={show} onClick={() => showProgram(value)}>
            📂
          </IconButton>
        </dd>
      )}
    </div>
  )
}
