/*
 * Turns the first bytes of a volume's header into a description of its size, place, units and
 * timing, without loading the voxels. The path is resolved to the file that carries the header, a
 * short head of it is read and parsed, and the geometry helpers derive the rest. One affine serves
 * the voxel sizes, the orientation and the result itself, so these three can't contradict each
 * other.
 */
import { basename } from 'node:path'
import type { NiftiStructure } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { envelope } from '../../app'
import { readHeadMaybeGzipped } from './bytes'
import { datatypeName } from './datatypes'
import {
  buildAffine,
  dimsFromHeader,
  frameInterval,
  orientationFromAffine,
  spatialUnit,
  temporalUnit,
  voxelSizes,
} from './geometry'
import { NIFTI2_HEADER_SIZE, parseHeader } from './header'
import { normalizeInputPath, resolvePair } from './pair'
import { readingFailed } from './source-texts'

/** What the header alone tells: cheap even for a compressed volume of many gigabytes. */
export function readNiftiStructure(path: string): Promise<IpcResult<NiftiStructure>> {
  return envelope(async () => {
    const { headerPath } = await resolvePair(normalizeInputPath(path))
    // The larger NIfTI-2 size is asked for because the version is known only once the bytes are
    // parsed.
    const head = await readHeadMaybeGzipped(headerPath, NIFTI2_HEADER_SIZE)
    const header = parseHeader(head, basename(headerPath))
    const { nx, ny, nz, frames } = dimsFromHeader(header)
    const affine = buildAffine(header)
    return {
      dims: [nx, ny, nz],
      timePoints: frames,
      pixDims: voxelSizes(affine),
      datatypeName: datatypeName(header.datatypeCode),
      unit: spatialUnit(header.xyztUnits) === 'desconhecida' ? '' : 'mm',
      tr: frameInterval(header),
      timeUnit: temporalUnit(header.xyztUnits),
      orientation: orientationFromAffine(affine),
      affine,
      qformCode: header.qformCode,
      sformCode: header.sformCode,
    }
  }, readingFailed)
}
