import { stat } from 'node:fs/promises'
import { writeFileAtomic } from '../app'

/** In bytes; -1 for what is no file that can be looked at. */
export async function tamanhoDe(path: string): Promise<number> {
  return stat(path).then(
    (found) => (found.isFile() ? found.size : -1),
    () => -1,
  )
}

export function gravarJsonAtomico(
  path: string,
  value: unknown,
  options?: Parameters<typeof writeFileAtomic>[2],
): void {
  writeFileAtomic(path, jsonBytes(value), options)
}

/** As people read it too. */
export function jsonBytes(value: unknown): Uint8Array {
  return Buffer.from(`${JSON.stringify(value, null, 2)}\n`)
}
