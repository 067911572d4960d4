import { ConfirmDialog, useI18n } from '../shell'
import { useLeaveQuestion } from '../shell/leaving'

/** Asks before work is lost or cut short. Stands above every screen, the sign-in included. */
export function LeaveQuestion() {
  const { t } = useI18n()
  const question = useLeaveQuestion((state) => state.question)
  if (!question) return null
  const { ending, sentences, answer } = question
  return (
    <ConfirmDialog
      open
      danger
      title={t(`saida.${ending}.titulo`)}
      message={sentences.map((sentence) => <p key={sentence}>{sentence}</p>)}
      confirmLabel={t(`saida.${ending}.confirmar`)}
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
    />
  )
}
