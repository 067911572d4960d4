import { type FileHandle, open } from 'node:fs/promises'
import { messageOf } from '../../shared/result'
import { log } from '../app'
import { type FileState, isSameState } from './files'

const MAX_OPEN_HANDLES = 2

interface OpenFile {
  file: FileState
  handle: Promise<FileHandle>
  users: number
}

/** By path, the one used last at the end. Files in use may make it longer than the limit. */
const openFiles = new Map<string, OpenFile>()

/**
 * Reads a data file that stays open for the next request. A file that took another's place is opened anew, while
 * whoever still reads the old one may finish.
 */
export async function withHandle<T>(file: FileState, work: (handle: FileHandle) => Promise<T>): Promise<T> {
  const entry = acquire(file)
  try {
    return await work(await entry.handle)
  } finally {
    release(entry)
  }
}

function acquire(file: FileState): OpenFile {
  const known = openFiles.get(file.path)
  const entry = known && isSameState(known.file, file) ? known : openAnew(file)
  if (known && known !== entry && known.users === 0) close(known)
  openFiles.delete(file.path)
  openFiles.set(file.path, entry)
  entry.users++
  return entry
}

function openAnew(file: FileState): OpenFile {
  const handle = open(file.path)
  // What did not open is tried again next time.
  handle.catch(() => openFiles.delete(file.path))
  return { file, handle, users: 0 }
}

function release(entry: OpenFile): void {
  entry.users--
  if (openFiles.get(entry.file.path) !== entry && entry.users === 0) close(entry)
  for (const [path, idle] of openFiles) {
    if (openFiles.size <= MAX_OPEN_HANDLES) break
    if (idle.users > 0) continue
    openFiles.delete(path)
    close(idle)
  }
}

async function close({ file, handle }: OpenFile): Promise<void> {
  const opened = await handle.catch(() => null)
  await opened
    ?.close()
    .catch((error) => log.warn(`[sinais] "${file.path}" não pôde ser fechado:`, messageOf(error)))
}
