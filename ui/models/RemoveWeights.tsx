import { ConfirmDialog, fileSize, tellFailure, useI18n, useOneAtATime, useStore } from '../shell'
import type { Models } from './useModelos'

interface RemoveWeightsProps {
  modelos: Models
  /** null: nothing is being removed. */
  id: string | null
  onClose: () => void
}

/** Asks before a model's weights leave this machine. */
export function RemoveWeights({ modelos, id, onClose }: RemoveWeightsProps) {
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  const { toast } = useStore.getState()
  const entry = id === null ? undefined : modelos.porId.get(id)
  const named = { titulo: entry?.titulo ?? '', tamanho: fileSize(entry?.bytes) }

  const remove = async () => {
    if (!entry) return
    const answer = await modelos.remover(entry.id)
    if (!answer.ok) return tellFailure('modelos.config.remover_erro', answer.error)
    onClose()
    toast({
      kind: 'success',
      title: t('modelos.config.removido.titulo'),
      message: t('modelos.config.removido.mensagem', named),
    })
  }

  return (
    <ConfirmDialog
      open={entry !== undefined}
      danger
      title={t('modelos.config.remover.titulo')}
      message={
        <>
          {t('modelos.config.remover.mensagem', named)}
          <p className="small faint">{t('modelos.config.remover.nota')}</p>
        </>
      }
      confirmLabel={t(busy ? 'modelos.config.remover.removendo' : 'acao.remover')}
      onConfirm={() => run(remove)}
      onCancel={() => busy || onClose()}
    />
  )
}
