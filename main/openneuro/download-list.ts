import type { DownloadTask } from '../../shared/openneuro'
import { isRecord, lista } from '../../shared/values'
import { createStore, diskReason, emit, perHost, Refusal, t } from '../app'

const WRITE_EVERY_MS = 400
const FINAL_STATES = ['done', 'error', 'canceled']

/**
 * Every download that hasn't been cleared, oldest first, in memory and in its file. Tasks are never changed in place:
 * whoever gets one may keep it.
 */

const file = createStore<{ tasks: unknown }>(
  'downloads.json',
  { tasks: [] },
  {
    writeEveryMs: WRITE_EVERY_MS,
    encode: async (list) => [Buffer.from(`${JSON.stringify(list, null, 2)}\n`)],
  },
)

const list = perHost(() => {
  const { tasks: stored } = file.get()
  const known = lista(stored).flatMap((value) => parseTask(value) ?? [])
  const tasks = new Map(known.map((task) => [task.id, ended(task)]))
  const state = {
    tasks,
    /** The ids of those that go on, by their destination. */
    unfinished: new Map<string, string>(),
    /** What the file holds. Thousands of tasks change many times between two writes, which alone need a list. */
    record: {
      get tasks() {
        return [...tasks.values()]
      },
    },
  }
  file.set(state.record)
  return state
})

export function listDownloads(): DownloadTask[] {
  return list().record.tasks
}

export function findTask(id: string): DownloadTask | undefined {
  return list().tasks.get(id)
}

export function unfinishedTaskAt(destPath: string): DownloadTask | undefined {
  return findTask(list().unfinished.get(destPath) ?? '')
}

/** Adds a task, or puts it in the place of its older record. */
export function keepTask(task: DownloadTask): void {
  const { tasks, unfinished, record } = list()
  tasks.set(task.id, task)
  if (isFinal(task)) unfinished.delete(task.destPath)
  else unfinished.set(task.destPath, task.id)
  file.set(record)
  emit('downloadProgress', task)
}

/** Forgets the tasks that have ended, once the disk has done so too. */
export function clearDownloads(): void {
  const { tasks, record } = list()
  const failed = file.trySet({ tasks: record.tasks.filter((task) => !isFinal(task)) })
  if (failed) throw new Refusal('EIO', t('erro.download.lista', { detalhe: diskReason(failed) }))
  for (const task of tasks.values()) if (isFinal(task)) tasks.delete(task.id)
  file.set(record)
}

export function isFinal({ state }: DownloadTask): boolean {
  return FINAL_STATES.includes(state)
}

function parseTask(value: unknown): DownloadTask | null {
  if (!isRecord(value)) return null
  const { id, datasetId, filename, url, destPath, state, receivedBytes, totalBytes, startedAt } = value
  if (![id, datasetId, filename, url, destPath, state].every((text) => typeof text === 'string')) return null
  return {
    ...(value as unknown as DownloadTask),
    receivedBytes: typeof receivedBytes === 'number' ? receivedBytes : 0,
    totalBytes: typeof totalBytes === 'number' ? totalBytes : null,
    startedAt: typeof startedAt === 'string' ? startedAt : '',
  }
}

/** Nothing is left of an earlier start that could finish a task. What it brought stays, for a new request. */
function ended(task: DownloadTask): DownloadTask {
  if (isFinal(task)) return task
  const { finishedAt = new Date().toISOString() } = task
  const error = t('erro.download.interrompido_pelo_app')
  return { ...task, state: 'canceled', interrupted: true, error, finishedAt }
}
