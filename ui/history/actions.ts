import type { ImageKind } from '../../shared/files'
import type { DownloadTask } from '../../shared/openneuro'
import { cancelDownload, clearDownloads } from '../downloads'
import { api, baseName, openDocuments, t, tellFailure, unwrap, useStore } from '../shell'

/** What a finished download opens as. */
export const VIEWABLE_KINDS: ReadonlySet<ImageKind> = new Set([
  'nifti',
  'dicom',
  'eeg',
  'raster',
  'table',
  'json',
  'text',
])

export async function openDownload({ destPath, filename, datasetId }: DownloadTask, kind: ImageKind) {
  try {
    // It may have been moved since.
    unwrap(await api.fs.stat(destPath))
  } catch (error) {
    tellFailure('historico.toast.abrir_erro', error)
    return
  }
  openDocuments({ path: destPath, name: baseName(filename), kind, datasetId })
}

export async function cancel(task: DownloadTask) {
  if (await cancelDownload(task, 'historico.toast.cancelar_erro'))
    useStore.getState().toast({
      kind: 'info',
      title: t('historico.toast.cancelado.titulo'),
      message: t('historico.toast.cancelado.mensagem', { arquivo: baseName(task.filename) }),
    })
}

export async function clear() {
  if (await clearDownloads('historico.toast.limpar_erro'))
    useStore.getState().toast({
      kind: 'success',
      title: t('historico.toast.limpa.titulo'),
      message: t('historico.toast.limpa.mensagem'),
    })
}
