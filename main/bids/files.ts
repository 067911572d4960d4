import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { chmod, lstat, mkdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { codeOf, digestOf, diskReason, type FileDigest, Refusal, t } from '../app'

const CHUNK_BYTES = 1024 * 1024

/** Copies a file of any size. The copy has its name only when it holds what the source holds. */
export function copiar(source: string, target: string, overwrite: boolean): Promise<FileDigest> {
  return place(target, overwrite, async (partial) => {
    const hash = createHash('sha256')
    await pipeline(
      createReadStream(source, { highWaterMark: CHUNK_BYTES }),
      async function* (chunks) {
        for await (const chunk of chunks) {
          hash.update(chunk)
          yield chunk
        }
      },
      createWriteStream(partial, { flush: true }),
    )
    return hash.digest('hex')
  })
}

export function gravarTexto(
  target: string,
  text: string | Uint8Array,
  overwrite: boolean,
): Promise<FileDigest> {
  return place(target, overwrite, async (partial) => {
    await writeFile(partial, text, { flush: true })
    return createHash('sha256').update(text).digest('hex')
  })
}

export function jsonOf(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`
}

/** `write` answers the digest of what it was to write into the file that it is given. */
async function place(
  target: string,
  overwrite: boolean,
  write: (partial: string) => Promise<string>,
): Promise<FileDigest> {
  if (!overwrite) await refuseExisting(target)
  const partial = `${target}.part`
  try {
    await mkdir(dirname(target), { recursive: true })
    const intended = await write(partial)
    const written = await digestOf(partial)
    if (written.sha256 !== intended) {
      throw new Refusal('ECOPY', t('erro.dicombids.copia_divergente', { arquivo: basename(target) }))
    }
    const replaced = await stat(target).catch(() => null)
    // Some disks know no modes, and refuse.
    if (replaced) await chmod(partial, replaced.mode & 0o777).catch(() => {})
    await rename(partial, target)
    return written
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {})
    throw error instanceof Refusal ? error : writeFailure(target, error)
  }
}

export async function refuseExisting(target: string): Promise<void> {
  if (await exists(target)) {
    throw new Refusal('EEXIST', t('erro.dicombids.arquivo_existe', { arquivo: basename(target) }))
  }
}

/** A link counts whatever it leads to: in datasets kept with git-annex, files that are elsewhere are broken links. */
export function exists(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    (error) => codeOf(error) !== 'ENOENT',
  )
}

export function writeFailure(path: string, error: unknown): Refusal {
  const values = { arquivo: basename(path), detalhe: diskReason(error) }
  return new Refusal('EWRITE', t('erro.dicombids.gravar_falhou', values))
}
