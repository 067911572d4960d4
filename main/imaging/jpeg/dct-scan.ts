import { pause } from '../../app'
import { BitSource } from './bit-source'
import { type Frame, type Samples, samplesOf } from './frame'
import {
  decodeSymbol,
  extend,
  type HuffmanTable,
  invalidCode,
  LOOKUP_SHIFT,
  receiveValue,
  runOf,
} from './huffman'
import { drawBlock } from './inverse-dct'
import { ZIGZAG } from './tables'

export interface DctComponent {
  /** Its place in the frame. */
  place: number
  h: number
  v: number
  quantization: Uint16Array
  dc: HuffmanTable
  ac: HuffmanTable
}

/** A component in one row of units. */
interface Part extends DctComponent {
  /** Its blocks in a unit, beside and below each other. */
  across: number
  down: number
  /** The brightness of the block before. */
  previous: number
  lines: Samples
  lineLength: number
  /** Which sample of a line each pixel shows: where a component has fewer, several show one. */
  columns: Uint16Array
}

/** 64 codes and values of up to 16 bits each. */
const MOST_BLOCK_BYTES = 256

const waves = new Float64Array(64)

/** Decodes the blocks that follow `start`. */
export async function decodeDctScan(
  data: Buffer,
  start: number,
  frame: Frame,
  components: DctComponent[],
  restartInterval: number,
): Promise<void> {
  const { width, height, precision } = frame
  const samples = samplesOf(frame)
  const mostH = Math.max(...frame.components.map(({ h }) => h))
  const mostV = Math.max(...frame.components.map(({ v }) => v))
  // Alone in its scan, a component has a unit for each block, and none for blocks that show nothing.
  const only = components.length === 1 ? components[0] : undefined
  const unitsPerLine = Math.ceil((width * (only?.h ?? 1)) / (8 * mostH))
  const unitsPerColumn = Math.ceil((height * (only?.v ?? 1)) / (8 * mostV))
  const parts = components.map((component): Part => {
    const [across, down] = only ? [1, 1] : [component.h, component.v]
    const lineLength = 8 * across * unitsPerLine
    const lines =
      precision > 8 ? new Uint16Array(8 * down * lineLength) : new Uint8Array(8 * down * lineLength)
    const columns = Uint16Array.from({ length: width }, (_, x) => Math.floor((x * component.h) / mostH))
    return { ...component, across, down, previous: 0, lines, lineLength, columns }
  })
  const source = new BitSource(data, start, 'jpeg', MOST_BLOCK_BYTES)
  for (let row = 0; row < unitsPerColumn; row++) {
    await pause.ifDue()
    drawRow(source, parts, precision, row * unitsPerLine, unitsPerLine, restartInterval)
    for (const part of parts) {
      const firstLine = 8 * part.down * row
      const lineAt = (y: number) => Math.floor((y * part.v) / mostV) - firstLine
      for (let y = Math.ceil((firstLine * mostV) / part.v); y < height && lineAt(y) < 8 * part.down; y++) {
        const to = y * width * frame.components.length + part.place
        spread(part, lineAt(y) * part.lineLength, samples, to, frame.components.length)
      }
    }
  }
  source.expectData(source.bit)
}

/** `first` is the number of its first unit. */
function drawRow(
  source: BitSource,
  parts: Part[],
  precision: number,
  first: number,
  count: number,
  restartInterval: number,
): void {
  for (let i = 0; i < count; i++) {
    const unit = first + i
    if (restartInterval > 0 && unit > 0 && unit % restartInterval === 0) {
      source.passRestart(0)
      for (const part of parts) part.previous = 0
    }
    for (const part of parts) {
      const { across, down, lines, lineLength } = part
      for (let y = 0; y < down; y++) {
        for (let x = 0; x < across; x++) {
          readBlock(source, part)
          drawBlock(waves, precision, lines, 8 * (y * lineLength + i * across + x), lineLength)
        }
      }
    }
  }
}

/** Reads the strengths of a block's waves. */
function readBlock(source: BitSource, part: Part): void {
  source.prepare(MOST_BLOCK_BYTES)
  const { ac, quantization } = part
  const { lookup } = ac
  const { view } = source
  part.previous += readDifference(source, part.dc)
  waves.fill(0)
  waves[0] = part.previous * quantization[0]!
  let { bit } = source
  for (let k = 1; k < 64; k++) {
    const window = view.getInt32(bit >>> 3) << (bit & 7)
    const entry = lookup[window >>> LOOKUP_SHIFT]!
    if (entry !== 0) {
      const codeLength = (entry >>> 5) & 31
      k += entry >>> 14
      if (k > 63) {
        bit += codeLength
        break
      }
      const place = ZIGZAG[k]!
      waves[place] = extend(window << codeLength, (entry >>> 10) & 15) * quantization[place]!
      bit += entry & 31
    } else {
      source.bit = bit
      const symbol = decodeSymbol(source, ac)
      k += runOf(symbol)
      if (k <= 63) waves[ZIGZAG[k]!] = receiveValue(source, symbol & 15) * quantization[ZIGZAG[k]!]!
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

/** Gives each pixel of a row its sample from the line at `from`. */
function spread({ lines, columns }: Part, from: number, samples: Samples, to: number, step: number): void {
  for (let x = 0; x < columns.length; x++) samples[to + x * step] = lines[from + columns[x]!]!
}
