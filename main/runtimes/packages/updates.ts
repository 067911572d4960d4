import type { StartedJob } from '../../../shared/jobs'
import type { IpcResult } from '../../../shared/result'
import type { PackageUpdateRequest } from '../../../shared/runtimes'
import { indisponivel } from '../../app'

export async function updatePackages(_request: PackageUpdateRequest): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}
