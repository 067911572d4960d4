import type { IpcResult } from '../../../shared/result'
import type { PackageStatus, UpdateCheckResult } from '../../../shared/runtimes'
import { indisponivel } from '../../app'

export async function listPackages(): Promise<IpcResult<PackageStatus[]>> {
  return indisponivel()
}

export async function checkUpdates(_force = false): Promise<IpcResult<UpdateCheckResult>> {
  return indisponivel()
}
