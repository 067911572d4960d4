/*
 * Decodes the coded data of one lossless JPEG scan straight into the frame's samples. Rows are cut
 * into runs at the restart points; the differences of a run are read for all components of the
 * scan together, and then each component has its predictions added in a pass of its own. One array
 * of differences serves all runs, so a run must be added up before the next is read. The low bits
 * that were left out return only after the last row, because predictions work on the reduced
 * values.
 */
import { pause } from '../../app'
import { BitSource } from './bit-source'
import { type Frame, type Samples, samplesOf } from './frame'
import { decodeSymbol, extend, type HuffmanTable, invalidCode, LOOKUP_SHIFT, receiveValue } from './huffman'

export interface LosslessOptions {
  /** Which of the seven ways samples are predicted from their neighbours. */
  selector: number
  /** How many low bits were left out. */
  pointTransform: number
  /** In pixels; 0 for none. */
  restartInterval: number
}

export interface LosslessComponent {
  /** Its place in the frame. */
  place: number
  dc: HuffmanTable
}

/** Part of a row of one component. */
interface Run {
  samples: Samples
  /** Its first sample. */
  at: number
  /** From one sample to the next, and from the one above. */
  step: number
  above: number
  /** What to add to the predictions; every `stride`th from `offset` on belongs to this component. */
  differences: Int32Array
  offset: number
  stride: number
  count: number
}

/** A code and its value. */
const MOST_SAMPLE_BYTES = 4

/** Decodes the samples that follow `start`. */
export async function decodeLosslessScan(
  data: Buffer,
  start: number,
  frame: Frame,
  components: LosslessComponent[],
  { selector, pointTransform, restartInterval }: LosslessOptions,
): Promise<void> {
  const { width, height, precision } = frame
  const step = frame.components.length
  const stride = components.length
  const samples = samplesOf(frame)
  const tables = components.map(({ dc }) => dc)
  const differences = new Int32Array(width * stride)
  const rowBytes = MOST_SAMPLE_BYTES * differences.length
  const source = new BitSource(data, start, 'jpeg', rowBytes)
  // Half the range of the reduced samples, the prediction at the start and after a restart: 12
  // bits without a point transform give 2048, with a transform of 2 they give 512.
  const neutral = 2 ** (precision - pointTransform - 1)
  for (let y = 0; y < height; y++) {
    await pause.ifDue()
    source.prepare(rowBytes)
    // A run ends at the row's end or the next restart, whichever comes first. With a width of 10
    // and an interval of 4, the first row is read as 4, 4 and 2 pixels, and the second begins with
    // the 2 that complete the interval.
    for (let x = 0, count = width; x < width; x += count, count = width - x) {
      const pixel = y * width + x
      const inInterval = restartInterval > 0 ? pixel % restartInterval : pixel
      if (inInterval === 0 && pixel > 0) source.passRestart(0)
      if (restartInterval > 0) count = Math.min(count, restartInterval - inInterval)
      readDifferences(source, tables, differences, count * stride)
      for (let offset = 0; offset < stride; offset++) {
        const at = pixel * step + components[offset]!.place
        const run = { samples, at, step, above: width * step, differences, offset, stride, count }
        if (inInterval === 0) addToLeft(run, neutral)
        else if (selector === 1) addToLeft(run, samples[at - run.above]!)
        else addToNeighbours(run, selector)
      }
    }
  }
  source.expectData(source.bit)
  if (pointTransform > 0) {
    for (let at = 0; at < samples.length; at += width * step) {
      await pause.ifDue()
      // Other components keep their values, since their samples do not belong to this scan.
      for (const { place } of components)
        shiftLeft(samples, at + place, at + width * step, step, pointTransform)
    }
  }
}

/**
 * Works on a local copy of the bit position, which must be written back before
 * `readLongDifference` moves it and fetched again afterwards.
 */
function readDifferences(
  source: BitSource,
  tables: HuffmanTable[],
  differences: Int32Array,
  count: number,
): void {
  const { view } = source
  let { bit } = source
  for (let i = 0, component = 0; i < count; i++) {
    const table = tables[component]!
    if (++component === tables.length) component = 0
    const window = view.getInt32(bit >>> 3) << (bit & 7)
    const entry = table.lookup[window >>> LOOKUP_SHIFT]!
    // An entry packs the bits to advance (low 5), the length of the code (next 5) and the size of
    // the value (next 4). 4199 means 7 bits in all: a code of 3 and a value of 4. An entry of 0
    // leaves the code to the slower path.
    if (entry !== 0) {
      differences[i] = extend(window << ((entry >>> 5) & 31), (entry >>> 10) & 15)
      bit += entry & 31
    } else {
      source.bit = bit
      differences[i] = readLongDifference(source, table)
      bit = source.bit
    }
  }
  source.bit = bit
}

function readLongDifference(source: BitSource, table: HuffmanTable): number {
  const size = decodeSymbol(source, table)
  if (size > 16) throw invalidCode(source)
  // Size 16 has no value bits after its code: the difference is 32,768.
  return size === 16 ? 32_768 : receiveValue(source, size)
}

/** Predicts each sample to be like the one to its left. */
function addToLeft({ samples, at, step, differences, offset, stride, count }: Run, before: number): void {
  let left = before
  for (let i = 0, from = offset, to = at; i < count; i++, from += stride, to += step) {
    // Sums wrap at 16 bits, so 65,535 + 2 becomes 1, and a negative sum comes round from the top.
    left = (left + differences[from]!) & 0xffff
    samples[to] = left
  }
}

function addToNeighbours(run: Run, selector: number): void {
  const { samples, at, step, above, differences, offset, stride, count } = run
  // The first sample is predicted from the one above, whatever the selector. Its upper neighbour
  // then serves as `aboveLeft` for the second.
  let aboveLeft = samples[at - above]!
  let left = (aboveLeft + differences[offset]!) & 0xffff
  samples[at] = left
  for (let i = 1, from = offset + stride, to = at + step; i < count; i++, from += stride, to += step) {
    const up = samples[to - above]!
    left = (predict(selector, left, up, aboveLeft) + differences[from]!) & 0xffff
    samples[to] = left
    aboveLeft = up
  }
}

/**
 * Selector 1 never arrives here, and 7 takes the default. For a = 10, b = 20 and c = 15, selectors
 * 4 to 7 give 15, 12, 17 and 15; the shift rounds down, so -5 >> 1 is -3.
 */
function predict(selector: number, a: number, b: number, c: number): number {
  switch (selector) {
    case 2:
      return b
    case 3:
      return c
    case 4:
      return a + b - c
    case 5:
      return a + ((b - c) >> 1)
    case 6:
      return b + ((a - c) >> 1)
    default:
      return (a + b) >> 1
  }
}

function shiftLeft(samples: Samples, from: number, to: number, step: number, bits: number): void {
  for (let at = from; at < to; at += step) samples[at]! <<= bits
}
