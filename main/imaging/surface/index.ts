import type { SurfaceMesh, SurfaceOverlay, SurfaceOverlayRequest } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { indisponivel } from '../../app'

export async function readSurface(_path: string): Promise<IpcResult<SurfaceMesh>> {
  return indisponivel()
}

export async function readSurfaceOverlay(
  _request: SurfaceOverlayRequest,
): Promise<IpcResult<SurfaceOverlay>> {
  return indisponivel()
}
