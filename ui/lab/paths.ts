import { api, openExternal, openPath, shortPath, showInFolder, t, tellFailure, useStore } from '../shell'
import { useLab } from './state'

export async function exportarRelatorio() {
  const { jobId, exportando } = useLab.getState()
  if (!jobId || exportando) return
  useLab.setState({ exportando: true })
  const answer = await api.jobs.exportReport(jobId)
  useLab.setState({ exportando: false })
  if (!answer.ok) return tellFailure('laboratorio.toast.exportar_erro', answer.error)
  const { path } = answer.data
  useStore.getState().toast({
    kind: 'success',
    title: t('laboratorio.toast.relatorio_exportado'),
    message: shortPath(path, 60),
  })
  await mostrarNaPasta(path)
}

export function mostrarNaPasta(path: string) {
  return showInFolder(path, 'laboratorio.toast.localizar_erro')
}

export function abrirCaminho(path: string) {
  return openPath(path, 'laboratorio.toast.abrir_erro')
}

export function abrirNoNavegador(address: string) {
  return openExternal(address, 'laboratorio.toast.abrir_erro')
}
