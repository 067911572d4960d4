import { stat } from 'node:fs/promises'
import { basename, extname, isAbsolute, resolve } from 'node:path'
import { Refusal, t } from '../../app'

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
    throw new Refusal('BAD_PATH', t('erro.nifti.caminho_vazio'))
  }
  if (path.includes('\0')) {
    throw new Refusal('BAD_PATH', t('erro.nifti.caminho_caracteres'))
  }
  if (!isAbsolute(path)) {
    throw new Refusal('BAD_PATH', t('erro.nifti.caminho_relativo'))
  }
  return resolve(path)
}

/** Finds the other half of a `.hdr`/`.img` pair; any other name is a single file. */
export async function resolvePair(path: string): Promise<NiftiFilePair> {
  const { base, extension } = separarExtensao(path)
  if (extension === '.hdr') {
    const imagePath = await firstExisting(base, IMAGE_ENDINGS)
    if (imagePath) return { headerPath: path, imagePath, twoFileLayout: true }
    throw new Refusal('MISSING_IMG', t('erro.nifti.sem_img', { nome: basename(path) }))
  }
  if (extension === '.img') {
    const headerPath = await firstExisting(base, HEADER_ENDINGS)
    if (headerPath) return { headerPath, imagePath: path, twoFileLayout: true }
    throw new Refusal('MISSING_HDR', t('erro.nifti.sem_hdr', { nome: basename(path) }))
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
