import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { digestOf, type FileDigest, sha256DoConteudo } from './digest'
import { createTurns } from './turns'

/** Digests of files on this computer. A file that lies still is read once, and the disk reads one at a time. */

/** Of the file's bytes, or of what it holds, uncompressed. */
type Subject = 'bytes' | 'conteudo'

export interface KnownDigest extends FileDigest {
  /** The state of the file that was read; empty when it changed meanwhile. */
  marca: string
}

const known = new Map<string, KnownDigest>()
const reading = new Map<string, Promise<KnownDigest>>()
const inTurn = createTurns()

/** What changes when a file does, also when its size and its own time are put back. Empty when there is no file. */
export async function fileMark(path: string): Promise<string> {
  const found = await stat(path).catch(() => null)
  return found?.isFile() ? markOf(found) : ''
}

export function markOf({ size, mtimeMs, ctimeMs }: Stats): string {
  return [size, mtimeMs, ctimeMs].join(' ')
}

/** Whether a file of this state was written, moved or removed later than this, in milliseconds since 1970. */
export function changedSince(mark: string, ms: number): boolean {
  return !mark || Math.floor(Number(mark.split(' ')[2])) > ms
}

/** As it is now; a file that was read before is read again only when it has changed. */
export async function currentDigest(path: string, subject: Subject): Promise<KnownDigest> {
  const marca = await fileMark(path)
  const before = known.get(`${subject} ${path}`)
  if (before && before.marca === marca) return before
  const digest = await readDigest(path, subject)
  // Somebody else's reading may have begun before the file changed.
  return digest.marca === marca ? digest : readDigest(path, subject)
}

/** Reads the file in any case. Several questions at once cost one reading. */
export function readDigest(path: string, subject: Subject): Promise<KnownDigest> {
  const key = `${subject} ${path}`
  const asked = reading.get(key) ?? inTurn(() => read(path, subject)).finally(() => reading.delete(key))
  reading.set(key, asked)
  return asked
}

async function read(path: string, subject: Subject): Promise<KnownDigest> {
  const before = await fileMark(path)
  const { size } = await stat(path)
  const sha256 = subject === 'bytes' ? (await digestOf(path)).sha256 : await sha256DoConteudo(path)
  const marca = before === (await fileMark(path)) ? before : ''
  const digest = { sha256, bytes: size, marca }
  if (marca) known.set(`${subject} ${path}`, digest)
  return digest
}
