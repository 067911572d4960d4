import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { messageOf } from '../../shared/result'
import { codeOf } from './refusal'
import { t } from './translation'

/** Why something could not be written, in the user's language as far as we know the reason. */
export function diskReason(error: unknown): string {
  switch (codeOf(error)) {
    case 'ENOSPC':
      return t('erro.disco.cheio')
    case 'EDQUOT':
    // Node.js has no name for it on Linux.
    case 'Unknown system error -122':
      return t('erro.disco.cota')
    case 'EROFS':
      return t('erro.disco.so_leitura')
    case 'EACCES':
    case 'EPERM':
      return t('erro.disco.sem_permissao')
    case 'ENOENT': {
      const { path } = error as NodeJS.ErrnoException
      return path ? t('erro.disco.sumiu', { caminho: outermostMissing(path) }) : messageOf(error)
    }
    default:
      return messageOf(error)
  }
}

/** The system names the file that was to be written, also when its folder or the whole disk is gone. */
function outermostMissing(path: string): string {
  const folder = dirname(path)
  return folder === path || existsSync(folder) ? path : outermostMissing(folder)
}
