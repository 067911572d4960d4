/*
 * Asks before an own card is removed, then removes it by id, reloads the scripts and closes. The
 * reload comes before the closing, so the page beneath isn't uncovered with the old list.
 * Cancelling does nothing while the removal is under way.
 */
import { api, ConfirmDialog, tellFailure, useI18n, useOneAtATime, useStore } from '../shell'

export interface RemoveDialogProps {
  cardId: string
  onClose: () => void
}

/** Removes an own copy of a card, after a question. */
export function RemoveDialog({ cardId, onClose }: RemoveDialogProps) {
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()

  const remove = () =>
    run(async () => {
      const answer = await api.scripts.remove(cardId)
      // Returns before `onClose`, so after a failure the question stays and can be answered again.
      if (!answer.ok) return tellFailure('biblioteca.toast.excluir_erro', answer.error)
      const { reloadScripts, toast } = useStore.getState()
      await reloadScripts()
      toast({
        kind: 'success',
        title: t('biblioteca.toast.copia_excluida.titulo'),
        message: t('biblioteca.toast.copia_excluida.mensagem'),
      })
      onClose()
    })

  return (
    <ConfirmDialog
      open
      danger
      title={t('biblioteca.excluir.titulo')}
      message={
        <>
          {t('biblioteca.excluir.mensagem_antes')}
          <span className="mono">{cardId}.R</span>
          {t('biblioteca.excluir.mensagem_depois')}
        </>
      }
      confirmLabel={t(busy ? 'biblioteca.excluir.excluindo' : 'biblioteca.excluir.confirmar')}
      onConfirm={remove}
      onCancel={() => busy || onClose()}
    />
  )
}
