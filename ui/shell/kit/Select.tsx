import type { ComponentProps } from 'react'
import { classes } from './Button'

interface SelectProps<V> extends Omit<ComponentProps<'select'>, 'value' | 'onChange' | 'size'> {
  /** Accessible name, where no `Field` gives one. */
  label?: string
  value: V
  options: readonly (readonly [value: V, text: string])[]
  size?: 'sm'
  onChange(value: NoInfer<V>): void
}

/** One of a short list. */
export function Select<V extends string | number>({
  label,
  value,
  options,
  size,
  className,
  onChange,
  ...native
}: SelectProps<V>) {
  return (
    <select
      aria-label={label}
      {...native}
      className={classes('input', size && 'small', className)}
      value={value}
      onChange={({ target }) => onChange(options[target.selectedIndex]![0])}
    >
      {options.map(([value, text]) => (
        <option key={value} value={value}>
          {text}
        </option>
      ))}
    </select>
  )
}
