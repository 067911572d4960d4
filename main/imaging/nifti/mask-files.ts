import { type FileHandle, lstat, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGzip } from 'node:zlib'
import { codeOf, diskReason, Refusal, realPlace, replaceFile } from '../../app'
import { firstExisting, HEADER_ENDINGS, IMAGE_ENDINGS, separarExtensao } from './pair'
import type { SourceTexts } from './source-texts'

const FOLDS_LETTER_CASE = process.platform === 'win32' || process.platform === 'darwin'

/** Small enough that other file work gets its turn in the thread pool. */
export const STEP_BYTES = 1024 * 1024

export const SOURCE_TEXTS: SourceTexts = {
  missing: (path) =>
    `O volume de origem não foi encontrado: ${path}. Reabra a imagem no visualizador antes de gravar a máscara.`,
  refused: (path) => `Sem permissão de leitura para o volume de origem: ${path}`,
  inaccessible: (path) => `Não foi possível acessar o volume de origem: ${path}`,
  unreadable: (path) => `Não foi possível ler o volume de origem: ${path}`,
  notAFile: (name) => `"${name}" não é um arquivo — selecione o volume NIfTI de origem.`,
  empty: (name) => `O volume de origem "${name}" está vazio.`,
  headNotInflated: (detail) =>
    `Não foi possível descompactar o cabeçalho do volume de origem: ${detail}. O arquivo .gz pode estar corrompido — abra o volume no visualizador para confirmar.`,
  noSignature: (name) =>
    `"${name}" não é um volume NIfTI válido: o cabeçalho não traz a assinatura esperada (348 bytes para NIfTI-1 ou 540 para NIfTI-2). Abra o volume no visualizador antes de segmentar.`,
  wrongMagic: (name, magic, expected) =>
    `"${name}" não é um volume NIfTI: o campo "magic" traz "${magic}" em vez de ${expected}. Arquivos Analyze 7.5 antigos não servem como origem da geometria.`,
  badDimensionCount: (name, dim0) =>
    `"${name}" declara ${dim0} dimensões, fora da faixa válida (1 a 7) do formato NIfTI.`,
}

/** The file with the source's header, and the files that no mask may replace. */
export async function resolverOrigem(
  sourcePath: string,
): Promise<{ headerPath: string; protectedPaths: string[] }> {
  const { base, extension } = separarExtensao(sourcePath)
  if (extension === '.img') {
    const headerPath = await firstExisting(base, HEADER_ENDINGS)
    if (headerPath) return { headerPath, protectedPaths: [sourcePath, headerPath] }
    throw new Refusal(
      'MISSING_HDR',
      `O arquivo de cabeçalho (.hdr) de "${basename(sourcePath)}" não foi encontrado na mesma pasta. No NIfTI de dois arquivos, o .hdr e o .img precisam estar juntos para que a geometria seja lida.`,
    )
  }
  const imagePath = extension === '.hdr' ? await firstExisting(base, IMAGE_ENDINGS) : null
  return { headerPath: sourcePath, protectedPaths: imagePath ? [sourcePath, imagePath] : [sourcePath] }
}

/** Answers whether the file is to be compressed. */
export async function validarDestino(destination: string, protectedPaths: string[]): Promise<boolean> {
  const { extension, gzipped } = separarExtensao(destination)
  if (extension !== '.nii') {
    throw new Refusal(
      'BAD_EXT',
      `O nome "${basename(destination)}" não serve para uma máscara NIfTI. Use a extensão .nii, ou .nii.gz para gravar comprimido.`,
    )
  }
  for (const protectedPath of protectedPaths) {
    if (!(await mesmoArquivo(destination, protectedPath))) continue
    const { base } = separarExtensao(protectedPath)
    throw new Refusal(
      'DEST_IS_SOURCE',
      `A máscara não pode ser gravada sobre o próprio volume de origem ("${basename(protectedPath)}"). Escolha outro nome de arquivo, por exemplo "${basename(base)}_mascara.nii.gz".`,
    )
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
export async function recusarExistente(destination: string): Promise<void> {
  const missing = await lstat(destination).then(
    () => false,
    (error) => codeOf(error) === 'ENOENT',
  )
  if (!missing) throw jaExiste(destination)
}

function jaExiste(destination: string): Refusal {
  return new Refusal(
    'EEXIST',
    `Já existe um arquivo com o nome "${basename(destination)}" nesta pasta. Ele não foi alterado: escolha outro nome.`,
  )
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
    throw new Refusal(
      'BAD_DEST_DIR',
      `A pasta de destino não existe: ${folder}. Escolha uma pasta existente para gravar a máscara.`,
    )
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
  if (code === 'EEXIST') return jaExiste(destination)
  if (['EACCES', 'EPERM', 'EROFS'].includes(code)) {
    return new Refusal(
      'EACCES',
      `Sem permissão para gravar em ${destination}. Escolha outra pasta, ou ajuste as permissões da atual.`,
    )
  }
  if (code === 'ENOSPC') {
    return new Refusal('ENOSPC', `Não há espaço em disco para gravar a máscara em ${dirname(destination)}.`)
  }
  return new Refusal(
    'WRITE_FAILED',
    `Não foi possível gravar a máscara em ${destination}: ${diskReason(error)}`,
  )
}
