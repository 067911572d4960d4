import { rename, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { codeOf, createStore, digestOf, t } from '../app'

/** Where a file was brought from. */
interface Origin {
  tag?: string
  url: string
}

/** What single downloads have left, by path. The files of whole versions have their digests in the register. */
const left = createStore<{ sha256: Record<string, string>; origins: Record<string, Origin> }>(
  'downloaded-files.json',
  { sha256: {}, origins: {} },
)

export function rememberLeft(path: string, digest: string, { tag, url }: Origin): void {
  left.update(({ sha256, origins }) => ({
    sha256: { ...sha256, [path]: digest },
    origins: { ...origins, [path]: { ...(tag && { tag }), url } },
  }))
}

export function digestLeft(path: string): string | undefined {
  return left.get().sha256[path]
}

/** Unknown for what came before origins were noted. */
export function originOf(path: string): Origin | undefined {
  return left.get().origins[path]
}

/**
 * Moves an arrived file to its place. What a person has made of an earlier one stays beside it under a free name, which
 * is answered.
 */
export async function takePlace(part: string, path: string, sha256: string): Promise<string | null> {
  if (!(await holdsOwnWork(path, sha256))) {
    await rename(part, path)
    return null
  }
  const kept = await freeNameBeside(path)
  await rename(path, kept)
  try {
    await rename(part, path)
  } catch (error) {
    await rename(kept, path)
    throw error
  }
  return kept
}

/** Whether a file is there that is neither the published one nor what an earlier download has left. */
export async function holdsOwnWork(path: string, published: string | null): Promise<boolean> {
  const before = await statOrNull(path)
  if (!before?.isFile()) return false
  const { sha256 } = await digestOf(path)
  const after = await statOrNull(path)
  // Somebody may be saving it right now.
  if (after?.mtimeMs !== before.mtimeMs || after.size !== before.size) return after !== null
  return sha256 !== published && sha256 !== digestLeft(path)
}

/** "participants.tsv" → "participants (your version).tsv" */
async function freeNameBeside(path: string): Promise<string> {
  const [, stem, ending = ''] = /^(.+?)((?:\.\w+)?\.gz|\.\w+)?$/i.exec(basename(path))!
  for (let count = 1; ; count++) {
    const words = t('erro.download.sua_versao')
    const name = `${stem} (${count === 1 ? words : `${words} ${count}`})${ending}`
    const free = join(dirname(path), name)
    if (!(await statOrNull(free))) return free
  }
}

async function statOrNull(path: string) {
  try {
    return await stat(path)
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return null
    throw error
  }
}
