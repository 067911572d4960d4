import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useJobs } from '../../runs'
import { CARTAO_DA_FILA, filasParaRevisar, type ReviewQueueRef } from './queue'

/** The queues of a project. They keep their identity while other runs tell of their progress. */
export function useQueues(projectId: string | undefined): ReviewQueueRef[] {
  const runs = useJobs(useShallow(({ jobs }) => jobs.filter(({ scriptId }) => scriptId === CARTAO_DA_FILA)))
  return useMemo(() => filasParaRevisar(runs, projectId), [runs, projectId])
}
