import { basename } from 'node:path'
import type { NiftiFrame, NiftiVolume, VoxelSeries, VoxelSeriesRequest } from '../../../shared/imaging'
import { type IpcResult, success } from '../../../shared/result'
import { pause } from '../../app'
import { NiftiError, toFailure } from './errors'
import { buildHeaderInfo, frameInterval } from './geometry'
import { normalizeInputPath } from './pair'
import { extractVolumeAsFloat32, readScalarAt } from './samples'
import { loadEntry } from './source'
import { computeStats } from './stats'

/** Files of other shapes, such as connectivity matrices, may declare hundreds of millions of frames. */
const MAX_SERIES_LENGTH = 1_000_000

export async function readNifti(path: string): Promise<IpcResult<NiftiVolume>> {
  try {
    const filePath = normalizeInputPath(path)
    const { header, geometry, imageBytes } = await loadEntry(filePath)
    const data = await extractVolumeAsFloat32(imageBytes, header, geometry, 0)
    return success({
      filePath,
      header: buildHeaderInfo(header, geometry),
      stats: await computeStats(data),
      dims: [geometry.nx, geometry.ny, geometry.nz],
      timePoints: geometry.totalVolumes,
      data,
    })
  } catch (error) {
    return toFailure(error)
  }
}

export async function readNiftiVolumeAt(path: string, index: number): Promise<IpcResult<NiftiFrame>> {
  try {
    const filePath = normalizeInputPath(path)
    if (!Number.isInteger(index) || index < 0) {
      throw new NiftiError(
        'BAD_INDEX',
        'Índice temporal inválido: informe um número inteiro maior ou igual a zero.',
      )
    }
    const { header, geometry, imageBytes } = await loadEntry(filePath)
    const total = geometry.totalVolumes
    if (index >= total) {
      const unit = total === 1 ? 'ponto temporal' : 'pontos temporais'
      throw new NiftiError(
        'BAD_INDEX',
        `Índice temporal ${index} fora da faixa: este volume tem ${total} ${unit} (0 a ${total - 1}).`,
      )
    }
    return success({ data: await extractVolumeAsFloat32(imageBytes, header, geometry, index) })
  } catch (error) {
    return toFailure(error)
  }
}

/** The values of one voxel across the frames of a 4-D file. */
export async function readVoxelSeries(request: VoxelSeriesRequest): Promise<IpcResult<VoxelSeries>> {
  try {
    if (typeof request !== 'object' || request === null) {
      throw new NiftiError('BAD_ARGS', 'Parâmetros inválidos: informe o arquivo e as coordenadas do voxel.')
    }
    const filePath = normalizeInputPath(request.path)
    const { header, geometry, imageBytes } = await loadEntry(filePath)
    const { nx, ny, nz, voxelsPerVolume, totalVolumes, bytesPerVoxel, dataOffset } = geometry
    if (totalVolumes === 1) {
      throw new NiftiError(
        'NOT_4D',
        `"${basename(filePath)}" é um volume 3D (${nx}×${ny}×${nz}) e não possui série temporal. A curva de sinal por voxel só existe em volumes 4D, como fMRI ou PET dinâmico.`,
      )
    }
    if (totalVolumes > MAX_SERIES_LENGTH) {
      throw new NiftiError(
        'TOO_LARGE',
        `"${basename(filePath)}" tem ${totalVolumes.toLocaleString('pt-BR')} pontos temporais, mais do que a curva de sinal por voxel aceita (${MAX_SERIES_LENGTH.toLocaleString('pt-BR')}).`,
      )
    }
    const x = requireVoxelIndex(request.x, 'x', nx)
    const y = requireVoxelIndex(request.y, 'y', ny)
    const z = requireVoxelIndex(request.z, 'z', nz)
    const first = dataOffset + (x + y * nx + z * nx * ny) * bytesPerVoxel
    const frameBytes = voxelsPerVolume * bytesPerVoxel
    const values: number[] = []
    for (let frame = 0; frame < totalVolumes; frame++) {
      values.push(readScalarAt(imageBytes, header, first + frame * frameBytes))
      if (frame % 1024 === 0) await pause.ifDue()
    }
    return success({ values, tr: frameInterval(header) })
  } catch (error) {
    return toFailure(error)
  }
}

function requireVoxelIndex(value: unknown, axis: string, size: number): number {
  if (!Number.isInteger(value)) {
    throw new NiftiError('BAD_INDEX', `Coordenada ${axis} inválida: informe um número inteiro de voxel.`)
  }
  const index = value as number
  if (index < 0 || index >= size) {
    throw new NiftiError(
      'BAD_INDEX',
      `Coordenada ${axis} = ${index} está fora do volume: os valores válidos vão de 0 a ${size - 1}.`,
    )
  }
  return index
}
