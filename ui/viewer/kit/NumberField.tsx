import { type KeyboardEvent, useState } from 'react'
import { classes, decimal } from '../../shell'
import { parseTyped } from './numbers'

export interface NumberFieldProps {
  value: number
  /** Gets a number only when one was typed. */
  onCommit(value: number): void
  /** Accessible name, and tooltip unless there is a `title`. */
  label: string
  title?: string
  /** What lies beyond is brought to them. */
  min?: number
  max?: number
  disabled?: boolean
  small?: boolean
}

/** A number to type, with a comma or a point. Enter and leaving the field commit it, Escape gives the old one back. */
export function NumberField({
  value,
  onCommit,
  label,
  title = label,
  min,
  max,
  disabled,
  small,
}: NumberFieldProps) {
  // Only while it is edited: what merely was rounded for display must never be committed.
  const [text, setText] = useState<string | null>(null)
  const commit = () => {
    setText(null)
    const typed = text === null ? Number.NaN : parseTyped(text)
    if (Number.isFinite(typed)) onCommit(Math.min(max ?? Infinity, Math.max(min ?? -Infinity, typed)))
  }
  const press = ({ key, currentTarget }: KeyboardEvent<HTMLInputElement>) => {
    if (key === 'Enter') commit()
    else if (key === 'Escape') setText(null)
    else return
    // After the text is gone, so that leaving the field commits nothing more.
    requestAnimationFrame(() => currentTarget.blur())
  }
  return (
    <input
      className={classes('input', small && 'small')}
      inputMode="decimal"
      aria-label={label}
      title={title}
      disabled={disabled}
      value={text ?? shortest(value)}
      onChange={(event) => setText(event.target.value)}
      onBlur={commit}
      onKeyDown={press}
    />
  )
}

/** 0.000123456789 is shown as 0.000123457; whole numbers keep all their digits. */
function shortest(value: number): string {
  const shown = Number.isInteger(value) ? value : Number(value.toPrecision(6))
  return Number.isFinite(value) ? decimal(String(shown)) : '0'
}
