interface SelectProps<V extends string | number> {
  /** Accessible name. */
  label: string
  title?: string
  value: V
  options: readonly (readonly [value: V, text: string])[]
  disabled?: boolean
  onChange(value: V): void
}

/** A small list of choices for a toolbar. */
export function Select<V extends string | number>({
  label,
  title,
  value,
  options,
  disabled,
  onChange,
}: SelectProps<V>) {
  return (
    <select
      className="input small"
      aria-label={label}
      title={title}
      value={value}
      disabled={disabled}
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
