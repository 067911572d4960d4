import { classes } from './Button'
import { Icon } from './Icon'

export interface SearchInputProps {
  value: string
  /** Called with the whole text at every edit. */
  onChange: (text: string) => void
  placeholder?: string
  onEnter?: () => void
  autoFocus?: boolean
  size?: 'lg'
  /** Accessible name; the placeholder when absent. */
  label?: string
}

export function SearchInput({
  value,
  onChange,
  placeholder,
  onEnter,
  autoFocus,
  size,
  label,
}: SearchInputProps) {
  return (
    <span className="search">
      <Icon>🔎</Icon>
      <input
        className={classes('input', size && 'large')}
        value={value}
        placeholder={placeholder}
        aria-label={label ?? placeholder}
        // biome-ignore lint/a11y/noAutofocus: a screen opened to search in it
        autoFocus={autoFocus}
        spellCheck={false}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={onEnter && ((event) => event.key === 'Enter' && onEnter())}
      />
    </span>
  )
}
