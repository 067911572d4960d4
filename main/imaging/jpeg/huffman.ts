import { t } from '../../app'
import type { BitSource } from './bit-source'

const LOOKUP_BITS = 9
/** Shifts a window of 32 bits down to the index in `lookup`. */
export const LOOKUP_SHIFT = 32 - LOOKUP_BITS

export interface HuffmanTable {
  /**
   * By the next 9 bits: what a code says, from the lowest bit on in 5 bits the length of the code and its value,
   * in 5 that of the code alone, in 4 that of the value (`size`), and above them the run of zeros. It is 0 for what
   * takes a longer look, or has no meaning: `decodeSymbol` knows.
   */
  lookup: Int32Array
  /** By a code's length: the first and the last code, and where their symbols begin. */
  minCode: Int32Array
  maxCode: Int32Array
  first: Int32Array
  symbols: Uint8Array
}

/** Differences of brightness have a size alone, and coefficients a run of zeros before them too. */
export type SymbolKind = 'difference' | 'coefficient'

/** The run of a symbol that ends its block. */
const END_OF_BLOCK = 64

/** `counts` says how many codes have 1 to 16 bits. */
export function buildHuffmanTable(counts: Uint8Array, symbols: Uint8Array, kind: SymbolKind): HuffmanTable {
  const lookup = new Int32Array(1 << LOOKUP_BITS)
  const minCode = new Int32Array(17)
  const maxCode = new Int32Array(17).fill(-1)
  const first = new Int32Array(17)
  let code = 0
  let at = 0
  for (let length = 1; length <= 16; length++) {
    first[length] = at
    minCode[length] = code
    for (let i = 0; i < counts[length - 1]!; i++) {
      const shift = LOOKUP_BITS - length
      if (shift >= 0) lookup.fill(entryFor(symbols[at]!, length, kind), code << shift, (code + 1) << shift)
      maxCode[length] = code++
      at++
    }
    code *= 2
    if (code > 65_536 && length < 16) throw new Error(t('erro.jpeg.tabela_huffman_invalida'))
  }
  return { lookup, minCode, maxCode, first, symbols }
}

function entryFor(symbol: number, length: number, kind: SymbolKind): number {
  if (kind === 'difference' && symbol > 15) return 0
  const size = symbol & 15
  return (length + size) | (length << 5) | (size << 10) | (runOf(symbol) << 14)
}

/** The zeros before a coefficient; so many after the last one that the block is full. */
export function runOf(symbol: number): number {
  return (symbol & 15) === 0 && symbol < 0xf0 ? END_OF_BLOCK : symbol >> 4
}

/** Reads a code of any length. */
export function decodeSymbol(source: BitSource, { minCode, maxCode, first, symbols }: HuffmanTable): number {
  const window = source.view.getInt32(source.bit >>> 3) << (source.bit & 7)
  for (let length = 1; length <= 16; length++) {
    const code = window >>> (32 - length)
    if (code >= minCode[length]! && code <= maxCode[length]!) {
      source.bit += length
      return symbols[first[length]! + code - minCode[length]!]!
    }
  }
  source.bit += 16
  throw invalidCode(source)
}

export function invalidCode(source: BitSource): Error {
  source.expectData(source.bit)
  return new Error(t('erro.jpeg.codigo_huffman_invalido'))
}

/** Reads a value of at most 16 bits; those that begin with 0 are negative. */
export function receiveValue(source: BitSource, size: number): number {
  const window = source.view.getInt32(source.bit >>> 3) << (source.bit & 7)
  source.bit += size
  return extend(window, size)
}

/** The value in the first `size` bits of the window. */
export function extend(window: number, size: number): number {
  const negative = ~(window >> 31)
  return ((window >>> 1) >>> (31 - size)) + (negative & ((-1 << size) + 1))
}
