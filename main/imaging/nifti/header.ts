/*
 * Turns the start of a NIfTI file into one record for both versions of the format, or throws a
 * Refusal that names the file. The size in the first four bytes settles version and byte order,
 * and these pick the parser that reads the fields at fixed offsets through one DataView. Magic and
 * dimensions are checked only after the parsing, so that a refusal can quote the values found.
 */
import { Refusal, t } from '../../app'
import { READER_TEXTS, type SourceTexts } from './source-texts'

/**
 * Both sizes also serve as signatures: detectFlavor looks for these very numbers in the first four
 * bytes.
 */
export const NIFTI1_HEADER_SIZE = 348
export const NIFTI2_HEADER_SIZE = 540

/** One record for both versions of the format. */
export interface NiftiParsedHeader {
  version: 1 | 2
  littleEndian: boolean
  magic: string
  /** The magic of a header whose voxels lie in another file. */
  twoFile: boolean
  dim: number[]
  datatypeCode: number
  pixdim: number[]
  voxOffset: number
  sclSlope: number
  sclInter: number
  xyztUnits: number
  calMax: number
  calMin: number
  description: string
  qformCode: number
  sformCode: number
  quaternB: number
  quaternC: number
  quaternD: number
  qoffsetX: number
  qoffsetY: number
  qoffsetZ: number
  srow: number[][]
  intentCode: number
  intentName: string
}

type Fields = Omit<NiftiParsedHeader, 'version' | 'littleEndian' | 'twoFile'>

/** `fileName` serves the sentences of a refusal. */
export function parseHeader(
  bytes: Buffer,
  fileName: string,
  texts: SourceTexts = READER_TEXTS,
): NiftiParsedHeader {
  const flavor = detectFlavor(bytes)
  if (!flavor) throw new Refusal('NOT_NIFTI', texts.noSignature(fileName))
  const { version, littleEndian } = flavor
  const headerSize = version === 1 ? NIFTI1_HEADER_SIZE : NIFTI2_HEADER_SIZE
  // detectFlavor asks for 348 bytes only, so a NIfTI-2 header cut at 400 gets this far. The view
  // below would throw a RangeError on it or, where the Buffer is part of a larger one, take in
  // bytes that aren't its own.
  if (bytes.length < headerSize) {
    throw new Refusal('TRUNCATED', t('erro.nifti.cabecalho_truncado', { nome: fileName, versao: version }))
  }
  const view = new DataView(bytes.buffer, bytes.byteOffset, headerSize)
  const fields = version === 1 ? parseNifti1(view, littleEndian) : parseNifti2(view, littleEndian)
  const { magic, dim } = fields
  // Version and magic must agree: "n+1" and "ni1" pass for version 1, "n+2" and "ni2" for version
  // 2.
  if (!new RegExp(`^n[+i]${version}`).test(magic)) {
    const expected = t('erro.nifti.magic_esperado', { versao: version })
    throw new Refusal('NOT_NIFTI', texts.wrongMagic(fileName, magic || t('erro.nifti.magic_vazio'), expected))
  }
  if (dim[0]! < 1 || dim[0]! > 7) {
    throw new Refusal('BAD_DIMS', texts.badDimensionCount(fileName, dim[0]!))
  }
  // Entries beyond dim[0] are unused and may hold anything. Entry 0 is at least 1 by now, so a
  // result above 0 is a real axis and -1 means none: [3, 64, -2, 10, …] gives 2. A size of zero
  // passes.
  const negative = dim.findIndex((size, axis) => axis <= dim[0]! && size < 0)
  if (negative > 0) {
    const values = { nome: fileName, eixo: negative, tamanho: dim[negative]! }
    throw new Refusal('BAD_DIMS', t('erro.nifti.eixo_negativo', values))
  }
  return { version, littleEndian, twoFile: magic.startsWith('ni'), ...fields }
}

function detectFlavor(bytes: Buffer): { version: 1 | 2; littleEndian: boolean } | null {
  if (bytes.length < NIFTI1_HEADER_SIZE) return null
  // The order of the two attempts doesn't matter: 348 read with its bytes reversed is 1543569408,
  // which is neither size.
  for (const littleEndian of [true, false]) {
    const size = littleEndian ? bytes.readInt32LE(0) : bytes.readInt32BE(0)
    if (size === NIFTI1_HEADER_SIZE) return { version: 1, littleEndian }
    if (size === NIFTI2_HEADER_SIZE) return { version: 2, littleEndian }
  }
  return null
}

/**
 * The offset of the voxels is stored as a float here, hence the rounding to a whole byte.
 */
function parseNifti1(view: DataView, littleEndian: boolean): Fields {
  const int16 = (at: number) => view.getInt16(at, littleEndian)
  const float32 = (at: number) => view.getFloat32(at, littleEndian)
  return {
    magic: text(view, 344, 4),
    dim: longer(list(8, 40, 2, int16), view.getInt32(144, littleEndian)),
    datatypeCode: int16(70),
    pixdim: list(8, 76, 4, float32),
    voxOffset: Math.round(float32(108)),
    sclSlope: float32(112),
    sclInter: float32(116),
    xyztUnits: view.getUint8(123),
    calMax: float32(124),
    calMin: float32(128),
    description: text(view, 148, 80),
    qformCode: int16(252),
    sformCode: int16(254),
    quaternB: float32(256),
    quaternC: float32(260),
    quaternD: float32(264),
    qoffsetX: float32(268),
    qoffsetY: float32(272),
    qoffsetZ: float32(276),
    srow: [280, 296, 312].map((at) => list(4, at, 4, float32)),
    intentCode: int16(68),
    intentName: text(view, 328, 16),
  }
}

/** Maps of surfaces are longer than 16 bits can say: their length then stands in the field "glmin". */
function longer(dim: number[], glmin: number): number[] {
  // With a glmin of 40000, [1, -1, 1, …] becomes [1, 40000, 1, …]. With a glmin of zero or less
  // the -1 stays, and parseHeader refuses it as a negative axis.
  return dim[1] === -1 && glmin > 0 ? dim.with(1, glmin) : dim
}

function parseNifti2(view: DataView, littleEndian: boolean): Fields {
  const int32 = (at: number) => view.getInt32(at, littleEndian)
  // Exact up to 2^53; larger values are rounded.
  const int64 = (at: number) => Number(view.getBigInt64(at, littleEndian))
  const float64 = (at: number) => view.getFloat64(at, littleEndian)
  return {
    magic: text(view, 4, 8),
    dim: list(8, 16, 8, int64),
    datatypeCode: view.getInt16(12, littleEndian),
    pixdim: list(8, 104, 8, float64),
    voxOffset: int64(168),
    sclSlope: float64(176),
    sclInter: float64(184),
    xyztUnits: int32(500),
    calMax: float64(192),
    calMin: float64(200),
    description: text(view, 240, 80),
    qformCode: int32(344),
    sformCode: int32(348),
    quaternB: float64(352),
    quaternC: float64(360),
    quaternD: float64(368),
    qoffsetX: float64(376),
    qoffsetY: float64(384),
    qoffsetZ: float64(392),
    srow: [400, 432, 464].map((at) => list(4, at, 8, float64)),
    intentCode: int32(504),
    intentName: text(view, 508, 16),
  }
}

/**
 * For example, list(4, 280, 4, float32) reads at 280, 284, 288 and 292, the first row of srow.
 */
function list(length: number, offset: number, width: number, read: (at: number) => number): number[] {
  return Array.from({ length }, (_, i) => read(offset + i * width))
}

/** Latin-1 up to the first NUL. */
function text(view: DataView, offset: number, length: number): string {
  // Shares the memory of the view. The view may itself start inside a larger buffer, so its own
  // offset has to be added.
  const field = Buffer.from(view.buffer, view.byteOffset + offset, length)
  const end = field.indexOf(0)
  return field.toString('latin1', 0, end < 0 ? length : end).trim()
}
