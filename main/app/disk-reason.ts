import { existsSync, mkdirSync, rmdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { messageOf } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { codeOf } from './refusal'
import { t } from './translation'

/** Why something could not be written, in the user's language as far as we know the reason. */
export function diskReason(error: unknown): string {
  switch (isUsedUpQuota(error) ? 'EDQUOT' : codeOf(error)) {
    case 'ENOSPC':
      return t('erro.disco.cheio')
    case 'EDQUOT':
      return t('erro.disco.cota')
    case 'EIO':
      return t('erro.disco.falha')
    case 'EROFS':
      return t('erro.disco.so_leitura')
    case 'EACCES':
    case 'EPERM':
      return t('erro.disco.sem_permissao')
    case 'ENOENT': {
      const { path, syscall } = error as NodeJS.ErrnoException
      if (!path) return messageOf(error)
      const missing = outermostMissing(path)
      const hidden = syscall === 'mkdir' ? whyNotMade(missing) : null
      return hidden ? diskReason(hidden) : t('erro.disco.sumiu', { caminho: missing })
    }
    default:
      return messageOf(error)
  }
}

/** On Linux Node.js has no name for it: its synchronous functions give one code, the others another. */
function isUsedUpQuota(error: unknown): boolean {
  return isRecord(error) && error.errno === -122
}

/** Node.js answers ENOENT for whatever keeps it from making a folder with its parents, such as a quota. */
function whyNotMade(folder: string): unknown {
  try {
    mkdirSync(folder)
    rmdirSync(folder)
    return null
  } catch (error) {
    // EEXIST: a link that leads nowhere.
    return ['ENOENT', 'EEXIST'].includes(codeOf(error) ?? '') ? null : error
  }
}

/** The system names the file that was to be written, also when its folder or the whole disk is gone. */
function outermostMissing(path: string): string {
  const folder = dirname(path)
  return folder === path || existsSync(folder) ? path : outermostMissing(folder)
}
