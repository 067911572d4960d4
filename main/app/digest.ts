import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'

/** Smaller pieces would cost a third more time. */
const PIECE_BYTES = 1024 * 1024

export interface FileDigest {
  bytes: number
  sha256: string
}

/** New memory for each file would cost more than reading a small one. */
const spare: Uint8Array[] = []

/** Reads a file of any size to its end: one piece while the one before it is hashed. */
export async function digestOf(path: string): Promise<FileDigest> {
  const file = await open(path)
  const buffers = [0, 1].map(() => spare.pop() ?? new Uint8Array(PIECE_BYTES))
  try {
    return await digestOfPieces(piecesOf(file, buffers))
  } finally {
    await file.close()
    spare.push(...buffers)
  }
}

async function* piecesOf(file: FileHandle, buffers: Uint8Array[]): AsyncGenerator<Uint8Array> {
  let reading = file.read(buffers[0]!)
  for (let i = 1; ; i++) {
    const { buffer, bytesRead } = await reading
    if (bytesRead === 0) return
    reading = file.read(buffers[i % 2]!)
    yield buffer.subarray(0, bytesRead)
  }
}

export async function digestOfPieces(pieces: AsyncIterable<Uint8Array>): Promise<FileDigest> {
  const hash = createHash('sha256')
  let bytes = 0
  for await (const piece of pieces) {
    hash.update(piece)
    bytes += piece.length
  }
  return { bytes, sha256: hash.digest('hex') }
}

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
