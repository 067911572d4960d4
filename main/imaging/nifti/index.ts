import type {
  MaskWriteReply,
  NiftiFrame,
  NiftiVolume,
  VoxelSeries,
  VoxelSeriesRequest,
} from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { indisponivel } from '../../app'

export async function readNifti(_path: string): Promise<IpcResult<NiftiVolume>> {
  return indisponivel()
}

export async function readNiftiVolumeAt(_path: string, _index: number): Promise<IpcResult<NiftiFrame>> {
  return indisponivel()
}

export async function readVoxelSeries(_request: VoxelSeriesRequest): Promise<IpcResult<VoxelSeries>> {
  return indisponivel()
}

export async function writeMask(_request: unknown): Promise<IpcResult<MaskWriteReply>> {
  return indisponivel()
}
