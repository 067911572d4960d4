import { create } from 'zustand'
import type { Chave } from '../../shared/i18n'
import type { DownloadTask } from '../../shared/openneuro'
import { api, perFrame, tellFailure, whileSignedIn } from '../shell'
import { newestFirst, withNews } from './tasks'

export { isRunning, percentOf } from './tasks'

/** The downloads of public datasets, the newest first, as they stand now. */
export const useDownloads = create<{ downloads: DownloadTask[] }>()(() => ({ downloads: [] }))

const progress = perFrame<DownloadTask>((news) =>
  useDownloads.setState(({ downloads }) => ({ downloads: withNews(downloads, news) })),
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
  useDownloads.setState({ downloads: newestFirst(downloads) })
}

/** Ends a download that waits or is on its way. Answers whether it worked; if not, `failure` titles what is told. */
export function cancelDownload({ id }: DownloadTask, failure: Chave): Promise<boolean> {
  return worked(api.downloads.cancel(id), failure)
}

/** Takes what has ended from the list; the answer and `failure` are as in `cancelDownload`. */
export function clearDownloads(failure: Chave): Promise<boolean> {
  return worked(api.downloads.clear().then(reloadDownloads), failure)
}

function worked(action: Promise<void>, failure: Chave): Promise<boolean> {
  return action.then(
    () => true,
    (error) => {
      tellFailure(failure, error)
      return false
    },
  )
}
