import type { Triple } from '../../../shared/imaging'
import { NIFTI1_HEADER_SIZE, type NiftiParsedHeader } from './header'
import type { MaskDatatype } from './mask-values'

const VOX_OFFSET = 352
const TAM_DESCRIP = 80

/** Where the fields of a NIfTI-1 header lie. Those that a mask doesn't need stay zero. */
const OFF = {
  sizeofHdr: 0,
  regular: 38,
  dim: 40,
  datatype: 70,
  bitpix: 72,
  pixdim: 76,
  voxOffset: 108,
  sclSlope: 112,
  xyztUnits: 123,
  calMax: 124,
  descrip: 148,
  qformCode: 252,
  sformCode: 254,
  quatern: 256,
  qoffset: 268,
  srow: 280,
  magic: 344,
}

/** The header of a mask in the place of `source`, and the flag that no extension follows. */
export function montarCabecalho(
  source: NiftiParsedHeader,
  dims: Triple,
  { code, Samples }: MaskDatatype,
  highestValue: number,
  description: string,
): Uint8Array {
  const bytes = new Uint8Array(VOX_OFFSET)
  const view = new DataView(bytes.buffer)
  const int16 = (at: number, ...values: number[]) => {
    for (const [i, value] of values.entries()) view.setInt16(at + 2 * i, value, true)
  }
  const float32 = (at: number, ...values: number[]) => {
    for (const [i, value] of values.entries()) {
      view.setFloat32(at + 4 * i, Number.isFinite(value) ? value : 0, true)
    }
  }
  view.setInt32(OFF.sizeofHdr, NIFTI1_HEADER_SIZE, true)
  bytes[OFF.regular] = 'r'.charCodeAt(0)
  int16(OFF.dim, 3, ...dims, 1, 1, 1, 1)
  int16(OFF.datatype, code)
  int16(OFF.bitpix, 8 * Samples.BYTES_PER_ELEMENT)
  float32(OFF.pixdim, ...source.pixdim)
  float32(OFF.voxOffset, VOX_OFFSET)
  float32(OFF.sclSlope, 1)
  bytes[OFF.xyztUnits] = source.xyztUnits
  float32(OFF.calMax, highestValue)
  escreverTextoFixo(bytes.subarray(OFF.descrip, OFF.descrip + TAM_DESCRIP), description)
  int16(OFF.qformCode, limited(source.qformCode))
  int16(OFF.sformCode, limited(source.sformCode))
  float32(OFF.quatern, source.quaternB, source.quaternC, source.quaternD)
  float32(OFF.qoffset, source.qoffsetX, source.qoffsetY, source.qoffsetZ)
  float32(OFF.srow, ...source.srow.flat())
  bytes.set(Buffer.from('n+1\0', 'latin1'), OFF.magic)
  return bytes
}

/** NIfTI-2 codes have 32 bits. */
function limited(code: number): number {
  return Math.min(Math.max(code, -32_768), 32_767)
}

/** Latin-1, leaving at least one NUL at the end of the field. */
function escreverTextoFixo(field: Uint8Array, text: string): void {
  const characters = Array.from(text).slice(0, field.length - 1)
  for (const [i, character] of characters.entries()) {
    const code = character.codePointAt(0)!
    if (code < 32 || code === 127) field[i] = 32
    else field[i] = code > 255 ? '?'.charCodeAt(0) : code
  }
}
