/*
 * Starts the job that sets up Python's environment and gives the caller a dialog to place, a
 * function to begin and a flag for the time it takes. Beginning clears the last attempt, opens the
 * dialog and asks the back end, which answers with a job id to follow or a refusal to show. When
 * the dialog reports the end, the Python in use is read again and a toast tells how the job came
 * out.
 */
import { type ReactNode, useState } from 'react'
import type { JobRecord } from '../../../shared/jobs'
import { isInProgress, useJobs } from '../../runs'
import { api, useI18n, useOneAtATime, useStore } from '../../shell'
import { endingOf, OperationDialog } from './OperationDialog'

const ENDINGS = {
  succeeded: ['success', 'config.python.toast.ambiente_pronto'],
  failed: ['error', 'config.python.toast.ambiente_falhou'],
  canceled: ['warning', 'config.python.toast.ambiente_interrompido'],
} as const

/**
 * Creates Python's environment or repairs it, with what it prints in a dialog.
 * @param refresh Shows which Python is in use then, before anything is said of it.
 */
export function useEnvironment(refresh: () => Promise<unknown>): {
  creating: boolean
  create: () => void
  dialog: ReactNode
} {
  const { t } = useI18n()
  const [starting, start] = useOneAtATime()
  const [open, setOpen] = useState(false)
  const [jobId, setJobId] = useState<string | null>(null)
  const [refusal, setRefusal] = useState<string | null>(null)
  // Closing the dialog keeps jobId, so this stays true for as long as the job is in progress, even
  // out of sight.
  const running = useJobs(({ jobs }) => jobs.some((job) => job.id === jobId && isInProgress(job)))

  const create = () =>
    start(async () => {
      // Without this the dialog would open on the last run's job until the new id arrives.
      setJobId(null)
      setRefusal(null)
      setOpen(true)
      const answer = await api.py.setupEnv()
      if (answer.ok) setJobId(answer.data.jobId)
      else setRefusal(answer.error)
    })

  const tellEnd = async (jobs: JobRecord[]) => {
    await refresh()
    const [kind, title] = ENDINGS[endingOf(jobs)]
    useStore.getState().toast({ kind, title: t(title), message: t(`${title}_msg`) })
  }

  const dialog = open && (
    <OperationDialog
      title={t('config.python.console.titulo')}
      description={t('config.python.console.descricao')}
      stopHint={t('config.python.console.interromper_dica')}
      runs={jobId ? [{ id: jobId }] : []}
      refusal={refusal}
      onEnd={tellEnd}
      onClose={() => setOpen(false)}
    />
  )
  return { creating: starting || running, create, dialog }
}
