import type { DownloadTask } from '../../shared/openneuro'
import { baseName, t, tn, useStore } from '../shell'
import { isRunning } from './tasks'

/** Downloads that met a person's own work and haven't been told of yet. */
let untold: DownloadTask[] = []

/** Says where people's own files are now: once for all of a dataset that come together. */
export function tellKept(news: DownloadTask[], downloads: DownloadTask[]) {
  untold.push(...news.filter(({ keptPath }) => keptPath))
  const [first] = untold
  if (!first || downloads.some((task) => task.datasetId === first.datasetId && isRunning(task))) return
  useStore.getState().toast({
    kind: 'warning',
    title: t('downloads.seu_titulo'),
    message: tn('downloads.seus', untold.length, {
      arquivo: baseName(first.filename),
      guardado: baseName(first.keptPath!),
    }),
  })
  untold = []
}
