import { mkdirSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Sends the bytecode that Python writes into the cache folder, for every child process started later;
 * without that folder, Python writes none. Answers the folder or null.
 */
export function configurePythonBytecodeCache(cacheDir: string, environment = process.env): string | null {
  const folder = join(cacheDir, 'python-bytecode')
  try {
    mkdirSync(folder, { recursive: true })
    environment.PYTHONPYCACHEPREFIX = folder
    return folder
  } catch {
    delete environment.PYTHONPYCACHEPREFIX
    environment.PYTHONDONTWRITEBYTECODE = '1'
    return null
  }
}
