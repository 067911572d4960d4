import type { TextKey } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { codeOf } from './refusal'
import { t } from './translation'

const REASONS = new Map<string | undefined, TextKey>([
  ['ENOENT', 'erro.arquivo.ausente'],
  ['EACCES', 'erro.arquivo.sem_permissao'],
  ['EPERM', 'erro.arquivo.sem_permissao'],
  ['EISDIR', 'erro.arquivo.e_pasta'],
  ['ENOTDIR', 'erro.arquivo.nao_e_pasta'],
  ['EMFILE', 'erro.arquivo.abertos_demais'],
  ['ENFILE', 'erro.arquivo.abertos_demais'],
])

/** Why a file could not be read, in the user's language as far as the system's own words are known. */
export function fileReasonOf(error: unknown): string {
  const bySystem = error instanceof Error && 'syscall' in error
  const reason = bySystem && REASONS.get(codeOf(error))
  return reason ? t(reason) : messageOf(error)
}
