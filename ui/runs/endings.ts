import { useEffect } from 'react'
import { navigate, ROUTES, t, useStore } from '../shell'
import { detailOf, isInProgress, labelOf } from './states'
import { useJobs } from './store'

// Whoever starts a run and goes elsewhere is told how it ended.

/** Whoever reads something else meanwhile takes a while to look up. */
const TOLD_MS = 9000

const watched = new Set<string>()

/** For a screen that shows a run: while it does, nobody needs a message about its end. */
export function useWatched(jobId: string | null | undefined) {
  useEffect(() => {
    if (!jobId) return
    watched.add(jobId)
    return () => {
      watched.delete(jobId)
    }
  }, [jobId])
}

useJobs.subscribe(({ jobs }, before) => {
  if (jobs === before.jobs) return
  for (const { id } of before.jobs.filter(isInProgress)) {
    const job = jobs.find((job) => job.id === id)
    if (!job || watched.has(id) || (job.state !== 'succeeded' && job.state !== 'failed')) continue
    const card = useStore.getState().scripts.find((card) => card.id === job.scriptId)
    useStore.getState().toast({
      kind: job.state === 'succeeded' ? 'success' : 'error',
      title: t(`resultados.toast.terminou.${job.state}`),
      message: [labelOf(t, job), detailOf(t, job, card)].filter(Boolean).join(' · '),
      timeout: TOLD_MS,
      action: { label: t('resultados.toast.terminou.ver'), run: () => navigate(ROUTES.results, { job: id }) },
    })
  }
})
