import { failure, type IpcFailure } from '../../shared/result'
import { t } from './translation'

/** The answer of a capability that this build doesn't have. */
export function indisponivel(): IpcFailure {
  return failure('unavailable', t('estado.indisponivel'))
}
