import type { FileHandle } from 'node:fs/promises'

/** Small enough that other file work gets its turn in the thread pool. */
const STEP_BYTES = 16 * 1024 * 1024

/** Fills the memory from a place in the file. Answers the part that it filled: less when the file ends first. */
export async function readAt<T extends Uint8Array>(
  file: FileHandle,
  position: number,
  memory: T,
): Promise<T> {
  let filled = 0
  while (filled < memory.length) {
    const length = Math.min(memory.length - filled, STEP_BYTES)
    const { bytesRead } = await file.read(memory, filled, length, position + filled)
    if (bytesRead === 0) break
    filled += bytesRead
  }
  return memory.subarray(0, filled) as T
}
