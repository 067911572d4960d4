import { basename } from 'node:path'
import type { NiftiFrame, StoredVolume, VoxelSeries, VoxelSeriesRequest } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { scalingOf } from '../../../shared/samples'
import { envelope, pause, Refusal } from '../../app'
import { buildHeaderInfo, frameInterval } from './geometry'
import { normalizeInputPath } from './pair'
import { extractVolumeAsFloat32, firstFrameInPlace, readScalarAt } from './samples'
import { loadEntry } from './source'
import { readingFailed } from './source-texts'
import { computeStats, computeStatsOfSmall } from './stats'

/** Files of other shapes, such as connectivity matrices, may declare hundreds of millions of frames. */
const MAX_SERIES_LENGTH = 1_000_000

/** Small numbers are answered as they are stored: `withFloats` makes floats of them, in the page. */
export function readNifti(path: string): Promise<IpcResult<StoredVolume>> {
  return envelope(async () => {
    const filePath = normalizeInputPath(path)
    const { header, geometry, imageBytes } = await loadEntry(filePath)
    const stored = firstFrameInPlace(imageBytes, header, geometry)
    const data = stored ?? (await extractVolumeAsFloat32(imageBytes, header, geometry, 0))
    return {
      filePath,
      header: buildHeaderInfo(header, geometry),
      stats: stored
        ? await computeStatsOfSmall(stored, scalingOf(header.sclSlope, header.sclInter))
        : await computeStats(data as Float32Array),
      dims: [geometry.nx, geometry.ny, geometry.nz],
      timePoints: geometry.totalVolumes,
      data,
    }
  }, readingFailed)
}

export function readNiftiVolumeAt(path: string, index: number): Promise<IpcResult<NiftiFrame>> {
  return envelope(async () => {
    const filePath = normalizeInputPath(path)
    if (!Number.isInteger(index) || index < 0) {
      throw new Refusal(
        'BAD_INDEX',
        'Índice temporal inválido: informe um número inteiro maior ou igual a zero.',
      )
    }
    const { header, geometry, imageBytes } = await loadEntry(filePath)
    const total = geometry.totalVolumes
    if (index >= total) {
      const unit = total === 1 ? 'ponto temporal' : 'pontos temporais'
      throw new Refusal(
        'BAD_INDEX',
        `Índice temporal ${index} fora da faixa: este volume tem ${total} ${unit} (0 a ${total - 1}).`,
      )
    }
    return { data: await extractVolumeAsFloat32(imageBytes, header, geometry, index) }
  }, readingFailed)
}

/** The values of one voxel across the frames of a 4-D file. */
export function readVoxelSeries(request: VoxelSeriesRequest): Promise<IpcResult<VoxelSeries>> {
  return envelope(async () => {
    if (typeof request !== 'object' || request === null) {
      throw new Refusal('BAD_ARGS', 'Parâmetros inválidos: informe o arquivo e as coordenadas do voxel.')
    }
    const filePath = normalizeInputPath(request.path)
    const { header, geometry, imageBytes } = await loadEntry(filePath)
    const { nx, ny, nz, voxelsPerVolume, totalVolumes, bytesPerVoxel, dataOffset } = geometry
    if (totalVolumes === 1) {
      throw new Refusal(
        'NOT_4D',
        `"${basename(filePath)}" é um volume 3D (${nx}×${ny}×${nz}) e não possui série temporal. A curva de sinal por voxel só existe em volumes 4D, como fMRI ou PET dinâmico.`,
      )
    }
    if (totalVolumes > MAX_SERIES_LENGTH) {
      throw new Refusal(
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
    return { values, tr: frameInterval(header) }
  }, readingFailed)
}

function requireVoxelIndex(value: unknown, axis: string, size: number): number {
  if (!Number.isInteger(value)) {
    throw new Refusal('BAD_INDEX', `Coordenada ${axis} inválida: informe um número inteiro de voxel.`)
  }
  const index = value as number
  if (index < 0 || index >= size) {
    throw new Refusal(
      'BAD_INDEX',
      `Coordenada ${axis} = ${index} está fora do volume: os valores válidos vão de 0 a ${size - 1}.`,
    )
  }
  return index
}
