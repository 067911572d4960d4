import type { ImageKind } from '../../shared/files'
import type { DownloadTask } from '../../shared/openneuro'
import { reloadDownloads } from '../downloads'
import { api, baseName, navigate, ROUTES, t, tellFailure, unwrap, useStore } from '../shell'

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
  useStore.getState().openDoc({ path: destPath, name: baseName(filename), kind, datasetId })
  navigate(ROUTES.viewer)
}

export async function cancelDownload({ id, filename }: DownloadTask) {
  try {
    await api.downloads.cancel(id)
    useStore.getState().toast({
      kind: 'info',
      title: t('historico.toast.cancelado.titulo'),
      message: t('historico.toast.cancelado.mensagem', { arquivo: baseName(filename) }),
    })
  } catch (error) {
    tellFailure('historico.toast.cancelar_erro', error)
  }
}

export async function clearDownloads() {
  try {
    await api.downloads.clear()
    await reloadDownloads()
    useStore.getState().toast({
      kind: 'success',
      title: t('historico.toast.limpa.titulo'),
      message: t('historico.toast.limpa.mensagem'),
    })
  } catch (error) {
    tellFailure('historico.toast.limpar_erro', error)
  }
}
