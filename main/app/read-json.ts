import { readFile } from 'node:fs/promises'

/** What a JSON file holds. Editors on Windows put a byte order mark before it, which the platform's parser refuses. */
export async function readJson(path: string): Promise<unknown> {
  return JSON.parse((await readFile(path, 'utf8')).replace(/^\uFEFF/, ''))
}
