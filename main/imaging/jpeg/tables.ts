/*
 * Reads quantization and Huffman tables from their segments into numbered slots, where scans look
 * them up. A segment may hold several tables in a row, so both readers go on until its bytes are
 * used up. They change the arrays they are given, and a later table replaces an earlier one in its
 * slot.
 */
import { t } from '../../app'
import { buildHuffmanTable, type HuffmanTable } from './huffman'
import { readUint16 } from './segments'

/** The tables in force, each in one of four slots. */
export interface Tables {
  /** In natural order. */
  quantization: Uint16Array[]
  dc: HuffmanTable[]
  ac: HuffmanTable[]
}

/** Natural places (row × 8 + column) of the coefficients in the order of their coding. */
export const ZIGZAG = Uint8Array.of(
  ...[0, 1, 8, 16, 9, 2, 3, 10, 17, 24, 32, 25, 18, 11, 4, 5],
  ...[12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13, 6, 7, 14, 21, 28],
  ...[35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51],
  ...[58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63],
)

export function readQuantization(segment: Buffer, tables: Uint16Array[]): void {
  for (let at = 0; at < segment.length; ) {
    const bytes = segment[at]! >> 4 ? 2 : 1
    const slot = segment[at]! & 15
    at++
    if (slot > 3 || at + 64 * bytes > segment.length) {
      throw new Error(t('erro.jpeg.tabela_quantizacao_invalida'))
    }
    const table = new Uint16Array(64)
    // Values come in zigzag order: the third one read goes to place 8, the start of the second
    // row.
    for (const place of ZIGZAG) {
      table[place] = bytes === 2 ? readUint16(segment, at) : segment[at]!
      at += bytes
    }
    tables[slot] = table
  }
}

export function readHuffmanTables(segment: Buffer, { dc, ac }: Tables): void {
  for (let at = 0; at < segment.length; ) {
    const kind = segment[at]! >> 4
    const slot = segment[at]! & 15
    const counts = segment.subarray(at + 1, at + 17)
    const size = counts.reduce((sum, count) => sum + count, 0)
    // One byte for kind and slot, 16 counts, then the symbols: 12 symbols make 29 bytes. Counts
    // that are cut short also carry `at` past the end, and the check below refuses them.
    at += 17 + size
    if (kind > 1 || slot > 3 || at > segment.length) throw new Error(t('erro.jpeg.tabela_huffman_invalida'))
    const symbols = segment.subarray(at - size, at)
    if (kind === 0) dc[slot] = buildHuffmanTable(counts, symbols, 'difference')
    else ac[slot] = buildHuffmanTable(counts, symbols, 'coefficient')
  }
}
