import type { ReactNode } from 'react'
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

/** Stands in the place of a file that did not open. */
export function NotOpened({ title, reason, path, onRetry, busy, actions, children }: NotOpenedProps) {
  const { t } = useI18n()
  return (
    <div className="not-opened">
      <Alert kind="error" title={title}>
        <p>{reason}</p>
        <p className="small faint">{path}</p>
        {children}
        <div className="actions">
          <Button icon="🔄" disabled={busy} onClick={onRetry}>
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
