/*
 * Carries out what the workspace's buttons ask for: showing a path in the file manager, opening
 * files in the Viewer and sending them to the lab. Each function first sorts out what it can't use
 * and tells the person with a toast, so callers may pass any mix of entries and needn't handle
 * errors.
 */
import type { DownloadTask } from '../../shared/openneuro'
import type { FileEntry } from '../../shared/workspace'
import { api, openDocuments, openLab, t, tellFailure, tn, unwrap, useStore } from '../shell'
import { isDir, OPENABLE_KINDS, rotuloTipo } from './entries'

/** Shows a folder or a file in the system's file manager. */
export async function showInFolder(path: string) {
  const answer = await api.app.showItemInFolder(path)
  if (!answer.ok) tellFailure('trabalho.toast.abrir_pasta_erro', answer.error)
}

/** Opens what the Viewer can show; the last one stands in front. */
export function openInViewer(files: FileEntry[]) {
  const { toast } = useStore.getState()
  // Folders are dropped whatever their kind says, then files of a kind that can't be shown.
  const openable = files.filter((file) => !isDir(file) && OPENABLE_KINDS.has(file.kind))
  if (openable.length === 0) {
    toast({
      kind: 'warning',
      title: t('trabalho.toast.nada_para_abrir'),
      message: t('trabalho.toast.nada_para_abrir_msg'),
    })
    return
  }
  // Counts folders and unsupported files together: 5 entries with 3 openable ones open 3 and
  // report 2 as ignored.
  const leftOut = files.length - openable.length
  if (leftOut > 0)
    toast({
      kind: 'info',
      title: t('trabalho.toast.ignorados'),
      message: tn('trabalho.toast.ignorados_msg', leftOut),
    })
  openDocuments(...openable.map(({ path, name, kind }) => ({ path, name, kind })))
}

/** Opens what was downloaded in the Viewer. */
export async function openDownload({ destPath, datasetId }: DownloadTask) {
  const { toast } = useStore.getState()
  try {
    // The task doesn't tell the file's kind, so it is read from the disk, which also shows whether
    // the path is a folder.
    const entry = unwrap(await api.fs.stat(destPath))
    const { path, name, kind } = entry
    if (isDir(entry))
      toast({
        kind: 'warning',
        title: t('trabalho.toast.pasta_titulo'),
        message: t('trabalho.toast.pasta_msg'),
      })
    else if (!OPENABLE_KINDS.has(kind))
      toast({
        kind: 'warning',
        title: t('trabalho.toast.tipo_nao_suportado'),
        message: t('trabalho.toast.tipo_nao_suportado_msg', { tipo: rotuloTipo(kind) }),
      })
    else openDocuments({ path, name, kind, datasetId })
  } catch (error) {
    tellFailure('trabalho.toast.abrir_arquivo_erro', error)
  }
}

export function analyzeInR(entries: FileEntry[]) {
  // Keeps the order and passes on bare paths. Folders are left out without a word unless nothing
  // else remains.
  const files = entries.filter((entry) => !isDir(entry)).map(({ path }) => path)
  if (files.length === 0)
    useStore.getState().toast({
      kind: 'warning',
      title: t('trabalho.toast.selecione_arquivo'),
      message: t('trabalho.toast.selecione_arquivo_msg'),
    })
  else openLab({ files }, (error) => tellFailure('trabalho.toast.preparar_erro', error))
}
