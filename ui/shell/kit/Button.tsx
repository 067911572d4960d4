import type { ComponentProps, MouseEvent, ReactNode } from 'react'
import { Icon } from './Icon'
import { Spinner } from './Waiting'

export type ButtonVariant = 'default' | 'primary' | 'ghost' | 'subtle' | 'danger' | 'ok'
export type ButtonSize = 'sm' | 'lg'

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant
  size?: ButtonSize
  /** An emoji or sign, or something of the caller's own. */
  icon?: ReactNode
  /** Shows a spinner in the icon's place; pressing the button does nothing meanwhile. */
  loading?: boolean
  /** Of a choice or a switch: whether it is the one in force. */
  pressed?: boolean
}

export function Button({
  variant = 'default',
  size,
  icon,
  loading = false,
  pressed,
  disabled,
  className,
  onClick,
  children,
  ...native
}: ButtonProps) {
  return (
    <button
      type="button"
      {...native}
      className={classes(
        'button',
        variant !== 'default' && variant,
        sizeClass(size),
        loading && 'busy',
        pressed && 'active',
        className,
      )}
      // A disabled button would lose the focus, and with it the dialog around it its keys.
      disabled={disabled && !loading}
      aria-pressed={pressed}
      aria-disabled={loading || undefined}
      aria-busy={loading || undefined}
      onClick={loading ? ignore : onClick}
    >
      {loading ? <Spinner /> : typeof icon === 'string' ? <Icon>{icon}</Icon> : icon}
      {children}
    </button>
  )
}

/** Sends no form either. */
function ignore(event: MouseEvent) {
  event.preventDefault()
}

export interface IconButtonProps extends ComponentProps<'button'> {
  /** Tooltip and accessible name. */
  title: string
  size?: ButtonSize
  /** As of `Button`. Leave it out where the title already says what the next press does. */
  pressed?: boolean
  /** The sign or emoji. */
  children: ReactNode
}

export function IconButton({ title, size, pressed, className, children, ...native }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={title}
      {...native}
      title={title}
      aria-pressed={pressed}
      className={classes('button subtle only-icon', sizeClass(size), pressed && 'active', className)}
    >
      {typeof children === 'string' ? <Icon>{children}</Icon> : children}
    </button>
  )
}

export function classes(...names: (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(' ')
}

function sizeClass(size: ButtonSize | undefined) {
  return size && { sm: 'small', lg: 'large' }[size]
}
