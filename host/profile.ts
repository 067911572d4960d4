import { randomBytes } from 'node:crypto'
import { chmodSync, closeSync, mkdirSync, openSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isUnsupported } from './lock'
import { hasOwnPort } from './port'

/** Twice what a first start writes. */
const FIRST_START_BYTES = 8 * 1024 * 1024

/**
 * Makes the profile, which is the user's alone. Throws the system's error when a first start would find no room in it:
 * halves of files would mislead every later start, so nothing is left behind then.
 */
export function prepareProfile(userData: string): void {
  const made = mkdirSync(userData, { recursive: true, mode: 0o700 })
  closeToOthers(userData)
  if (hasOwnPort(userData)) return
  const trial = join(userData, `trial-${randomBytes(8).toString('hex')}`)
  try {
    const file = openSync(trial, 'w')
    try {
      // The same small piece again and again: memory that was never used takes longer than the disk.
      const piece = Buffer.alloc(FIRST_START_BYTES / 128)
      for (let written = 0; written < FIRST_START_BYTES; written += piece.length) writeFileSync(file, piece)
    } finally {
      closeSync(file)
    }
    rmSync(trial)
  } catch (error) {
    rmSync(made ?? trial, { recursive: true, force: true })
    throw error
  }
}

function closeToOthers(folder: string): void {
  try {
    chmodSync(folder, 0o700)
  } catch (error) {
    if (!isUnsupported(error)) throw error
  }
}
