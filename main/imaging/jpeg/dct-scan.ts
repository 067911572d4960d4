import { pause } from '../../app'
import { BitSource } from './bit-source'
import type { JpegComponent, JpegFrame, ScanComponent } from './frame'
import {
  decodeSymbol,
  extend,
  type HuffmanTable,
  invalidCode,
  LOOKUP_SHIFT,
  receiveValue,
  runOf,
} from './huffman'
import { ZIGZAG } from './tables'

/** 64 codes and values of up to 16 bits each. */
const MOST_BLOCK_BYTES = 256

/** A component's blocks in each unit of the scan. */
interface Part {
  dc: HuffmanTable
  ac: HuffmanTable
  coefficients: Int16Array
  blocksPerLine: number
  h: number
  v: number
  /** The brightness of the block before. */
  previous: number
}

/** Decodes the coefficients that follow `start`. */
export async function decodeDctScan(
  data: Uint8Array,
  start: number,
  frame: JpegFrame,
  scanComponents: ScanComponent[],
  restartInterval: number,
): Promise<void> {
  const source = new BitSource(data, start, 'jpeg', MOST_BLOCK_BYTES)
  const alone = scanComponents.length === 1
  const parts = scanComponents.map(({ component, dc, ac }): Part => {
    const blocksPerLine = frame.mcusPerLine * component.h
    component.coefficients ??= new Int16Array(64 * blocksPerLine * frame.mcusPerColumn * component.v)
    const { h, v } = alone ? { h: 1, v: 1 } : component
    return { dc, ac: ac!, coefficients: component.coefficients, blocksPerLine, h, v, previous: 0 }
  })
  const [columns, rows] = alone
    ? blocksOf(scanComponents[0]!.component, frame)
    : [frame.mcusPerLine, frame.mcusPerColumn]
  for (let row = 0; row < rows; row++) {
    await pause.ifDue()
    decodeRow(source, parts, row, columns, restartInterval)
  }
  source.expectData(source.bit)
}

/** Alone in its scan, a component codes only the blocks that show something. */
function blocksOf({ h, v }: JpegComponent, { width, height, maxH, maxV }: JpegFrame): [number, number] {
  return [Math.ceil((width * h) / (8 * maxH)), Math.ceil((height * v) / (8 * maxV))]
}

function decodeRow(
  source: BitSource,
  parts: Part[],
  row: number,
  columns: number,
  restartInterval: number,
): void {
  for (let column = 0; column < columns; column++) {
    const unit = row * columns + column
    if (restartInterval > 0 && unit > 0 && unit % restartInterval === 0) {
      source.passRestart(0)
      for (const part of parts) part.previous = 0
    }
    for (const part of parts) {
      for (let y = 0; y < part.v; y++) {
        for (let x = 0; x < part.h; x++) {
          const block = (row * part.v + y) * part.blocksPerLine + column * part.h + x
          decodeBlock(source, part, 64 * block)
        }
      }
    }
  }
}

function decodeBlock(source: BitSource, part: Part, at: number): void {
  source.prepare(MOST_BLOCK_BYTES)
  const { coefficients, ac } = part
  const { lookup } = ac
  const { view } = source
  part.previous += readDifference(source, part.dc)
  coefficients[at] = part.previous
  let { bit } = source
  for (let k = 1; k < 64; k++) {
    const window = view.getInt32(bit >>> 3) << (bit & 7)
    const entry = lookup[window >>> LOOKUP_SHIFT]!
    if (entry !== 0) {
      k += entry >>> 14
      if (k > 63) {
        bit += (entry >>> 5) & 31
        break
      }
      coefficients[at + ZIGZAG[k]!] = extend(window << ((entry >>> 5) & 31), (entry >>> 10) & 15)
      bit += entry & 31
    } else {
      source.bit = bit
      const symbol = decodeSymbol(source, ac)
      k += runOf(symbol)
      if (k <= 63) coefficients[at + ZIGZAG[k]!] = receiveValue(source, symbol & 15)
      bit = source.bit
    }
  }
  source.bit = bit
}

function readDifference(source: BitSource, dc: HuffmanTable): number {
  const { bit } = source
  const window = source.view.getInt32(bit >>> 3) << (bit & 7)
  const entry = dc.lookup[window >>> LOOKUP_SHIFT]!
  if (entry !== 0) {
    source.bit = bit + (entry & 31)
    return extend(window << ((entry >>> 5) & 31), (entry >>> 10) & 15)
  }
  const size = decodeSymbol(source, dc)
  if (size > 16) throw invalidCode(source)
  return receiveValue(source, size)
}
