import type { ENDINGS } from './files'

/** Rows of a 4 × 4 voxel-to-world matrix. */
export type Affine = [Row4, Row4, Row4, Row4]
export type Row4 = [number, number, number, number]
export type Triple = [number, number, number]

export interface NiftiHeaderInfo {
  /** x, y, z and frames. */
  dims: [number, number, number, number]
  pixDims: [number, number, number, number]
  datatypeCode: number
  datatypeName: string
  units: string
  scl_slope: number
  scl_inter: number
  calMin: number
  calMax: number
  description: string
  qformCode: number
  sformCode: number
  affine: Affine
  orientation: [string, string, string]
  littleEndian: boolean
  voxOffset: number
  intentName?: string
  /** In the file's time unit. */
  tr?: number
}

/** Over the finite values of one frame. */
export interface NiftiStats {
  min: number
  max: number
  mean: number
  std: number
  p2: number
  p98: number
  histogram: { bins: number[]; counts: number[] }
  nonZeroVoxels: number
  /** `min` or `max` lies so far from all other values that only `p2` and `p98` tell where there is something to see. */
  hasOutliers?: true
}

export interface NiftiVolume {
  filePath: string
  header: NiftiHeaderInfo
  stats: NiftiStats
  dims: Triple
  timePoints: number
  /** The first frame; x varies fastest, then y, then z. */
  data: Float32Array
}

/** Numbers so few that a table can count each. */
export type SmallSamples = Uint8Array | Int8Array | Int16Array | Uint16Array

/** On its way to the page: small numbers stay as the file stores them. */
export interface StoredVolume extends Omit<NiftiVolume, 'data'> {
  data: Float32Array | SmallSamples
}

export interface NiftiFrame {
  data: Float32Array
}

/** What tells whether a volume fits a model, without its voxels. */
export interface NiftiOutline {
  dims: Triple
  pixDims: Triple
  affine: Affine
  /** The share of the first frame's voxels that aren't zero. */
  fracaoNaoNula: number
  /** The outermost voxels aren't zero either, or too few of them are. */
  fundoRuidoso: boolean
}

/** What a volume's header alone tells. */
export interface NiftiStructure {
  dims: Triple
  timePoints: number
  /** 0 for a size that the header doesn't give. */
  pixDims: Triple
  datatypeName: string
  /** Of space; empty when unknown, like the unit of time. */
  unit: string
  tr: number | null
  timeUnit: string
  orientation: [string, string, string]
  affine: Affine
  qformCode: number
  sformCode: number
}

export interface VoxelSeriesRequest {
  path: string
  x: number
  y: number
  z: number
}

export interface VoxelSeries {
  values: number[]
  tr: number | null
}

export interface MaskWriteRequest {
  sourcePath: string
  destPath: string
  dims: Triple
  /** One label a voxel, x fastest. */
  data: Uint8Array
  /** For each label, from 0 to 255, the number that stands for it in the file; without this, the label itself. */
  valores?: number[]
  descricao?: string
  /** Refuses, with the code "EEXIST", to replace a file that is there already. */
  somenteNovo?: boolean
}

export interface MaskWriteReply {
  path: string
  bytes: number
  /** By number in the file. */
  contagem: { id: number; voxels: number; volumeMm3: number }[]
}

export interface DicomTagRow {
  tag: string
  name: string
  value: string
}

export interface DicomInstance {
  filePath: string
  sopInstanceUid: string
  instanceNumber: number
  rows: number
  columns: number
  windowCenter: number | null
  windowWidth: number | null
  rescaleSlope: number
  rescaleIntercept: number
  photometricInterpretation: string
  transferSyntaxUid: string
  supported: boolean
  unsupportedReason?: string
  /** Row and column spacing in millimetres, when the file gives one. */
  pixelSpacingMm?: [number, number]
  /** Of a pixel's height to its width, when the file tells only these. */
  pixelAspectRatio?: [number, number]
}

export interface DicomSeries {
  seriesInstanceUid: string
  seriesNumber: number | null
  seriesDescription: string
  modality: string
  patient: { id: string; name: string; birthDate: string; sex: string }
  study: { uid: string; date: string; description: string }
  instances: DicomInstance[]
  tags: DicomTagRow[]
  /** Present and true when the folder held more files than one scan takes. */
  truncated?: true
}

export interface DicomFrame {
  width: number
  height: number
  data: Float32Array
  min: number
  max: number
  windowCenter: number | null
  windowWidth: number | null
  invert: boolean
  frameIndex: number
  frameCount: number
  /** Toward which sides of the body the picture leads (R L A P S I), when the file says it. */
  sides?: { right: string; bottom: string }
  lossyWarning?: string
}

export interface RasterPicture {
  filePath: string
  /** 0 when the header gives no usable size. */
  width: number
  height: number
  dataUrl: string
  format: keyof typeof ENDINGS.picture
}

export interface SurfaceLabel {
  value: number
  name: string
  /** Red, green and blue, each from 0 to 1, or from 0 to 255 when one of them exceeds 1. */
  color: Triple
}

export interface SurfaceOverlay {
  name: string
  /** One value a vertex. */
  data: Float32Array
  min: number
  max: number
  kind: 'rotulos' | 'continuo'
  labels?: SurfaceLabel[]
  /** Of a map from a file of its own: it fits the other hemisphere too, which has as many vertices. */
  hemisphere?: SurfaceMesh['hemisphere']
}

export interface SurfaceMesh {
  filePath: string
  format: 'gifti' | 'cifti' | 'freesurfer' | 'obj' | 'desconhecido'
  vertexCount: number
  faceCount: number
  /** x, y, z of each vertex, in millimetres. */
  vertices: Float32Array
  faces: Uint32Array
  normals: Float32Array
  /** minX, minY, minZ, maxX, maxY, maxZ. */
  bounds: [number, number, number, number, number, number]
  center: Triple
  hemisphere: 'esquerdo' | 'direito' | 'ambos' | 'desconhecido'
  structure: string
  overlays: SurfaceOverlay[]
}

export interface SurfaceOverlayRequest {
  surfacePath: string
  overlayPath: string
  /** The raw block of a series: as many values as it holds, not one for each vertex. */
  series?: boolean
}

export interface TractInfo {
  n: number
  formato: 'trk' | 'tck'
  totalPontos: number
  comprimentoMedioMm: number
  comprimentoMinMm: number
  comprimentoMaxMm: number
  escalares: string[]
  avisos: string[]
  dims?: Triple
  /** The file ends too early. `declaradas` is what its header promises, where it promises more than there are. */
  incompleto?: { declaradas: number | null }
}

export interface Tractogram {
  pontos: Float32Array
  /** n + 1 entries, counted in points. */
  offsets: Uint32Array
  n: number
  formato: 'trk' | 'tck'
  avisos: string[]
  dims?: Triple
  afim?: Float32Array
  escalares?: Record<string, Float32Array>
}
