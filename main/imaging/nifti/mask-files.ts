import { type FileHandle, lstat, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGzip } from 'node:zlib'
import { codeOf, diskReason, Refusal, realPlace, replaceFile, t } from '../../app'
import { firstExisting, HEADER_ENDINGS, IMAGE_ENDINGS, separarExtensao } from './pair'
import type { SourceTexts } from './source-texts'

const FOLDS_LETTER_CASE = process.platform === 'win32' || process.platform === 'darwin'

/** Small enough that other file work gets its turn in the thread pool. */
export const STEP_BYTES = 1024 * 1024

export const SOURCE_TEXTS: SourceTexts = {
  missing: (caminho) => t('erro.mascara.volume_ausente', { caminho }),
  refused: (caminho) => t('erro.mascara.volume_sem_permissao', { caminho }),
  inaccessible: (caminho) => t('erro.mascara.volume_inacessivel', { caminho }),
  unreadable: (caminho) => t('erro.mascara.volume_ilegivel', { caminho }),
  notAFile: (nome) => t('erro.mascara.volume_nao_e_arquivo', { nome }),
  empty: (nome) => t('erro.mascara.volume_vazio', { nome }),
  headNotInflated: (detalhe) => t('erro.mascara.volume_compactado', { detalhe }),
  noSignature: (nome) => t('erro.mascara.volume_sem_assinatura', { nome }),
  wrongMagic: (nome, magic, esperado) => t('erro.mascara.volume_magic', { nome, magic, esperado }),
  badDimensionCount: (nome, n) => t('erro.mascara.volume_n_dimensoes', { nome, n }),
}

/** The file with the source's header, and the files that no mask may replace. */
export async function resolverOrigem(
  sourcePath: string,
): Promise<{ headerPath: string; protectedPaths: string[] }> {
  const { base, extension } = separarExtensao(sourcePath)
  if (extension === '.img') {
    const headerPath = await firstExisting(base, HEADER_ENDINGS)
    if (headerPath) return { headerPath, protectedPaths: [sourcePath, headerPath] }
    throw new Refusal('MISSING_HDR', t('erro.mascara.volume_sem_hdr', { nome: basename(sourcePath) }))
  }
  const imagePath = extension === '.hdr' ? await firstExisting(base, IMAGE_ENDINGS) : null
  return { headerPath: sourcePath, protectedPaths: imagePath ? [sourcePath, imagePath] : [sourcePath] }
}

/** Answers whether the file is to be compressed. */
export async function validarDestino(destination: string, protectedPaths: string[]): Promise<boolean> {
  const { extension, gzipped } = separarExtensao(destination)
  if (extension !== '.nii') {
    throw new Refusal('BAD_EXT', t('erro.mascara.extensao', { nome: basename(destination) }))
  }
  for (const protectedPath of protectedPaths) {
    if (!(await mesmoArquivo(destination, protectedPath))) continue
    const { base } = separarExtensao(protectedPath)
    const values = { nome: basename(protectedPath), sugestao: `${basename(base)}_mascara.nii.gz` }
    throw new Refusal('DEST_IS_SOURCE', t('erro.mascara.sobre_a_origem', values))
  }
  return gzipped
}

/** Whether two paths lead to one file: by the same name, a link, a linked folder or a second name. */
async function mesmoArquivo(a: string, b: string): Promise<boolean> {
  if (placeOf(a) === placeOf(b)) return true
  const [one, other] = await Promise.all([a, b].map((path) => stat(path, { bigint: true }).catch(() => null)))
  // Some file systems give their files no identities.
  return !!one?.ino && one.ino === other?.ino && one.dev === other.dev
}

/** By destination: the write that the next one waits for. */
const lastWrites = new Map<string, Promise<unknown>>()

/** Writes to one file take place in the order they were asked for, so that the last one stays. */
export async function inTurn<T>(destination: string, write: () => Promise<T>): Promise<T> {
  const key = placeOf(destination)
  const written = (lastWrites.get(key) ?? Promise.resolve()).then(write)
  const settled = written.catch(() => {})
  lastWrites.set(key, settled)
  try {
    return await written
  } finally {
    if (lastWrites.get(key) === settled) lastWrites.delete(key)
  }
}

/** The same for all roads to a file, such as a link or a linked folder. */
function placeOf(path: string): string {
  const place = realPlace(path) ?? path
  return FOLDS_LETTER_CASE ? place.toLowerCase() : place
}

/** A link counts, whatever it leads to; so does what can't be looked at. */
export async function refuseExisting(destination: string): Promise<void> {
  const missing = await lstat(destination).then(
    () => false,
    (error) => codeOf(error) === 'ENOENT',
  )
  if (!missing) throw alreadyExists(destination)
}

function alreadyExists(destination: string): Refusal {
  return new Refusal('EEXIST', t('erro.mascara.ja_existe', { nome: basename(destination) }))
}

/**
 * Puts the whole file in place in one step and answers its size.
 * @param onlyNew Whether a file of that name stays and this one is refused.
 */
export async function gravarAtomico(
  destination: string,
  header: Uint8Array,
  labels: Iterable<Uint8Array>,
  compress: boolean,
  onlyNew: boolean,
): Promise<number> {
  const place = realPlace(destination) ?? destination
  const folder = dirname(place)
  const found = await stat(folder).catch(() => null)
  if (!found?.isDirectory()) {
    throw new Refusal('BAD_DEST_DIR', t('erro.mascara.sem_pasta', { pasta: folder }))
  }
  try {
    return await replaceFile(
      place,
      (file) => {
        const write = (pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>) => writeAll(file, pieces)
        if (!compress) return write(pieces(header, labels))
        return pipeline(pieces(header, labels), createGzip({ chunkSize: STEP_BYTES }), write)
      },
      { onlyNew },
    )
  } catch (error) {
    throw writeError(error, destination)
  }
}

function* pieces(header: Uint8Array, labels: Iterable<Uint8Array>): Generator<Uint8Array> {
  yield header
  yield* labels
}

async function writeAll(
  file: FileHandle,
  pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
): Promise<void> {
  for await (const piece of pieces) await file.writeFile(piece)
}

function writeError(error: unknown, destination: string): Refusal {
  const code = codeOf(error) ?? ''
  if (code === 'EEXIST') return alreadyExists(destination)
  if (['EACCES', 'EPERM', 'EROFS'].includes(code)) {
    return new Refusal('EACCES', t('erro.mascara.sem_permissao', { caminho: destination }))
  }
  if (code === 'ENOSPC') {
    return new Refusal('ENOSPC', t('erro.mascara.sem_espaco', { pasta: dirname(destination) }))
  }
  const values = { caminho: destination, detalhe: diskReason(error) }
  return new Refusal('WRITE_FAILED', t('erro.mascara.nao_gravada', values))
}
