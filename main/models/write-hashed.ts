import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'

/** Writes what comes into a new file, and answers the SHA-256 of it. */
export async function writeHashed(
  pieces: AsyncIterable<Uint8Array>,
  destination: string,
  signal?: AbortSignal,
  progress: (written: number) => void = () => {},
): Promise<string> {
  const hash = createHash('sha256')
  let written = 0
  const file = await open(destination, 'w')
  try {
    for await (const piece of pieces) {
      signal?.throwIfAborted()
      hash.update(piece)
      await file.appendFile(piece)
      written += piece.length
      progress(written)
    }
    return hash.digest('hex')
  } finally {
    await file.close()
  }
}
