import type { DownloadTask } from '../../shared/openneuro'
import { t } from '../shell'

/** Waiting for its turn, or on its way. */
export function isRunning({ state }: Pick<DownloadTask, 'state'>): boolean {
  return state === 'queued' || state === 'downloading'
}

/** Why it brought nothing; null when nobody needs to be told, as after a press on "cancel". */
export function reasonOf({ state, interrupted, error }: DownloadTask): string | null {
  return (state === 'error' || interrupted ? error : null) ?? null
}

/** Says that something else lies where a download went; null while it is there. */
export function replacedText({ replacedBy }: DownloadTask): string | null {
  if (replacedBy === undefined) return null
  return replacedBy
    ? t('downloads.substituido', { versao: replacedBy })
    : t('downloads.substituido_por_outro')
}

/** 0 while the size is unknown. */
export function percentOf({ receivedBytes, totalBytes }: DownloadTask): number {
  return totalBytes ? Math.min(100, (100 * receivedBytes) / totalBytes) : 0
}

export function newestFirst(tasks: DownloadTask[]): DownloadTask[] {
  return tasks.toSorted((a, b) => (a.startedAt < b.startedAt ? 1 : a.startedAt > b.startedAt ? -1 : 0))
}

/** Takes in what one display frame has brought: each task as it was told last. What is new was also started last. */
export function withNews(tasks: DownloadTask[], news: DownloadTask[]): DownloadTask[] {
  const byId = new Map(news.map((task) => [task.id, task]))
  const known = tasks.map((task) => {
    const next = byId.get(task.id)
    byId.delete(task.id)
    return next ?? task
  })
  return byId.size > 0 ? [...[...byId.values()].reverse(), ...known] : known
}
