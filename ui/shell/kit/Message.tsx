import type { ReactNode } from 'react'
import { useI18n } from '../i18n'
import { Button, classes } from './Button'
import { Icon } from './Icon'

export const KIND_SIGN = { error: '⛔', warning: '⚠️', success: '✅', info: 'ℹ️' } as const
export type MessageKind = keyof typeof KIND_SIGN

export interface AlertProps {
  kind?: MessageKind
  title?: ReactNode
  /** Buttons at the end. */
  action?: ReactNode
  /** Gives it a button to try again. */
  onRetry?: () => void
  /** For one that always stands there: it takes no ground from those that come and go. */
  quiet?: boolean
  children?: ReactNode
}

export function Alert({ kind = 'info', title, action, onRetry, quiet, children }: AlertProps) {
  const { t } = useI18n()
  const buttons = onRetry ? (
    <Button size="sm" onClick={onRetry}>
      {t('acao.tentar_novamente')}
    </Button>
  ) : (
    action
  )
  return (
    <div
      className={classes('alert', kind !== 'info' && kind, quiet && 'quiet')}
      role={kind === 'error' ? 'alert' : 'note'}
    >
      {!quiet && <Icon>{KIND_SIGN[kind]}</Icon>}
      <div className="text">
        {title && <b>{title}</b>}
        {children}
      </div>
      {buttons && <div className="actions">{buttons}</div>}
    </div>
  )
}

export interface EmptyProps {
  icon?: string
  title: ReactNode
  action?: ReactNode
  children?: ReactNode
}

/** What a list shows in place of nothing: why it is empty, and what to do about it. */
export function Empty({ icon = '🗂️', title, action, children }: EmptyProps) {
  return (
    <div className="empty">
      <Icon>{icon}</Icon>
      <h3>{title}</h3>
      {children && <p>{children}</p>}
      {action && <div className="actions">{action}</div>}
    </div>
  )
}
