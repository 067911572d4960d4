import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'

/**
 * The temporary files of all tests lie in one folder, which goes when the run ends. Its name holds blanks
 * and an accent, as the folders of real people do.
 */
export default function setup(): () => Promise<void> {
  // R's threads for large matrices would only wait for each other: many tests run at once.
  process.env.OPENBLAS_NUM_THREADS ??= '1'
  const folder = mkdtempSync(join(tmpdir(), 'Lumacrest em avaliação '))
  process.env.TMPDIR = folder
  return () => remove(folder)
}

/** A process that the last test has ended may still be writing into it. The platform's own retries miss new files. */
async function remove(folder: string): Promise<void> {
  for (let triesLeft = 20; ; triesLeft--) {
    try {
      return rmSync(folder, { recursive: true, force: true })
    } catch (error) {
      if (triesLeft === 0) throw error
      await setTimeout(100)
    }
  }
}
