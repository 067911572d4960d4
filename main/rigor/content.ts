import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import { digestOf, digestOfPieces, writeFileAtomic } from '../app'

/** Of what a file holds: a compressed copy has the digest of the file itself. */
export async function sha256DoConteudo(path: string): Promise<string> {
  if (!(await estaComprimido(path))) return (await digestOf(path)).sha256
  const { sha256 } = await pipeline(
    createReadStream(path),
    createGunzip({ chunkSize: 1 << 18 }),
    digestOfPieces,
  )
  return sha256
}

async function estaComprimido(path: string): Promise<boolean> {
  for await (const head of createReadStream(path, { end: 1 })) return head[0] === 0x1f && head[1] === 0x8b
  return false
}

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
