import { open } from 'node:fs/promises'
import { messageOf } from '../../shared/result'
import { dataOf, log } from '../app'
import { type FileState, isSameState } from './files'
import { openHdf5 } from './hdf5'

/** Of each kind. */
const MAX_OPEN = 2

interface Closable {
  close(): Promise<void>
}

interface OpenFile<T> {
  file: FileState
  opened: Promise<T>
  users: number
}

/** The bytes of a data file. */
export const withHandle = keepOpen((path) => open(path))

export const withHdf5 = keepOpen(async (path) => dataOf(await openHdf5(path)))

/**
 * Makes what reads a file that stays open for the next request. A file that took another's place is opened anew, while
 * whoever still reads the old one may finish.
 */
function keepOpen<T extends Closable>(openAt: (path: string) => Promise<T>) {
  /** By path, the one used last at the end. Files in use may make it longer than the limit. */
  const openFiles = new Map<string, OpenFile<T>>()

  function acquire(file: FileState): OpenFile<T> {
    const known = openFiles.get(file.path)
    const entry = known && isSameState(known.file, file) ? known : openAnew(file)
    if (known && known !== entry && known.users === 0) close(known)
    openFiles.delete(file.path)
    openFiles.set(file.path, entry)
    entry.users++
    return entry
  }

  function openAnew(file: FileState): OpenFile<T> {
    const opened = openAt(file.path)
    // What did not open is tried again next time.
    opened.catch(() => openFiles.delete(file.path))
    return { file, opened, users: 0 }
  }

  function release(entry: OpenFile<T>): void {
    entry.users--
    if (openFiles.get(entry.file.path) !== entry && entry.users === 0) close(entry)
    for (const [path, idle] of openFiles) {
      if (openFiles.size <= MAX_OPEN) break
      if (idle.users > 0) continue
      openFiles.delete(path)
      close(idle)
    }
  }

  return async <R>(file: FileState, work: (opened: T) => Promise<R>): Promise<R> => {
    const entry = acquire(file)
    try {
      return await work(await entry.opened)
    } finally {
      release(entry)
    }
  }
}

async function close({ file, opened }: OpenFile<Closable>): Promise<void> {
  const reader = await opened.catch(() => null)
  await reader
    ?.close()
    .catch((error) => log.warn(`[sinais] "${file.path}" não pôde ser fechado:`, messageOf(error)))
}
