/*
 * Asks for confirmation before a project is removed from the list, naming it and its folder. A
 * target opens the dialog and null draws nothing, so the parent controls it with a single value.
 */
import type { Project } from '../../shared/workspace'
import { ConfirmDialog, useI18n } from '../shell'
import { removeProject } from './projects'

export function RemoveDialog({ target, onClose }: { target: Project | null; onClose: () => void }) {
  const { t } = useI18n()
  if (!target) return null
  return (
    <ConfirmDialog
      open
      danger
      title={t('trabalho.remover.titulo')}
      confirmLabel={t('trabalho.remover.confirmar')}
      message={
        <>
          <p>
            {t('trabalho.remover.projeto_antes')} <b>{target.name}</b> {t('trabalho.remover.projeto_depois')}
          </p>
          <p>
            <b>{t('trabalho.remover.nada_apagado')}</b> {t('trabalho.remover.pasta_antes')}{' '}
            <span className="mono">{target.rootPath}</span> {t('trabalho.remover.pasta_depois')}
          </p>
        </>
      }
      onConfirm={() => {
        // Closes first and doesn't wait for the removal. The target stays available in this
        // closure even when the parent sets it to null.
        onClose()
        removeProject(target)
      }}
      onCancel={onClose}
    />
  )
}
