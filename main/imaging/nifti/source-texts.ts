import { basename } from 'node:path'
import { messageOf } from '../../../shared/result'
import { codeOf, Refusal } from '../../app'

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
  missing: (path) => `Arquivo não encontrado: ${path}`,
  refused: (path) => `Sem permissão de leitura para: ${path}`,
  inaccessible: (path) => `Não foi possível acessar o arquivo: ${path}`,
  unreadable: (path) => `Não foi possível ler o arquivo: ${path}`,
  notAFile: (name) => `"${name}" não é um arquivo — selecione um volume NIfTI.`,
  empty: (name) => `O arquivo "${name}" está vazio.`,
  headNotInflated: (detail) => `Não foi possível descompactar o cabeçalho: ${detail}`,
  noSignature: (name) =>
    `"${name}" não é um arquivo NIfTI válido: o cabeçalho não tem a assinatura esperada (348 bytes para NIfTI-1 ou 540 para NIfTI-2).`,
  wrongMagic: (name, magic, expected) =>
    `"${name}" não é um arquivo NIfTI: o campo "magic" traz "${magic}" em vez de ${expected}. Arquivos Analyze 7.5 antigos ainda não são suportados.`,
  badDimensionCount: (name, dim0) =>
    `"${name}" declara ${dim0} dimensões, valor fora da faixa válida (1 a 7) do formato NIfTI.`,
}

export function readingFailed(error: unknown): Refusal {
  return new Refusal('UNEXPECTED', `Falha ao ler o arquivo NIfTI: ${messageOf(error)}`)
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
