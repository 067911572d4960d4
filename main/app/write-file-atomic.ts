import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * Replaces a small file in one step: a reader, a crash or a power cut finds the whole old content or the
 * whole new one. Creates the folder. Throws, leaving the old file, when it can't be written.
 */
export function writeFileAtomic(path: string, data: string | Uint8Array): void {
  const temporary = `${path}.tmp`
  mkdirSync(dirname(path), { recursive: true })
  try {
    const file = openSync(temporary, 'w')
    try {
      writeFileSync(file, data)
      // Without this, a power cut soon after the renaming can leave an empty file.
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
    renameSync(temporary, path)
  } catch (error) {
    removeQuietly(temporary)
    throw error
  }
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {
    // The next write replaces it.
  }
}
