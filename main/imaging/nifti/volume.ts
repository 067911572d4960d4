/*
 * Answers three requests on a loaded volume: the first frame with its header and statistics, any
 * later frame, and one voxel's values over time. Each normalizes the path, takes header, geometry
 * and image bytes from `loadEntry`, and computes its answer from those bytes. What can be refused
 * is thrown as a `Refusal` inside `envelope`, which turns the outcome into a result, so callers
 * get no exception for it.
 */
import { basename } from 'node:path'
import type { NiftiFrame, StoredVolume, VoxelSeries, VoxelSeriesRequest } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { scalingOf } from '../../../shared/samples'
import { envelope, numero, pause, Refusal, t, tn } from '../../app'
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
    // Gives the frame in its stored type where that is possible, otherwise nothing, and then frame
    // 0 is converted to floats.
    const stored = firstFrameInPlace(imageBytes, header, geometry)
    const data = stored ?? (await extractVolumeAsFloat32(imageBytes, header, geometry, 0))
    // Stored numbers are still unscaled, so their statistics need the slope and intercept; the
    // converted floats are measured as they are.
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
    // Checked before loading, so that a senseless index costs no file read. The upper limit has to
    // wait for the geometry.
    if (!Number.isInteger(index) || index < 0) {
      throw new Refusal('BAD_INDEX', t('erro.nifti.indice_invalido'))
    }
    const { header, geometry, imageBytes } = await loadEntry(filePath)
    const total = geometry.totalVolumes
    if (index >= total) {
      const values = { indice: index, ultimo: total - 1 }
      throw new Refusal('BAD_INDEX', tn('erro.nifti.indice_fora', total, values))
    }
    return { data: await extractVolumeAsFloat32(imageBytes, header, geometry, index) }
  }, readingFailed)
}

/** The values of one voxel across the frames of a 4-D file. */
export function readVoxelSeries(request: VoxelSeriesRequest): Promise<IpcResult<VoxelSeries>> {
  return envelope(async () => {
    // The declared type isn't relied on at run time; null needs its own test because its `typeof`
    // is "object" too.
    if (typeof request !== 'object' || request === null) {
      throw new Refusal('BAD_ARGS', t('erro.nifti.sem_coordenadas'))
    }
    const filePath = normalizeInputPath(request.path)
    const { header, geometry, imageBytes } = await loadEntry(filePath)
    const { nx, ny, nz, voxelsPerVolume, totalVolumes, bytesPerVoxel, dataOffset } = geometry
    if (totalVolumes === 1) {
      const values = { nome: basename(filePath), forma: `${nx}×${ny}×${nz}` }
      throw new Refusal('NOT_4D', t('erro.nifti.nao_e_serie', values))
    }
    // Refused before the loop, which would otherwise gather one number per declared frame.
    if (totalVolumes > MAX_SERIES_LENGTH) {
      const [n, limite] = [totalVolumes, MAX_SERIES_LENGTH].map(numero) as [string, string]
      throw new Refusal('TOO_LARGE', t('erro.nifti.serie_longa', { nome: basename(filePath), n, limite }))
    }
    const x = requireVoxelIndex(request.x, 'x', nx)
    const y = requireVoxelIndex(request.y, 'y', ny)
    const z = requireVoxelIndex(request.z, 'z', nz)
    // x runs fastest, then y, then z. With nx = 2, ny = 1 and 8-byte voxels, x = 1 starts 8 bytes
    // into the data, and its next frame lies 16 bytes further on.
    const first = dataOffset + (x + y * nx + z * nx * ny) * bytesPerVoxel
    const frameBytes = voxelsPerVolume * bytesPerVoxel
    const values: number[] = []
    for (let frame = 0; frame < totalVolumes; frame++) {
      values.push(readScalarAt(imageBytes, header, first + frame * frameBytes))
      // Offers a pause at frames 0, 1024, 2048 and so on, so that a long series doesn't hold up
      // the process.
      if (frame % 1024 === 0) await pause.ifDue()
    }
    return { values, tr: frameInterval(header) }
  }, readingFailed)
}

/**
 * Returns the coordinate if it is a whole number from 0 to `size - 1`. The limit matters for the
 * offset: x = nx would silently read the first voxel of the next row.
 */
function requireVoxelIndex(value: unknown, axis: string, size: number): number {
  if (!Number.isInteger(value)) {
    throw new Refusal('BAD_INDEX', t('erro.nifti.coordenada_invalida', { eixo: axis }))
  }
  const index = value as number
  if (index < 0 || index >= size) {
    const values = { eixo: axis, valor: index, ultimo: size - 1 }
    throw new Refusal('BAD_INDEX', t('erro.nifti.coordenada_fora', values))
  }
  return index
}
