import { create } from 'zustand'
import type { TextKey } from '../../shared/i18n'
import type { DownloadTask } from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { api, perFrame, tellFailure, whileSignedIn } from '../shell'
import { tellKept } from './kept'
import { newestFirst, withNews } from './tasks'

export { StopDownloads, stopsAfterNow } from './StopDownloads'
export { isRunning, percentOf, reasonOf, replacedText } from './tasks'

/** The downloads of public datasets, the newest first, as they stand now. */
export const useDownloads = create<{ downloads: DownloadTask[] }>()(() => ({ downloads: [] }))

const progress = perFrame<DownloadTask>((news) => {
  useDownloads.setState(({ downloads }) => ({ downloads: withNews(downloads, news) }))
  tellKept(news, useDownloads.getState().downloads)
})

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

/**
 * Ends a download that waits or is on its way. Answers whether it did: one that has just arrived stays. When it didn't
 * work, `failure` titles what is told.
 */
export async function cancelDownload({ id }: DownloadTask, failure: TextKey): Promise<boolean> {
  const answer = await api.downloads.cancel(id)
  return worked(answer, failure) && answer.data > 0
}

/** Takes what has ended from the list. Answers whether it worked; if not, `failure` titles what is told. */
export async function clearDownloads(failure: TextKey): Promise<boolean> {
  const answer = await api.downloads.clear()
  await reloadDownloads()
  return worked(answer, failure)
}

function worked<T>(answer: IpcResult<T>, failure: TextKey): answer is { ok: true; data: T } {
  if (!answer.ok) tellFailure(failure, answer.error)
  return answer.ok
}
