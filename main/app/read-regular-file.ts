import { readFile, stat } from 'node:fs/promises'

/**
 * A file's bytes. What is no file is refused: to open a named pipe means to wait for somebody who writes into it, and
 * takes one of the few threads for files meanwhile.
 */
export async function readRegularFile(path: string): Promise<Buffer> {
  if (!(await stat(path)).isFile()) throw new Error(`Not a file: ${path}`)
  return readFile(path)
}
