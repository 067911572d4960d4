import type { NiftiOutline, SmallSamples, Triple } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { scalingOf } from '../../../shared/samples'
import { envelope, pause } from '../../app'
import { buildHeaderInfo } from './geometry'
import { normalizeInputPath } from './pair'
import { extractVolumeAsFloat32, firstFrameInPlace } from './samples'
import { loadEntry } from './source'
import { readingFailed } from './source-texts'

/** More than this share of the outermost voxels isn't zero: there is noise around the head. */
const FRACAO_CASCA_RUIDOSA = 0.02
const STEP = 1 << 20

/** A volume's place, and what of its first frame is filled. */
export function readNiftiOutline(path: string): Promise<IpcResult<NiftiOutline>> {
  return envelope(async () => {
    const { header, geometry, imageBytes } = await loadEntry(normalizeInputPath(path))
    const { pixDims, affine } = buildHeaderInfo(header, geometry)
    const dims: Triple = [geometry.nx, geometry.ny, geometry.nz]
    // Where nothing is added, zero is stored as zero.
    const isPlain = !scalingOf(header.sclSlope, header.sclInter)?.intercept
    const stored = isPlain ? firstFrameInPlace(imageBytes, header, geometry) : null
    const samples = stored ?? (await extractVolumeAsFloat32(imageBytes, header, geometry, 0))
    return {
      dims,
      pixDims: [pixDims[0], pixDims[1], pixDims[2]],
      affine,
      ...(await medirFundo(samples, dims)),
    }
  }, readingFailed)
}

type Samples = SmallSamples | Float32Array

/** How much of a volume isn't zero, and whether that holds for its outermost voxels too. */
export async function medirFundo(
  samples: Samples,
  [nx, ny, nz]: Triple,
): Promise<Pick<NiftiOutline, 'fracaoNaoNula' | 'fundoRuidoso'>> {
  let filled = 0
  for (let from = 0; from < samples.length; from += STEP) {
    filled += countFilled(samples.subarray(from, from + STEP))
    await pause.ifDue()
  }
  const slice = nx * ny
  // An edge belongs to two faces, and an axis of one voxel has both faces in one.
  const outermost =
    countFace(samples, 0, [ny, nx], [nx, 1]) +
    countFace(samples, (nz - 1) * slice, [ny, nx], [nx, 1]) +
    countFace(samples, 0, [nz, nx], [slice, 1]) +
    countFace(samples, (ny - 1) * nx, [nz, nx], [slice, 1]) +
    countFace(samples, 0, [nz, ny], [slice, nx]) +
    countFace(samples, nx - 1, [nz, ny], [slice, nx])
  return {
    fracaoNaoNula: filled / samples.length,
    fundoRuidoso: outermost / (2 * (nx * ny + nx * nz + ny * nz)) > FRACAO_CASCA_RUIDOSA,
  }
}

function countFilled(samples: Samples): number {
  let count = 0
  for (let i = 0; i < samples.length; i++) if (samples[i] !== 0) count++
  return count
}

function countFace(
  samples: Samples,
  start: number,
  [rows, columns]: [number, number],
  [rowStep, columnStep]: [number, number],
): number {
  let count = 0
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++)
      if (samples[start + row * rowStep + column * columnStep] !== 0) count++
  return count
}
