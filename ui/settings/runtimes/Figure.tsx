import { number } from '../../shell'

export interface FigureProps {
  /** null while nobody knows. */
  value: number | null
  label: string
  /** The colour of a number that asks for something; 0 never does. */
  kind?: 'err' | 'warn'
}

/** A number of a summary. */
export function Figure({ value, label, kind }: FigureProps) {
  return (
    <div className="figure">
      <b className={value ? kind : undefined}>{number(value)}</b>
      <span>{label}</span>
    </div>
  )
}
