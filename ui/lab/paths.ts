import type { Chave } from '../../shared/i18n'
import type { IpcResult } from '../../shared/result'
import { api, shortPath, t, useStore } from '../shell'
import { useLab } from './state'

export async function exportarRelatorio() {
  const { jobId, exportando } = useLab.getState()
  if (!jobId || exportando) return
  useLab.setState({ exportando: true })
  const answer = await api.jobs.exportReport(jobId)
  useLab.setState({ exportando: false })
  if (told('laboratorio.toast.exportar_erro', answer)) return
  const { path } = answer.data
  useStore.getState().toast({
    kind: 'success',
    title: t('laboratorio.toast.relatorio_exportado'),
    message: shortPath(path, 60),
  })
  await mostrarNaPasta(path)
}

export async function mostrarNaPasta(path: string) {
  told('laboratorio.toast.localizar_erro', await api.app.showItemInFolder(path))
}

export async function abrirCaminho(path: string) {
  told('laboratorio.toast.abrir_erro', await api.app.openPath(path))
}

export async function abrirNoNavegador(address: string) {
  told('laboratorio.toast.abrir_erro', await api.app.openExternal(address))
}

/** Tells of a failure; false when there was none. */
function told<T>(title: Chave, answer: IpcResult<T>): answer is Extract<IpcResult<T>, { ok: false }> {
  if (answer.ok) return false
  useStore.getState().toast({ kind: 'error', title: t(title), message: answer.error })
  return true
}
