import { Alert, Button, useI18n } from '../../shell'
import { showInFolder } from '../actions'

interface NotReadProps {
  title: string
  reason: string
  path: string
  onRetry(): void
}

/** Stands in the place of a file that could not be read. */
export function NotRead({ title, reason, path, onRetry }: NotReadProps) {
  const { t } = useI18n()
  return (
    <div className="document-notes">
      <Alert
        kind="error"
        title={title}
        action={
          <>
            <Button size="sm" icon="🔄" onClick={onRetry}>
              {t('acao.tentar_novamente')}
            </Button>
            <ShowInFolder path={path} />
          </>
        }
      >
        {reason}
      </Alert>
    </div>
  )
}

export function ShowInFolder({ path }: { path: string }) {
  const { t } = useI18n()
  return (
    <Button
      size="sm"
      icon="📁"
      title={t('visualizador.acao.mostrar_pasta_dica')}
      onClick={() => showInFolder(path)}
    >
      {t('visualizador.acao.mostrar_pasta')}
    </Button>
  )
}
