import type { JobRecord } from '../../shared/jobs'
import { api, copyText, openLab, openPath, shortPath, showInFolder, t, tellFailure, useStore } from '../shell'
import { reloadJobs } from './store'

// What people do with a run and its files. Each says itself how it went.

/** Writes the run's report and opens it. */
export async function exportReport(jobId: string) {
  const report = await api.jobs.exportReport(jobId)
  if (!report.ok) return tellFailure('resultados.toast.relatorio_erro', report.error)
  const { path } = report.data
  const opened = await api.app.openPath(path)
  useStore.getState().toast({
    kind: 'success',
    title: t('resultados.toast.relatorio.titulo'),
    message: t(opened.ok ? 'resultados.toast.relatorio.aberto' : 'resultados.toast.relatorio.salvo', {
      caminho: shortPath(path),
    }),
    action: { label: t('resultados.acao.mostrar_pasta'), run: () => showOutput(path) },
  })
}

export function openRunFolder({ jobDir }: JobRecord) {
  return openPath(jobDir, 'resultados.toast.pasta_erro')
}

/** With the system's default program. */
export function openOutput(path: string) {
  return openPath(path, 'resultados.toast.abrir_erro')
}

/** For the parameters of cards that ask for the path of a transform or a field. */
export async function copyPath(path: string) {
  const answer = await copyText(path)
  if (!answer.ok) return tellFailure('resultados.toast.copiar_erro', answer.error)
  useStore
    .getState()
    .toast({ kind: 'success', title: t('resultados.toast.caminho_copiado'), message: shortPath(path) })
}

export function showOutput(path: string) {
  return showInFolder(path, 'resultados.toast.localizar_erro')
}

/** Opens the run's analysis in the Lab, with the files, parameters and code that it ran with. */
export function runAgain({ scriptId, inputFiles, params, jobDir }: JobRecord) {
  openLab({ card: scriptId, files: inputFiles, params, codeFile: caminhoNaPasta(jobDir, 'script.R') })
}

/** The folder's own kind of separator, whatever system the page runs on. */
export function caminhoNaPasta(folder: string, name: string): string {
  const separator = folder.includes('\\') && !folder.includes('/') ? '\\' : '/'
  return folder.endsWith(separator) ? folder + name : folder + separator + name
}

export async function cancelJob(jobId: string) {
  await api.jobs.cancel(jobId)
  useStore.getState().toast({
    kind: 'info',
    title: t('resultados.toast.cancelamento.titulo'),
    message: t('resultados.toast.cancelamento.mensagem'),
  })
}

/** Answers whether the run is gone, which the request itself doesn't say. */
export async function removeJob(jobId: string): Promise<boolean> {
  await api.jobs.remove(jobId)
  await reloadJobs()
  const removed = !(await api.jobs.get(jobId)).ok
  if (removed)
    useStore.getState().toast({
      kind: 'success',
      title: t('resultados.toast.excluida.titulo'),
      message: t('resultados.toast.excluida.mensagem'),
    })
  else tellFailure('resultados.toast.excluir_erro', t('resultados.toast.excluir_erro.mensagem'))
  return removed
}
