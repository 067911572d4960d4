import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import { Button, type ButtonSize, fileSize, useI18n } from '../shell'
import { downloadSize, produzidoLocalmente } from './marks'
import { needsAcceptance } from './terms'

export interface AcoesDoPesoProps {
  entry: ModelCatalogEntry
  status: ModelStatus
  /** An action on this model is under way. */
  ocupado: boolean
  cancelando: boolean
  size?: ButtonSize
  onBaixar: () => void
  onCancelar: () => void
  onLerLicenca: () => void
  onRemover?: () => void
  onInstalarLocal?: () => void
}

/** What can be done about a model's weights, and why they can't be fetched when nobody knows where they are. */
export function AcoesDoPeso({ entry, status, ocupado, cancelando, size, ...props }: AcoesDoPesoProps) {
  const { t } = useI18n()
  const ready = status.state === 'pronto'
  const downloading = status.state === 'baixando'
  const unknown = entry.sourceUnknown === true && !ready
  const made = produzidoLocalmente(entry)
  const tamanho = downloadSize(entry)
  return (
    <>
      {made && !ready ? (
        <Button
          size={size}
          title={t('modelos.acao.instalar_local_dica', { ...made })}
          loading={ocupado}
          disabled={unknown || !props.onInstalarLocal}
          onClick={props.onInstalarLocal}
        >
          {t('modelos.acao.instalar_local')}
        </Button>
      ) : (
        <Button
          size={size}
          variant={ready ? 'ok' : 'default'}
          title={ready ? t('modelos.acao.pronto_dica') : t('modelos.acao.baixar_dica', { tamanho })}
          loading={ocupado}
          disabled={unknown || ready || downloading}
          onClick={props.onBaixar}
        >
          {ready
            ? t('modelos.acao.pronto')
            : downloading
              ? t('modelos.acao.baixando')
              : t('modelos.acao.baixar', { tamanho })}
        </Button>
      )}
      {downloading && (
        <Button
          size={size}
          variant="danger"
          title={t('modelos.acao.cancelar_dica')}
          loading={cancelando}
          onClick={props.onCancelar}
        >
          {t(cancelando ? 'modelos.acao.cancelando' : 'acao.cancelar')}
        </Button>
      )}
      {needsAcceptance(entry, status) && (
        <Button
          size={size}
          variant="ghost"
          title={t('modelos.acao.ler_licenca_dica')}
          onClick={props.onLerLicenca}
        >
          {t('modelos.acao.ler_licenca')}
        </Button>
      )}
      {ready && props.onRemover && (
        <Button
          size={size}
          variant="ghost"
          title={t('modelos.config.remover_dica', { tamanho: fileSize(entry.bytes) })}
          onClick={props.onRemover}
        >
          {t('acao.remover')}
        </Button>
      )}
      {unknown && <p className="dim small">{t('modelos.acao.sem_origem')}</p>}
    </>
  )
}
