import type { Chave } from '../../shared/i18n'
import type { JobRecord } from '../../shared/jobs'
import type { IpcResult } from '../../shared/result'
import { api, navigate, ROUTES, shortPath, type ToastRequest, t, useStore } from '../shell'

/** Read once by the Lab when it opens. */
const PENDING_INPUTS_KEY = 'lumacrest.pendingInputs'
const PENDING_PARAMS_KEY = 'lumacrest.pendingParams'

/** Writes the run's report and opens it. */
export async function exportReport(jobId: string) {
  const report = await api.jobs.exportReport(jobId)
  if (failed('resultados.toast.relatorio_erro', report)) return
  const { path } = report.data
  const opened = await api.app.openPath(path)
  toast({
    kind: 'success',
    title: t('resultados.toast.relatorio.titulo'),
    message: t(opened.ok ? 'resultados.toast.relatorio.aberto' : 'resultados.toast.relatorio.salvo', {
      caminho: shortPath(path),
    }),
  })
}

export async function openFolder(path: string) {
  failed('resultados.toast.pasta_erro', await api.app.openPath(path))
}

export async function showInFolder(path: string) {
  failed('resultados.toast.localizar_erro', await api.app.showItemInFolder(path))
}

/** With the system's default program. */
export async function openFile(path: string) {
  failed('resultados.toast.abrir_erro', await api.app.openPath(path))
}

export function openInViewer(params: Record<string, string>) {
  navigate(ROUTES.viewer, params)
}

/** Opens the run's analysis in the Lab, with the files and parameters that it ran with. */
export function runAgain({ scriptId, inputFiles, params }: JobRecord) {
  try {
    sessionStorage.setItem(PENDING_INPUTS_KEY, JSON.stringify(inputFiles))
    sessionStorage.setItem(PENDING_PARAMS_KEY, JSON.stringify(params))
  } catch {
    toast({
      kind: 'warning',
      title: t('resultados.toast.entradas.titulo'),
      message: t('resultados.toast.entradas.mensagem'),
    })
  }
  navigate(ROUTES.lab, { script: scriptId })
}

export async function cancelJob(jobId: string) {
  await api.jobs.cancel(jobId)
  toast({
    kind: 'info',
    title: t('resultados.toast.cancelamento.titulo'),
    message: t('resultados.toast.cancelamento.mensagem'),
  })
}

/** Answers whether the run is gone. The request itself doesn't say: the list does. */
export async function removeJob(jobId: string): Promise<boolean> {
  await api.jobs.remove(jobId)
  await useStore.getState().reloadJobs()
  const removed = !useStore.getState().jobs.some(({ id }) => id === jobId)
  toast(
    removed
      ? {
          kind: 'success',
          title: t('resultados.toast.excluida.titulo'),
          message: t('resultados.toast.excluida.mensagem'),
        }
      : {
          kind: 'error',
          title: t('resultados.toast.excluir_erro'),
          message: t('resultados.toast.excluir_erro.mensagem'),
        },
  )
  return removed
}

function failed<T>(title: Chave, answer: IpcResult<T>): answer is Extract<IpcResult<T>, { ok: false }> {
  if (answer.ok) return false
  toast({ kind: 'error', title: t(title), message: answer.error })
  return true
}

function toast(request: ToastRequest) {
  useStore.getState().toast(request)
}
