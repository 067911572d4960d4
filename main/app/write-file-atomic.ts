import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { dirname } from 'node:path'

/**
 * Replaces a small file in one step: a reader, a crash or a power cut finds the whole old content or the
 * whole new one. Creates the folder. Throws, leaving the old file, when it can't be written.
 * @param options.flush False for what is written often: a power cut may then take it, a crash doesn't.
 * @param options.mode Who may read it, also while it is written.
 */
export function writeFileAtomic(
  path: string,
  data: string | Uint8Array,
  { flush = true, mode }: { flush?: boolean; mode?: number } = {},
): void {
  const temporary = `${path}.tmp`
  mkdirSync(dirname(path), { recursive: true })
  // One that a crash left would keep its own mode.
  if (mode !== undefined) removeQuietly(temporary)
  try {
    const file = openSync(temporary, 'w', mode)
    try {
      writeFileSync(file, data)
      // Without this, a power cut soon after the renaming can leave an empty file.
      if (flush) fsyncSync(file)
    } finally {
      closeSync(file)
    }
    renameSync(temporary, path)
  } catch (error) {
    removeQuietly(temporary)
    throw error
  }
}

const BLOCK_BYTES = 1024 * 1024

/** The same for many megabytes, given in pieces: the event loop goes on meanwhile. */
export async function writeLargeFileAtomic(path: string, pieces: Uint8Array[]): Promise<void> {
  const temporary = `${path}.part`
  await mkdir(dirname(path), { recursive: true })
  try {
    const file = await open(temporary, 'w')
    try {
      // Not `writev`: on a full disk it writes a part and reports no error.
      for (const block of inBlocks(pieces)) await file.writeFile(block)
      await file.sync()
    } finally {
      await file.close()
    }
    // Not in the background: it could undo a write made in the last moment of the process.
    renameSync(temporary, path)
  } catch (error) {
    removeQuietly(temporary)
    throw error
  }
}

/** Thousands of small pieces take a few writes. */
function* inBlocks(pieces: Uint8Array[]): Generator<Uint8Array> {
  for (let start = 0, end = 0; start < pieces.length; start = end) {
    for (let bytes = 0; end < pieces.length && bytes < BLOCK_BYTES; end++) bytes += pieces[end]!.length
    yield end - start === 1 ? pieces[start]! : Buffer.concat(pieces.slice(start, end))
  }
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {
    // The next write replaces it.
  }
}
