import type { Affine, NiftiHeaderInfo, Row4, Triple } from '../../../shared/imaging'
import { formatSize, Refusal, t } from '../../app'
import { bytesPerVoxelOrFail, datatypeName } from './datatypes'
import { NIFTI1_HEADER_SIZE, NIFTI2_HEADER_SIZE, type NiftiParsedHeader } from './header'

/** Where the voxels lie; frames follow one another without gaps. */
export interface NiftiGeometry {
  nx: number
  ny: number
  nz: number
  voxelsPerVolume: number
  totalVolumes: number
  bytesPerVoxel: number
  /** Of the first frame, within the image bytes. */
  dataOffset: number
}

const SPATIAL_UNITS = ['desconhecida', 'm', 'mm', 'µm']
/** Of each of them, in millimetres. */
const UNIT_MM = [1, 1000, 1, 0.001]
const TEMPORAL_UNITS = ['', 's', 'ms', 'µs', 'Hz', 'ppm', 'rad/s']

export function dimsFromHeader({ dim }: NiftiParsedHeader): {
  nx: number
  ny: number
  nz: number
  frames: number
} {
  const axes = dim[0]!
  const size = (axis: number) => (axis <= axes ? Math.max(1, dim[axis]!) : 1)
  const frames = [4, 5, 6, 7].reduce((product, axis) => product * size(axis), 1)
  return { nx: size(1), ny: size(2), nz: size(3), frames }
}

/** How much of the image bytes the voxels take, with what comes before them. */
export function bytesNeeded(header: NiftiParsedHeader, twoFileLayout: boolean): number {
  const { nx, ny, nz, frames } = dimsFromHeader(header)
  const voxels = nx * ny * nz * frames * bytesPerVoxelOrFail(header.datatypeCode)
  if (!twoFileLayout) return offsetInSingleFile(header) + voxels
  return Math.max(header.voxOffset, 0) + voxels
}

export function computeGeometry(
  header: NiftiParsedHeader,
  imageLength: number,
  twoFileLayout: boolean,
): NiftiGeometry {
  const { nx, ny, nz, frames } = dimsFromHeader(header)
  const bytesPerVoxel = bytesPerVoxelOrFail(header.datatypeCode)
  const voxelsPerVolume = nx * ny * nz
  const needed = voxelsPerVolume * frames * bytesPerVoxel
  const dataOffset = twoFileLayout
    ? offsetInImageFile(header, needed, imageLength)
    : offsetInSingleFile(header)
  if (dataOffset + needed > imageLength) {
    const available = Math.max(0, imageLength - dataOffset)
    const shape = [nx, ny, nz, ...(frames > 1 ? [frames] : [])].join('×')
    throw new Refusal(
      'TRUNCATED',
      t('erro.nifti.truncado', {
        esperado: formatSize(needed),
        forma: shape,
        tipo: datatypeName(header.datatypeCode),
        disponivel: formatSize(available),
      }),
    )
  }
  return { nx, ny, nz, voxelsPerVolume, totalVolumes: frames, bytesPerVoxel, dataOffset }
}

/** Some writers repeat the single file's offset in a pair, whose voxels begin at once. */
function offsetInImageFile({ voxOffset }: NiftiParsedHeader, needed: number, imageLength: number): number {
  return voxOffset > 0 && voxOffset + needed <= imageLength ? voxOffset : 0
}

function offsetInSingleFile({ voxOffset, version }: NiftiParsedHeader): number {
  if (Number.isNaN(voxOffset)) {
    throw new Error(t('erro.nifti.sem_inicio'))
  }
  const headerSize = version === 1 ? NIFTI1_HEADER_SIZE : NIFTI2_HEADER_SIZE
  const extensionFlag = 4
  return voxOffset < headerSize ? headerSize + extensionFlag : voxOffset
}

/** From voxels to millimetres, whatever the file's own unit is. */
export function buildAffine(header: NiftiParsedHeader): Affine {
  const unit = UNIT_MM[header.xyztUnits & 7] ?? 1
  const [x, y, z, last] = affineInUnits(header)
  const inMm = (row: Row4) => row.map((value) => value * unit) as Row4
  return unit === 1 ? [x, y, z, last] : [inMm(x), inMm(y), inMm(z), last]
}

/** The voxel-to-world matrix: sform, else qform, else the voxel sizes alone. */
function affineInUnits(header: NiftiParsedHeader): Affine {
  const { srow, pixdim } = header
  if (header.sformCode > 0 && srow.flat().some((value) => Number.isFinite(value) && value !== 0)) {
    return [srow[0] as Row4, srow[1] as Row4, srow[2] as Row4, [0, 0, 0, 1]]
  }
  if (header.qformCode > 0) return qformToAffine(header)
  return [
    [pixdim[1] || 1, 0, 0, 0],
    [0, pixdim[2] || 1, 0, 0],
    [0, 0, pixdim[3] || 1, 0],
    [0, 0, 0, 1],
  ]
}

function qformToAffine(header: NiftiParsedHeader): Affine {
  let { quaternB: b, quaternC: c, quaternD: d } = header
  const squares = b * b + c * c + d * d
  let a = 1 - squares
  if (a < 1e-7) {
    // A half turn, or rounding: the three values alone make the unit quaternion.
    const length = Math.sqrt(squares)
    b /= length
    c /= length
    d /= length
    a = 0
  } else {
    a = Math.sqrt(a)
  }
  const [qfac, x, y, z] = header.pixdim
  const dx = x || 1
  const dy = y || 1
  const dz = (z || 1) * (qfac! < 0 ? -1 : 1)
  return [
    [
      (a * a + b * b - c * c - d * d) * dx,
      2 * (b * c - a * d) * dy,
      2 * (b * d + a * c) * dz,
      header.qoffsetX,
    ],
    [
      2 * (b * c + a * d) * dx,
      (a * a + c * c - b * b - d * d) * dy,
      2 * (c * d - a * b) * dz,
      header.qoffsetY,
    ],
    [
      2 * (b * d - a * c) * dx,
      2 * (c * d + a * b) * dy,
      (a * a + d * d - c * c - b * b) * dz,
      header.qoffsetZ,
    ],
    [0, 0, 0, 1],
  ]
}

/**
 * The distance from one voxel to the next along each axis. The header has a field for it too, which some
 * programs forget when they resample; where the two disagree, the matrix is what places the voxels.
 */
export function voxelSizes(affine: Affine): Triple {
  const size = (axis: number) => Math.hypot(affine[0][axis]!, affine[1][axis]!, affine[2][axis]!)
  return [size(0), size(1), size(2)]
}

/** For each voxel axis, the side of the body toward which its index grows. */
export function orientationFromAffine(affine: Affine): [string, string, string] {
  const letters = [
    ['R', 'L'],
    ['A', 'P'],
    ['S', 'I'],
  ]
  const free = [0, 1, 2]
  const letterOf = (column: number): string => {
    let best = -1
    for (const row of free) {
      const size = Math.abs(affine[row]![column]!)
      if (Number.isFinite(size) && (best < 0 || size > Math.abs(affine[best]![column]!))) best = row
    }
    if (best < 0) best = free[0]!
    free.splice(free.indexOf(best), 1)
    return letters[best]![affine[best]![column]! < 0 ? 1 : 0]!
  }
  return [letterOf(0), letterOf(1), letterOf(2)]
}

export function spatialUnit(xyztUnits: number): string {
  return SPATIAL_UNITS[xyztUnits & 7] ?? 'desconhecida'
}

export function temporalUnit(xyztUnits: number): string {
  return TEMPORAL_UNITS[(xyztUnits & 56) >> 3] ?? ''
}

function unitsFromCode(xyztUnits: number): string {
  const temporal = temporalUnit(xyztUnits)
  return temporal ? `${spatialUnit(xyztUnits)} / ${temporal}` : spatialUnit(xyztUnits)
}

/** Between frames, in the file's time unit. */
export function frameInterval({ pixdim }: NiftiParsedHeader): number | null {
  const interval = pixdim[4]!
  return Number.isFinite(interval) && interval > 0 ? interval : null
}

export function buildHeaderInfo(header: NiftiParsedHeader, geometry: NiftiGeometry): NiftiHeaderInfo {
  const finite = (value: number) => (Number.isFinite(value) ? value : 0)
  const affine = buildAffine(header)
  const tr = header.dim[0]! >= 4 ? frameInterval(header) : null
  return {
    dims: [geometry.nx, geometry.ny, geometry.nz, geometry.totalVolumes],
    pixDims: [...voxelSizes(affine), header.pixdim[4] || 0],
    datatypeCode: header.datatypeCode,
    datatypeName: datatypeName(header.datatypeCode),
    units: unitsFromCode(header.xyztUnits),
    scl_slope: finite(header.sclSlope),
    scl_inter: finite(header.sclInter),
    calMin: finite(header.calMin),
    calMax: finite(header.calMax),
    description: header.description,
    qformCode: header.qformCode,
    sformCode: header.sformCode,
    affine,
    orientation: orientationFromAffine(affine),
    littleEndian: header.littleEndian,
    voxOffset: geometry.dataOffset,
    ...(header.intentName && { intentName: header.intentName }),
    ...(tr !== null && { tr }),
  }
}
