import { type ReactNode, useEffect, useRef } from 'react'
import { Alert, Button, openLab, useI18n } from '../../shell'
import { showInFolder } from '../actions'
import './notOpened.css'

interface NotOpenedProps {
  /** Says what was not opened: a picture, a recording, … */
  title: string
  reason: string
  path: string
  onRetry(): void
  /** The viewer is at work on the file in another way: it isn't tried again meanwhile. */
  busy?: boolean
  /** The viewer's own buttons. */
  actions?: ReactNode
  /** What the viewer knows besides the reason. */
  children?: ReactNode
}

/** The file that is tried again: the button went away with the focus, and brings it back if that fails too. */
let retried: string | null = null

/** Stands in the place of a file that did not open. */
export function NotOpened({ title, reason, path, onRetry, busy, actions, children }: NotOpenedProps) {
  const { t } = useI18n()
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (path === retried && document.activeElement === document.body) button.current?.focus()
    retried = null
  }, [path])
  const retry = () => {
    retried = path
    onRetry()
  }
  return (
    <div className="not-opened">
      <Alert kind="error" title={title}>
        <p>{reason}</p>
        <p className="small faint">{path}</p>
        {children}
        <div className="actions">
          <Button ref={button} icon="🔄" disabled={busy} onClick={retry}>
            {t('acao.tentar_novamente')}
          </Button>
          {actions}
        </div>
      </Alert>
    </div>
  )
}

export function ShowInFolder({ path }: { path: string }) {
  const { t } = useI18n()
  return (
    <Button icon="📁" title={t('visualizador.acao.mostrar_pasta_dica')} onClick={() => showInFolder(path)}>
      {t('visualizador.acao.mostrar_pasta')}
    </Button>
  )
}

export function AnalyseInR({ path, disabled }: { path: string; disabled?: boolean }) {
  const { t } = useI18n()
  return (
    <Button icon="📈" disabled={disabled} onClick={() => openLab({ files: [path] })}>
      {t('visualizador.acao.analisar_r')}
    </Button>
  )
}
