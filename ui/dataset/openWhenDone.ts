import type { ImageKind } from '../../shared/files'
import type { DownloadTask } from '../../shared/openneuro'
import { isRunning, useDownloads } from '../downloads'
import { openDocuments, t, tellFailure, useStore } from '../shell'

interface PendingOpen {
  name: string
  kind: ImageKind
}

/** By the download's id, with null once it has ended. There is none while no dataset is shown. */
let pendingOpens: Map<string, PendingOpen | null> | null = null

/** Opens what `openWhenDone` is given until the answered function is called; what is still on its way is forgotten. */
export function openWhileShown(): () => void {
  pendingOpens = new Map()
  const unsubscribe = useDownloads.subscribe(openFinished)
  return () => {
    unsubscribe()
    pendingOpens = null
  }
}

/** Shows a file in the Viewer as soon as its download is done. */
export function openWhenDone({ id }: DownloadTask, file: PendingOpen) {
  // Two presses are answered with the same download.
  if (!pendingOpens || pendingOpens.has(id)) return
  pendingOpens.set(id, file)
  openFinished()
}

function openFinished() {
  for (const task of useDownloads.getState().downloads) {
    const file = pendingOpens?.get(task.id)
    if (!file || isRunning(task)) continue
    pendingOpens!.set(task.id, null)
    finish(task, file)
  }
}

function finish({ state, destPath, datasetId, error }: DownloadTask, { name, kind }: PendingOpen) {
  if (state !== 'done')
    return tellFailure(
      'dataset.toast.abrir_falhou',
      error ?? t('dataset.toast.download_interrompido', { arquivo: name }),
    )
  useStore.getState().toast({
    kind: 'success',
    title: t('dataset.toast.arquivo_pronto'),
    message: t('dataset.toast.arquivo_pronto_msg', { arquivo: name }),
  })
  openDocuments({ path: destPath, name, kind, datasetId })
}
