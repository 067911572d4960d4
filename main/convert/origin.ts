import { stat, writeFile } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { paths, readJson } from '../app'

const ORIGIN_FILE = 'origem.json'

/** Each conversion has a folder of its own in it. */
export function conversionsDir(): string {
  return join(paths.cacheDir(), 'convertidos')
}

/** Readers that take more than this one file write a list in its place. */
export function writeOrigin(folder: string, path: string): Promise<void> {
  return writeFile(join(folder, ORIGIN_FILE), JSON.stringify(path))
}

/** A converted file's sources, and when they were read; null for any other file. */
export async function convertedFrom(path: string): Promise<{ files: string[]; atMs: number } | null> {
  const [key = ''] = relative(conversionsDir(), path).split(sep)
  const record = join(conversionsDir(), key, ORIGIN_FILE)
  const origin = await readJson(record).catch(() => null)
  const files = [origin].flat().filter((source) => typeof source === 'string')
  return files.length > 0 ? { files, atMs: (await stat(record)).mtimeMs } : null
}
