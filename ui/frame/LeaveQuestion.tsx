import { useEffect } from 'react'
import { guardLeaving } from '../../host/page/leaving'
import { ConfirmDialog, useI18n } from '../shell'
import { atStake, mayLeave, useLeaveQuestion } from '../shell/leaving'

/** Asks before work is lost or cut short. Stands above every screen, the sign-in included. */
export function LeaveQuestion() {
  const { t } = useI18n()
  const question = useLeaveQuestion((state) => state.question)
  useEffect(() => {
    guardLeaving({ atStake: (ending) => atStake(ending).length > 0, mayLeave })
    return () => guardLeaving(null)
  }, [])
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
