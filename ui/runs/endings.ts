import { useEffect } from 'react'
import type { BatchRecord } from '../../shared/batches'
import { api, navigate, number, ROUTES, t, useStore, whileSignedIn } from '../shell'
import { detailOf, isInProgress, labelOf, titleOf } from './states'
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
    if (!job || job.batchId || watched.has(id)) continue
    if (job.state !== 'succeeded' && job.state !== 'failed') continue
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

// Of a batch, one message tells: those of its hundred runs would cover the screen, and each other.
whileSignedIn(() => api.batch.onEvent(({ tipo, batch }) => tipo === 'fim' && tellBatch(batch)))

function tellBatch({ estado, itens, cohortNome, scriptId, scriptTitulo }: BatchRecord) {
  if (estado !== 'concluido' && estado !== 'erro') return
  const done = itens.filter((item) => item.estado === 'ok' || item.estado === 'pulado').length
  useStore.getState().toast({
    kind: estado === 'erro' ? 'error' : done < itens.length ? 'warning' : 'success',
    title: t(`resultados.toast.lote.${estado}`),
    message: t('resultados.toast.lote.contagem', {
      analise: titleOf(t, { scriptId, scriptTitle: scriptTitulo }),
      coorte: cohortNome,
      certos: number(done),
      total: number(itens.length),
    }),
    timeout: TOLD_MS,
    action: { label: t('resultados.toast.terminou.ver'), run: () => navigate(ROUTES.results) },
  })
}
