import { randomUUID } from 'node:crypto'
import { type FileHandle, open, rename, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { codeOf, Refusal } from './refusal'
import { t } from './translation'

/**
 * Puts a file among somebody's own, whole or not at all, and answers its size. One that it replaces hands on who may
 * read it. Links are not followed: give the place that they lead to.
 * @param options.onlyNew Fails with EEXIST, and leaves the file, when there is one of that name.
 */
export async function replaceFile(
  place: string,
  write: (file: FileHandle) => Promise<unknown>,
  { onlyNew = false }: { onlyNew?: boolean } = {},
): Promise<number> {
  // A name that nobody has, and short: the chosen one may have all the letters that the disk allows. It can be seen, and
  // says whose it is, in case the application is killed meanwhile.
  const partial = join(dirname(place), `lumacrest-${randomUUID()}.part`)
  const replaced = await stat(place).catch(() => null)
  // Instead of a device or a pipe there would be a file, and whoever uses it would miss it.
  if (replaced && !replaced.isFile()) throw new Refusal('not-a-file', t('erro.arquivo.incomum'))
  const mode = replaced ? replaced.mode & 0o777 : undefined
  const file = await open(partial, 'wx', mode)
  try {
    let size: number
    try {
      await write(file)
      // Some disks know no modes, and refuse.
      if (mode !== undefined) await file.chmod(mode).catch(() => {})
      await flush(file)
      size = (await file.stat()).size
    } finally {
      await file.close()
    }
    if (onlyNew) await reserve(place)
    await rename(partial, place).catch(async (error) => {
      if (onlyNew) await rm(place, { force: true })
      throw error
    })
    return size
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {})
    throw error
  }
}

/** A network share may say only here that the disk is full. */
async function flush(file: FileHandle): Promise<void> {
  await file.sync().catch((error) => {
    const cannotFlush = ['EINVAL', 'ENOTSUP'].includes(codeOf(error) ?? '')
    if (!cannotFlush) throw error
  })
}

/** Only one program can make a file that isn't there; what it makes is replaced at once. */
async function reserve(place: string): Promise<void> {
  await (await open(place, 'wx')).close()
}
