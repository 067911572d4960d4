import { type CSSProperties, type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import { classes } from './Button'

export interface FieldProps {
  label?: ReactNode
  hint?: ReactNode
  /** Takes the hint's place. */
  error?: ReactNode
  className?: string
  style?: CSSProperties
  /** Called when the focus leaves a control of the field. */
  onBlur?: () => void
  /** The control, alone or among other things; the label belongs to the first one, or to a fieldset of ticks. */
  children?: ReactNode
}

export function Field({ label, hint, error, className, style, onBlur, children }: FieldProps) {
  const id = useId()
  const field = useRef<HTMLDivElement>(null)
  const message = error || hint

  // The control is the caller's own element, so it is tied to its label and message here.
  useLayoutEffect(() => {
    const control = field.current?.querySelector<HTMLElement>('fieldset, input, select, textarea')
    if (!control) return
    control.id ||= `${id}-control`
    const own = field.current?.querySelector<HTMLLabelElement>(':scope > .label')
    if (own) {
      own.htmlFor = control.id
      if (!control.hasAttribute('aria-label')) control.setAttribute('aria-labelledby', own.id)
    }
    setAttribute(control, 'aria-describedby', message ? `${id}-message` : null)
    setAttribute(control, 'aria-invalid', error ? 'true' : null)
  })

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears of its control
    <div className={classes('field', className)} style={style} ref={field} onBlur={onBlur}>
      {label && (
        // biome-ignore lint/a11y/noLabelWithoutControl: the effect above names the control
        <label className="label" id={`${id}-label`}>
          {label}
        </label>
      )}
      {children}
      {message && (
        <span className={error ? 'error' : 'hint'} id={`${id}-message`}>
          {message}
        </span>
      )}
    </div>
  )
}

function setAttribute(element: HTMLElement, name: string, value: string | null) {
  if (value === null) element.removeAttribute(name)
  else element.setAttribute(name, value)
}

export interface SwitchProps {
  checked: boolean
  onChange: (checked: boolean) => void
  label?: ReactNode
  disabled?: boolean
  title?: string
}

export function Switch({ checked, onChange, label, disabled, title }: SwitchProps) {
  return (
    <label className="switch" title={title}>
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      {label}
    </label>
  )
}
