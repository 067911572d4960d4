/*
 * Turns a datatype message into the description of one element, the dimensions of an array type
 * and the number of bytes the description took. parseDatatype reads the common head of 8 bytes and
 * branches on the class; array and variable-length types call it again for their base type and add
 * its length to their own. A type that is not supported comes back with the kind 'nao-suportado'
 * and a reason instead of an error, so callers must test `kind` before they decode.
 */
import type { H5Context } from './context'
import { MAX_RANK } from './dataspace'
import { Cursor, readUIntN } from './fields'
import type { H5ElementType } from './types'

export interface H5Datatype {
  kind: 'int' | 'float' | 'string' | 'string-vlen' | 'nao-suportado'
  dtype: H5ElementType
  /** Of one element, in bytes. */
  size: number
  /**
   * Stays true for texts, which makes swapForeignOrder leave their bytes alone.
   */
  littleEndian: boolean
  signed: boolean
  utf8: boolean
  /** How a text of fixed length is filled up, by the format's number. */
  padding: number
  /** What was met instead, for a sentence that says "usa um tipo …". */
  unsupported: string
}

export interface TypeDescription {
  /** Of an array type, that of its elements. */
  type: H5Datatype
  /**
   * Slowest-varying first, and empty unless the type is an array.
   */
  arrayDims: number[]
  /** How long the description is. */
  bytes: number
}

const UNSUPPORTED_CLASSES: Record<number, string> = {
  2: 'tempo (H5T_TIME)',
  4: 'campo de bits (H5T_BITFIELD)',
  5: 'opaco (H5T_OPAQUE)',
  6: 'composto (H5T_COMPOUND)',
  7: 'referência (H5T_REFERENCE)',
  8: 'enumerado (H5T_ENUM)',
}

/** Where IEEE 754 has its parts: bit offset, precision, exponent at, exponent bits, mantissa at, mantissa bits, bias. */
const IEEE_754: Record<number, number[]> = {
  4: [0, 32, 23, 8, 0, 23, 127],
  8: [0, 64, 52, 11, 0, 52, 1023],
}

export function parseDatatype(context: H5Context, buffer: Buffer, offset = 0): TypeDescription {
  if (buffer.length - offset < 8) throw new Error('Mensagem Datatype truncada.')
  // The low four bits are the class and the high four the version: 0x13 is class 3 in version 1.
  const cls = buffer[offset]! & 15
  const version = buffer[offset]! >> 4
  // What these 24 bits mean depends on the class, so each branch picks its own.
  const bits = readUIntN(buffer, offset + 1, 3)
  const size = readUIntN(buffer, offset + 4, 4)
  const properties = new Cursor(buffer, context, offset + 8)
  // Starts from UNSUPPORTED, so a branch that gives only a reason keeps the kind 'nao-suportado'.
  const described = (bytes: number, type: Partial<H5Datatype>): TypeDescription => ({
    type: { ...UNSUPPORTED, size, ...type },
    arrayDims: [],
    bytes,
  })
  switch (cls) {
    case 0:
      // Eight bytes of head and four for bit offset and precision.
      return described(12, parseInteger(bits, size, properties))
    case 1:
      // The head and the twelve bytes that parseFloat754 reads.
      return described(20, parseFloat754(bits, size, properties))
    case 3:
      return described(8, {
        kind: 'string',
        dtype: 'string',
        padding: bits & 15,
        utf8: ((bits >> 4) & 15) === 1,
      })
    case 9: {
      // The base type is parsed for its length alone, which an enclosing type adds to its own.
      const bytes = 8 + parseDatatype(context, buffer, offset + 8).bytes
      // Here 1 stands for a text and 0 for a sequence.
      if ((bits & 15) !== 1) {
        return described(bytes, { unsupported: 'sequência de tamanho variável (H5T_VLEN)' })
      }
      return described(bytes, {
        kind: 'string-vlen',
        dtype: 'string-vlen',
        utf8: ((bits >> 8) & 15) === 1,
      })
    }
    case 10:
      if (version < 2) return described(8, { unsupported: 'arranjo (classe 10) na versão 1 do datatype' })
      return parseArray(context, buffer, offset, version, properties)
    default:
      return described(8, { unsupported: UNSUPPORTED_CLASSES[cls] ?? `de classe ${cls}` })
  }
}

const UNSUPPORTED: H5Datatype = {
  kind: 'nao-suportado',
  dtype: 'nao-suportado',
  size: 0,
  littleEndian: true,
  signed: false,
  utf8: false,
  padding: 0,
  unsupported: '',
}

function parseInteger(bits: number, size: number, properties: Cursor): Partial<H5Datatype> {
  const bitOffset = properties.u16()
  const precision = properties.u16()
  if (size !== 1 && size !== 2 && size !== 4 && size !== 8) {
    return { unsupported: `inteiro de ${size} byte(s)` }
  }
  // The bits must fill the whole element: a 12-bit number kept in two bytes is turned down.
  if (bitOffset !== 0 || precision !== 8 * size) {
    return { unsupported: `inteiro com precisão de ${precision} bit(s) deslocada em ${bitOffset}` }
  }
  // Bit 3 tells a signed number, bit 0 big-endian order.
  const signed = (bits & 8) !== 0
  const width = (8 * size) as 8 | 16 | 32 | 64
  return { kind: 'int', dtype: `${signed ? 'int' : 'uint'}${width}`, signed, littleEndian: !(bits & 1) }
}

function parseFloat754(bits: number, size: number, properties: Cursor): Partial<H5Datatype> {
  if (size !== 4 && size !== 8) return { unsupported: `ponto flutuante de ${size} byte(s)` }
  // These widths must keep the order of the rows in IEEE_754, as the values are compared by
  // position.
  const layout = [2, 2, 1, 1, 1, 1, 4].map((width) => properties.uvar(width))
  if (layout.some((value, i) => value !== IEEE_754[size]![i])) {
    return { unsupported: 'ponto flutuante fora do padrão IEEE 754' }
  }
  // Bits 0 and 6 together tell the byte order.
  return {
    kind: 'float',
    dtype: size === 4 ? 'float32' : 'float64',
    signed: true,
    littleEndian: (bits & 0x41) === 0,
  }
}

function parseArray(
  context: H5Context,
  buffer: Buffer,
  offset: number,
  version: number,
  properties: Cursor,
): TypeDescription {
  const rank = properties.u8()
  if (rank > MAX_RANK) throw new Error(`Arranjo com ${rank} dimensões: acima do limite de ${MAX_RANK}.`)
  // Version 2 has three reserved bytes here and, after the sizes, a permutation index of four
  // bytes per dimension; version 3 dropped both.
  if (version === 2) properties.skip(3)
  const dims = Array.from({ length: rank }, () => properties.u32())
  if (version === 2) properties.skip(4 * rank)
  // The cursor runs to the end of the buffer, so what remains tells where the base type begins.
  const start = buffer.length - properties.remaining
  const base = parseDatatype(context, buffer, start)
  // Outer dimensions come first: 3 arrays of 4 give [3, 4]. In version 3 with one dimension at
  // offset 0, the base starts at 8 + 1 + 4 = 13, and an integer's 12 bytes make 25.
  return { type: base.type, arrayDims: [...dims, ...base.arrayDims], bytes: start - offset + base.bytes }
}
