import type { ModelCatalogEntry } from '../../shared/models'
import { Alert, Button, fileSize, Modal, useI18n } from '../shell'
import './models.css'

export interface ModalLicencaProps {
  /** null: the dialog is closed. */
  entry: ModelCatalogEntry | null
  /** The acceptance is being recorded. */
  ocupado: boolean
  onFechar: () => void
  onAceitar: () => void
  /** Opens the full terms in the system's browser. */
  onAbrirTexto: (address: string) => void
}

/** A model's own terms, read and accepted before its weights are used. */
export function ModalLicenca({ entry, ocupado, onFechar, onAceitar, onAbrirTexto }: ModalLicencaProps) {
  const { t } = useI18n()
  if (!entry) return null
  const { titulo, licenca, licencaUrl, repo, ressalva } = entry
  const tamanho = fileSize(entry.bytes)
  return (
    <Modal
      open
      width="narrow"
      title={t('modelos.aceite.titulo')}
      onClose={onFechar}
      footer={
        <>
          <Button variant="ghost" disabled={ocupado} onClick={onFechar}>
            {t('acao.cancelar')}
          </Button>
          <Button
            variant="primary"
            title={t('modelos.aceite.confirmar_dica')}
            loading={ocupado}
            onClick={onAceitar}
          >
            {t('modelos.aceite.confirmar', { tamanho })}
          </Button>
        </>
      }
    >
      <div className="model-terms">
        <p className="dim">{t('modelos.aceite.porque')}</p>
        <dl className="facts">
          <dt>{t('modelos.aceite.campo_modelo')}</dt>
          <dd>{titulo}</dd>
          <dt>{t('modelos.aceite.campo_licenca')}</dt>
          <dd>{licenca}</dd>
          {repo && (
            <>
              <dt>{t('modelos.aceite.campo_origem')}</dt>
              <dd className="mono">{repo}</dd>
            </>
          )}
          <dt>{t('modelos.aceite.campo_tamanho')}</dt>
          <dd>{tamanho}</dd>
        </dl>
        {licencaUrl && (
          <p>
            {t('modelos.aceite.texto_integral')}{' '}
            <button
              type="button"
              className="link"
              title={t('modelos.aceite.abrir_dica')}
              onClick={() => onAbrirTexto(licencaUrl)}
            >
              {licencaUrl}
            </button>
          </p>
        )}
        <Alert title={t('modelos.aceite.academico_titulo')}>{t('modelos.aceite.academico')}</Alert>
        {ressalva && <p className="notable">⚠ {ressalva}</p>}
        <p className="faint small">{t('modelos.aceite.registro')}</p>
      </div>
    </Modal>
  )
}
