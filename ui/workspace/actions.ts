import type { FileEntry } from '../../shared/workspace'
import { api, navigate, openLab, ROUTES, t, tellFailure, tn, useStore } from '../shell'
import { isDir, OPENABLE_KINDS } from './entries'

/** Shows a folder or a file in the system's file manager. */
export async function showInFolder(path: string) {
  const answer = await api.app.showItemInFolder(path)
  if (!answer.ok) tellFailure('trabalho.toast.abrir_pasta_erro', answer.error)
}

/** Opens what the Viewer can show; the last one stands in front. */
export function openInViewer(files: FileEntry[]) {
  const { openDoc, toast } = useStore.getState()
  const openable = files.filter((file) => !isDir(file) && OPENABLE_KINDS.has(file.kind))
  if (openable.length === 0) {
    toast({
      kind: 'warning',
      title: t('trabalho.toast.nada_para_abrir'),
      message: t('trabalho.toast.nada_para_abrir_msg'),
    })
    return
  }
  for (const { path, name, kind } of openable) openDoc({ path, name, kind })
  const leftOut = files.length - openable.length
  if (leftOut > 0)
    toast({
      kind: 'info',
      title: t('trabalho.toast.ignorados'),
      message: tn('trabalho.toast.ignorados_msg', leftOut),
    })
  navigate(ROUTES.viewer)
}

export function analyzeInR(entries: FileEntry[]) {
  const files = entries.filter((entry) => !isDir(entry)).map(({ path }) => path)
  if (files.length === 0)
    useStore.getState().toast({
      kind: 'warning',
      title: t('trabalho.toast.selecione_arquivo'),
      message: t('trabalho.toast.selecione_arquivo_msg'),
    })
  else openLab({ files }, (error) => tellFailure('trabalho.toast.preparar_erro', error))
}
