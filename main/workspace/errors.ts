import { isAbsolute, resolve } from 'node:path'
import { failure, type IpcResult, success } from '../../shared/result'

const SENTENCES: Record<string, string> = {
  ENOENT: 'Arquivo ou pasta não encontrado.',
  EACCES: 'Sem permissão de acesso ao caminho informado.',
  EPERM: 'Sem permissão de acesso ao caminho informado.',
  EISDIR: 'O caminho informado é uma pasta, não um arquivo.',
  ENOTDIR: 'O caminho informado não é uma pasta.',
  EMFILE: 'Muitos arquivos abertos ao mesmo tempo. Tente novamente.',
  ENFILE: 'Muitos arquivos abertos ao mesmo tempo. Tente novamente.',
}

export function codeOf(error: unknown): string {
  return String((error as NodeJS.ErrnoException | null)?.code ?? '')
}

/** A file-system error as a sentence. */
export function messageOf(error: unknown): string {
  const code = codeOf(error)
  if (Object.hasOwn(SENTENCES, code)) return SENTENCES[code]!
  return error instanceof Error ? error.message : String(error)
}

export function validateAbsolutePath(value: unknown): IpcResult<string> {
  const invalid = (sentence: string) => failure('EINVAL', sentence)
  if (typeof value !== 'string') return invalid('Caminho inválido: era esperado um texto.')
  const path = value.trim()
  if (!path) return invalid('Caminho vazio.')
  if (path.includes('\0')) return invalid('Caminho inválido: contém caracteres proibidos.')
  if (!isAbsolute(path)) return invalid('Caminho inválido: informe um caminho absoluto.')
  return success(resolve(path))
}
