import type { DicomFrame } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { indisponivel } from '../../app'

export { scanDicom } from './scan'

export async function readDicomFrame(_path: string, _frame: number): Promise<IpcResult<DicomFrame>> {
  return indisponivel()
}
