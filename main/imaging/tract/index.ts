import type { TractInfo, Tractogram } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { indisponivel } from '../../app'

export async function tractInfo(_path: string): Promise<IpcResult<TractInfo>> {
  return indisponivel()
}

export async function tractLoad(_path: string, _step?: unknown): Promise<IpcResult<Tractogram>> {
  return indisponivel()
}
