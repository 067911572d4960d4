import type { DicomFrame, DicomSeries } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { indisponivel } from '../../app'

export async function scanDicom(_path: string): Promise<IpcResult<DicomSeries[]>> {
  return indisponivel()
}

export async function readDicomFrame(_path: string, _frame: number): Promise<IpcResult<DicomFrame>> {
  return indisponivel()
}
