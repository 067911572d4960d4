import { closeSync, open, read, type Stats, stat } from 'node:fs'

// Callbacks, because the promise forms take twice as long, which shows in folders of thousands of files.

export function statusOf(path: string): Promise<Stats> {
  return new Promise((resolve, reject) => {
    stat(path, (error, status) => (error ? reject(error) : resolve(status)))
  })
}

export interface OpenFile {
  handle: number
  size: number
}

export async function withFile<T>(
  path: string,
  size: number,
  work: (file: OpenFile) => Promise<T>,
): Promise<T> {
  await turnOfAll()
  const handle = await new Promise<number>((resolve, reject) => {
    open(path, (error, handle) => (error ? reject(error) : resolve(handle)))
  })
  try {
    return await work({ handle, size })
  } finally {
    closeSync(handle) // asks nothing of the disk, so it isn't worth waiting for a thread
  }
}

/** Fewer bytes when the file ends first. They fill `memory` when it is given and large enough. */
export async function readAt(
  { handle }: OpenFile,
  position: number,
  length: number,
  memory?: Buffer,
): Promise<Buffer> {
  const bytes = memory && memory.length >= length ? memory : Buffer.allocUnsafeSlow(length)
  let filled = 0
  while (filled < length) {
    await turnOfAll()
    const count = await new Promise<number>((resolve, reject) => {
      read(handle, bytes, filled, length - filled, position + filled, (error, count) => {
        if (error) reject(error)
        else resolve(count)
      })
    })
    if (count === 0) break
    filled += count
  }
  return bytes.subarray(0, filled)
}

let nextTurn: Promise<void> | undefined

/**
 * Awaited before the disk is asked, so that all who read at the same time ask together: waking a thread for each of
 * thousands of files takes longer than reading them.
 */
function turnOfAll(): Promise<void> {
  nextTurn ??= new Promise((resolve) => {
    setImmediate(() => {
      nextTurn = undefined
      resolve()
    })
  })
  return nextTurn
}
