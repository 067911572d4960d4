import { messageOf } from '../../shared/result'
import { codeOf } from './refusal'
import { t } from './translation'

/** Why something could not be written, in the user's language as far as we know the reason. */
export function diskReason(error: unknown): string {
  switch (codeOf(error)) {
    case 'ENOSPC':
    case 'EDQUOT':
      return t('erro.disco.cheio')
    case 'EROFS':
      return t('erro.disco.so_leitura')
    case 'EACCES':
    case 'EPERM':
      return t('erro.disco.sem_permissao')
    case 'ENOENT': {
      const { path: caminho } = error as NodeJS.ErrnoException
      return caminho ? t('erro.disco.sumiu', { caminho }) : messageOf(error)
    }
    default:
      return messageOf(error)
  }
}
