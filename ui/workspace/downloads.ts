/*
 * Cancels one download, clears the list, or opens a finished one in the Viewer. Each reaches the
 * back end through `api` and hands a failure to `tellFailure` instead of throwing to its caller.
 */
import type { DownloadTask } from '../../shared/openneuro'
import { reloadDownloads } from '../downloads'
import { api, navigate, ROUTES, t, tellFailure, unwrap, useStore } from '../shell'
import { isDir, OPENABLE_KINDS, rotuloTipo } from './entries'

export async function cancelDownload({ id }: DownloadTask) {
  await api.downloads.cancel(id).catch((error) => tellFailure('trabalho.toast.cancelar_erro', error))
}

export async function clearDownloads() {
  // The list is read anew only once clearing has succeeded. The one `catch` covers both steps.
  await api.downloads
    .clear()
    .then(reloadDownloads)
    .catch((error) => tellFailure('trabalho.toast.limpar_erro', error))
}

/** Opens what was downloaded in the Viewer. */
export async function openDownload({ destPath, datasetId }: DownloadTask) {
  const { toast, openDoc } = useStore.getState()
  try {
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
    else {
      // `datasetId` comes from the download task, the rest from the entry just read off the disk.
      openDoc({ path, name, kind, datasetId })
      navigate(ROUTES.viewer)
    }
  } catch (error) {
    tellFailure('trabalho.toast.abrir_arquivo_erro', error)
  }
}
