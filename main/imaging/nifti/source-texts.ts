import { basename } from 'node:path'
import { codeOf, fileReasonOf, Refusal, t } from '../../app'

/**
 * What can be wrong with a source file before its voxels matter, in the words of whoever reads it: the
 * viewer's reader and the mask writer give different advice.
 */
export interface SourceTexts {
  missing(path: string): string
  refused(path: string): string
  inaccessible(path: string): string
  unreadable(path: string): string
  notAFile(name: string): string
  empty(name: string): string
  headNotInflated(detail: string): string
  noSignature(name: string): string
  wrongMagic(name: string, magic: string, expected: string): string
  badDimensionCount(name: string, dim0: number): string
}

export const READER_TEXTS: SourceTexts = {
  missing: (caminho) => t('erro.nifti.ausente', { caminho }),
  refused: (caminho) => t('erro.nifti.sem_permissao', { caminho }),
  inaccessible: (caminho) => t('erro.nifti.inacessivel', { caminho }),
  unreadable: (caminho) => t('erro.nifti.ilegivel', { caminho }),
  notAFile: (nome) => t('erro.nifti.nao_e_arquivo', { nome }),
  empty: (nome) => t('erro.nifti.vazio', { nome }),
  headNotInflated: (detalhe) => t('erro.nifti.cabecalho_compactado', { detalhe }),
  noSignature: (nome) => t('erro.nifti.sem_assinatura', { nome }),
  wrongMagic: (nome, magic, esperado) => t('erro.nifti.magic', { nome, magic, esperado }),
  badDimensionCount: (nome, n) => t('erro.nifti.n_dimensoes', { nome, n }),
}

export function readingFailed(error: unknown): Refusal {
  return new Refusal('UNEXPECTED', t('erro.nifti.falhou', { detalhe: fileReasonOf(error) }))
}

/** The refusal for a failed look at a file (`STAT_FAILED`) or a failed reading (`READ_FAILED`). */
export function accessError(
  error: unknown,
  path: string,
  otherwise: 'STAT_FAILED' | 'READ_FAILED',
  texts: SourceTexts,
): Refusal {
  const code = codeOf(error)
  if (code === 'ENOENT') return new Refusal('ENOENT', texts.missing(path))
  if (code === 'EACCES' || code === 'EPERM') return new Refusal('EACCES', texts.refused(path))
  return otherwise === 'STAT_FAILED'
    ? new Refusal(otherwise, texts.inaccessible(path))
    : new Refusal(otherwise, texts.unreadable(path))
}

export function emptyError(path: string, texts: SourceTexts): Refusal {
  return new Refusal('EMPTY', texts.empty(basename(path)))
}
