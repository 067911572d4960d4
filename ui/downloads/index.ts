import { create } from 'zustand'
import type { DownloadTask } from '../../shared/openneuro'
import { api, perFrame, whileSignedIn } from '../shell'

/** The downloads of public datasets, the newest first, as they stand now. */
export const useDownloads = create<{ downloads: DownloadTask[] }>()(() => ({ downloads: [] }))

const progress = perFrame<DownloadTask>((news) =>
  useDownloads.setState(({ downloads }) => ({ downloads: news.reduce(withTask, downloads) })),
)

whileSignedIn(() => {
  const unsubscribe = api.downloads.onProgress(progress.push)
  reloadDownloads()
  return () => {
    unsubscribe()
    progress.flush()
    useDownloads.setState({ downloads: [] })
  }
})

/** Asks for the list anew; a failure leaves the one that is there. */
export async function reloadDownloads() {
  const downloads = await api.downloads.list().catch(() => null)
  if (!downloads) return
  progress.flush() // what came before the answer is older than it
  useDownloads.setState({ downloads })
}

function withTask(downloads: DownloadTask[], task: DownloadTask): DownloadTask[] {
  const at = downloads.findIndex(({ id }) => id === task.id)
  return at < 0 ? [task, ...downloads] : downloads.with(at, task)
}
