import { writeFile } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { paths, readJson } from '../app'

const ORIGIN_FILE = 'origem.json'

/** Each conversion has a folder of its own in it. */
export function conversionsDir(): string {
  return join(paths.cacheDir(), 'convertidos')
}

export function writeOrigin(folder: string, path: string): Promise<void> {
  return writeFile(join(folder, ORIGIN_FILE), JSON.stringify(path))
}

/** What a converted file was made of; null for any other. */
export async function convertedFrom(path: string): Promise<string | null> {
  const [key = ''] = relative(conversionsDir(), path).split(sep)
  const origin = await readJson(join(conversionsDir(), key, ORIGIN_FILE)).catch(() => null)
  return typeof origin === 'string' ? origin : null
}
