import type { StartedJob } from '../../../shared/jobs'
import type { IpcResult } from '../../../shared/result'
import { indisponivel } from '../../app'

export async function runCompatibilityCheck(): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}
