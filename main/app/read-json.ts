import { readRegularFile } from './read-regular-file'

/** What a JSON file holds. Editors on Windows put a byte order mark before it, which the platform's parser refuses. */
export async function readJson(path: string): Promise<unknown> {
  return JSON.parse((await readRegularFile(path)).toString('utf8').replace(/^\uFEFF/, ''))
}
