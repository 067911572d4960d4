import type { NiftiVolume, Triple } from '../../../../shared/imaging'
import { createVolumeView, type VolumeView } from '../view'

interface Sample {
  filePath?: string
  dims?: Triple
  pixDims?: Triple
  data?: Float32Array
  orientation?: [string, string, string]
  /** Of the first voxel, in millimetres. */
  origin?: Triple
  stats?: { min: number; max: number } & Partial<NiftiVolume['stats']>
  /** 0: the file doesn't say how the body lies in it. */
  sformCode?: number
  timePoints?: number
}

/** A volume made up for tests, whose axes run along the body's. */
export function sampleVolume({
  filePath = '/d/t1.nii.gz',
  dims = [4, 5, 6],
  pixDims = [1, 1, 1],
  data = new Float32Array(dims[0] * dims[1] * dims[2]),
  orientation = ['R', 'A', 'S'],
  origin = [0, 0, 0],
  stats = { min: 0, max: 8 },
  sformCode = 1,
  timePoints = 1,
}: Sample = {}): NiftiVolume {
  const affine = [0, 1, 2].map((row) => {
    const cells: number[] = [0, 0, 0, origin[row]!]
    cells[row] = 'RAS'.includes(orientation[row]!) ? pixDims[row]! : -pixDims[row]!
    return cells
  })
  const place = { orientation, affine: [...affine, [0, 0, 0, 1]], qformCode: 0, sformCode }
  const header = { pixDims: [...pixDims, 0], ...place }
  return { filePath, dims, timePoints, header, stats, data } as unknown as NiftiVolume
}

export function sampleView(sample?: Sample, original?: string): VolumeView {
  const options = { colormap: 'grayscale', interpolate: true, showCrosshair: true } as const
  return createVolumeView(sampleVolume(sample), options, new AbortController().signal, original)
}
