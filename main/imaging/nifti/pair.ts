import { stat } from 'node:fs/promises'
import { basename, extname, isAbsolute, resolve } from 'node:path'
import { Refusal } from '../../app'

export interface NiftiFilePair {
  headerPath: string
  /** The same path as the header's for a single file. */
  imagePath: string
  /** The name made the source a `.hdr`/`.img` pair. */
  twoFileLayout: boolean
}

export const HEADER_ENDINGS = ['.hdr', '.hdr.gz', '.HDR', '.HDR.gz']
export const IMAGE_ENDINGS = ['.img', '.img.gz', '.IMG', '.IMG.gz']

export function normalizeInputPath(path: unknown): string {
  if (typeof path !== 'string' || !path.trim()) {
    throw new Refusal('BAD_PATH', 'Caminho de arquivo inválido: informe o caminho completo do volume NIfTI.')
  }
  if (path.includes('\0')) {
    throw new Refusal('BAD_PATH', 'Caminho de arquivo inválido: caracteres não permitidos.')
  }
  if (!isAbsolute(path)) {
    throw new Refusal('BAD_PATH', 'Caminho de arquivo inválido: é necessário um caminho absoluto.')
  }
  return resolve(path)
}

/** Finds the other half of a `.hdr`/`.img` pair; any other name is a single file. */
export async function resolvePair(path: string): Promise<NiftiFilePair> {
  const { base, extension } = separarExtensao(path)
  const together = 'No formato NIfTI de dois arquivos, o .hdr e o .img precisam estar juntos.'
  if (extension === '.hdr') {
    const imagePath = await firstExisting(base, IMAGE_ENDINGS)
    if (imagePath) return { headerPath: path, imagePath, twoFileLayout: true }
    throw new Refusal(
      'MISSING_IMG',
      `O arquivo de dados (.img) correspondente a "${basename(path)}" não foi encontrado na mesma pasta. ${together}`,
    )
  }
  if (extension === '.img') {
    const headerPath = await firstExisting(base, HEADER_ENDINGS)
    if (headerPath) return { headerPath, imagePath: path, twoFileLayout: true }
    throw new Refusal(
      'MISSING_HDR',
      `O arquivo de cabeçalho (.hdr) correspondente a "${basename(path)}" não foi encontrado na mesma pasta. ${together}`,
    )
  }
  return { headerPath: path, imagePath: path, twoFileLayout: false }
}

/** The last extension before a final ".gz", in lower case, and the path up to it in its own letter case. */
export function separarExtensao(path: string): { base: string; extension: string; gzipped: boolean } {
  const gzipped = /\.gz$/i.test(path)
  const plain = gzipped ? path.slice(0, -3) : path
  const extension = extname(plain)
  return {
    base: plain.slice(0, plain.length - extension.length),
    extension: extension.toLowerCase(),
    gzipped,
  }
}

export async function firstExisting(base: string, endings: string[]): Promise<string | null> {
  for (const ending of endings) {
    const candidate = base + ending
    const found = await stat(candidate).catch(() => null)
    if (found?.isFile()) return candidate
  }
  return null
}
