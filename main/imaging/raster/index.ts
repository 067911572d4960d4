import type { RasterPicture } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { indisponivel } from '../../app'

export async function readRaster(_path: string): Promise<IpcResult<RasterPicture>> {
  return indisponivel()
}
