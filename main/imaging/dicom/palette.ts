import { type DataElement, type DataSet, findElement, type TagKey } from './data-set'
import type { PixelReader } from './stored-values'

type Numbers = ArrayLike<number>

/** Of red, green and blue: how the table is described, its colours, and its colours in segments. */
const TABLES: [descriptor: TagKey, plain: TagKey, segmented: TagKey][] = [
  ['x00281101', 'x00281201', 'x00281221'],
  ['x00281102', 'x00281202', 'x00281222'],
  ['x00281103', 'x00281203', 'x00281223'],
]

/** More than any stored value needs: a damaged table could ask for endless ones. */
const MOST_ENTRIES = 65_536

/** Makes the colours that stored values stand for grey, by Rec. 601. Without a table the values stay as they are. */
export function throughPalette(stored: PixelReader, dataSet: DataSet, signed: boolean): PixelReader {
  const [red, green, blue] = TABLES.map((tags) => readTable(dataSet, ...tags))
  const descriptor = findElement(dataSet, TABLES[0]![0])
  if (!descriptor || !red?.length || !green?.length || !blue?.length) return stored
  const firstMapped = wordsOf(dataSet, descriptor)[1] ?? 0
  const begin = signed ? (firstMapped << 16) >> 16 : firstMapped
  const grey = Float64Array.from(
    { length: Math.min(red.length, green.length, blue.length) },
    (_, i) => 0.299 * red[i]! + 0.587 * green[i]! + 0.114 * blue[i]!,
  )
  return (first, values) => {
    stored(first, values)
    lookUp(values, grey, begin)
  }
}

/** Values before the table have its first colour, those behind it the last. */
function lookUp(values: Float64Array, grey: Float64Array, begin: number): void {
  const last = grey.length - 1
  for (let i = 0; i < values.length; i++) {
    values[i] = grey[Math.max(0, Math.min(last, values[i]! - begin))]!
  }
}

function readTable(dataSet: DataSet, descriptorTag: TagKey, plainTag: TagKey, segmentedTag: TagKey): Numbers {
  const descriptor = findElement(dataSet, descriptorTag)
  if (!descriptor) return []
  const [count, , bits] = wordsOf(dataSet, descriptor)
  const entries = count || MOST_ENTRIES
  const plain = findElement(dataSet, plainTag)
  if (plain) {
    // Colours of 8 bits may still take a word each.
    const inWords = plain.length >= 2 * entries
    return (inWords ? wordsOf(dataSet, plain) : bytesOf(dataSet, plain)).slice(0, entries)
  }
  const segmented = findElement(dataSet, segmentedTag)
  if (!segmented) return []
  return expand(bits === 8 ? bytesOf(dataSet, segmented) : wordsOf(dataSet, segmented), bits === 8)
}

function bytesOf({ bytes }: DataSet, { offset, length }: DataElement): Uint8Array {
  return bytes.subarray(offset, offset + Math.max(0, length))
}

function wordsOf({ bytes, littleEndian }: DataSet, { offset, length }: DataElement): Uint16Array {
  const words = new Uint16Array(Math.max(0, Math.floor(length / 2)))
  for (let i = 0, at = offset; i < words.length; i++, at += 2) {
    words[i] = littleEndian ? bytes.readUInt16LE(at) : bytes.readUInt16BE(at)
  }
  return words
}

/** Segments are colours as they are, even steps to a colour, or segments that came before. */
function expand(data: Numbers, inBytes: boolean): number[] {
  const colours: number[] = []
  const add = (from: number, segments: number, copied: boolean) => {
    let at = from
    for (let done = 0; done < segments && at + 1 < data.length && colours.length < MOST_ENTRIES; done++) {
      const kind = data[at]!
      const length = data[at + 1]!
      at += 2
      if (kind === 0) {
        for (let i = 0; i < length; i++) colours.push(data[at + i] ?? 0)
        at += length
      } else if (kind === 1) {
        const start = colours.at(-1) ?? 0
        const step = ((data[at] ?? 0) - start) / length
        for (let i = 1; i <= length; i++) colours.push(Math.round(start + step * i))
        at++
      } else if (kind === 2 && !copied) {
        const parts = inBytes ? [0, 1, 2, 3] : [0, 1]
        const bytes = parts.reduce((sum, i) => sum + (data[at + i] ?? 0) * (inBytes ? 256 : 65_536) ** i, 0)
        at += parts.length
        add(inBytes ? bytes : bytes / 2, length, true)
      } else return
    }
  }
  add(0, Infinity, false)
  return colours
}
