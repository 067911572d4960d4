import { pause, t } from '../../app'

/** A tag written as "x" and the group and element in eight hexadecimal digits: Rows is "x00280010". */
export type TagKey = `x${string}`

export const TAG_PIXEL_DATA = 'x7fe00010'

export interface DataElement {
  tag: number
  /** Two letters; empty where the data set leaves them out. */
  vr: string
  /** Of the value's first byte, within the parsed bytes. */
  offset: number
  /** In bytes; -1 for a value that a delimiter ends. */
  length: number
}

export interface Encoding {
  /** Whether each element names its type. */
  explicitVr: boolean
  littleEndian: boolean
}

/**
 * The elements of a file up to its pixels, without those inside sequences. The library that the bench compares with takes half as
 * long again.
 */
export interface DataSet extends Encoding {
  bytes: Buffer
  elements: Map<number, DataElement>
}

/** More bytes are needed; the file is cut short when it has no more. */
export class PastEndError extends Error {
  constructor(readonly neededBytes: number) {
    super(t('erro.dicom.dados_truncados'))
  }
}

const ITEM = idOf('xfffee000')
const ITEM_END = idOf('xfffee00d')
const SEQUENCE_END = idOf('xfffee0dd')
const PIXEL_DATA = idOf(TAG_PIXEL_DATA)

/** The length of these takes four bytes, after two that mean nothing. */
const LONG_VRS = new Set('OB OD OF OL OV OW SQ SV UC UN UR UT UV'.split(' '))

/** Every pair of capital letters, because making a text for each element takes long. */
const VRS = Array.from({ length: 26 * 26 }, (_, i) => {
  const vr = String.fromCharCode(65 + i / 26, 65 + (i % 26))
  return { vr, long: LONG_VRS.has(vr) }
})

const META_ENCODING: Encoding = { explicitVr: true, littleEndian: true }

/** Far above any real file; only keeps a hostile one from filling the memory. */
const MAX_ELEMENTS = 100_000
const ELEMENTS_AT_ONCE = 4096

export function findElement(dataSet: DataSet, tag: TagKey): DataElement | undefined {
  return dataSet.elements.get(idOf(tag))
}

function idOf(tag: TagKey): number {
  return Number.parseInt(tag.slice(1), 16) | 0
}

/** `bytes` may be only the first part of the `totalBytes` that there are: see `PastEndError`. */
export async function parseDataSet(
  bytes: Buffer,
  start: number,
  totalBytes: number,
  encoding: Encoding,
  last = PIXEL_DATA,
): Promise<DataSet> {
  const elements = new Map<number, DataElement>()
  let position = start
  // Some writers leave a few bytes after the last element.
  for (let count = 1; totalBytes - position >= 8; count++) {
    if (count % ELEMENTS_AT_ONCE === 0) await pause.ifDue()
    const element = readElement(bytes, position, encoding)
    elements.set(element.tag, element)
    if (element.tag === last) break
    // Awaiting the others too would take as long as reading them.
    position = element.length < 0 ? await endOfOpen(bytes, element, encoding) : endOf(element)
    if (position > bytes.length) throw new PastEndError(position)
    if (count > MAX_ELEMENTS) throw new Error(t('erro.dicom.dados_danificados'))
  }
  return { bytes, ...encoding, elements }
}

/** What one item of a sequence holds; nothing when there is no such item. */
export async function readItem(dataSet: DataSet, tag: TagKey, index: number): Promise<DataSet | undefined> {
  const sequence = findElement(dataSet, tag)
  return sequence && (await itemsOf(dataSet, sequence, index).next()).value
}

/** The items of a sequence, from the one with the index `first` on. */
export async function* itemsOf(
  dataSet: DataSet,
  sequence: DataElement,
  first = 0,
): AsyncGenerator<DataSet, undefined> {
  const { bytes, littleEndian } = dataSet
  const encoding = { littleEndian, explicitVr: dataSet.explicitVr && sequence.vr !== 'UN' }
  const end = sequence.length < 0 ? bytes.length : endOf(sequence)
  let position = sequence.offset
  for (let i = 0; end - position >= 8; i++) {
    const item = readElement(bytes, position, encoding)
    if (item.tag !== ITEM) return
    if (i >= first) {
      yield await parseDataSet(bytes, item.offset, item.length < 0 ? end : endOf(item), encoding, ITEM_END)
    }
    position = item.length < 0 ? await endOfOpen(bytes, item, encoding) : endOf(item)
    if (i % ELEMENTS_AT_ONCE === 0) await pause.ifDue()
  }
}

/** Where types are left out, only what a value begins with tells. */
export function isSequence({ bytes, littleEndian }: DataSet, element: DataElement): boolean {
  const { tag, vr, offset, length } = element
  if (vr && vr !== 'UN') return vr === 'SQ'
  if (tag === PIXEL_DATA) return false // though compressed ones begin like a sequence
  if (length !== -1 && length < 8) return false
  const encoding = { littleEndian, explicitVr: false }
  return offset + 8 <= bytes.length && readElement(bytes, offset, encoding).tag === ITEM
}

/** The first elements, which are about the file itself and always in the same encoding. */
export function parseMetaGroup(bytes: Buffer, start: number): { dataSet: DataSet; end: number } {
  const elements = new Map<number, DataElement>()
  let end = start
  for (let count = 1; bytes.length - end >= 8 && bytes.readUInt16LE(end) === 0x0002; count++) {
    if (count > MAX_ELEMENTS) throw new Error(t('erro.dicom.dados_danificados'))
    const element = readElement(bytes, end, META_ENCODING)
    elements.set(element.tag, element)
    end = endOf(element)
    if (end > bytes.length) throw new PastEndError(end)
  }
  return { dataSet: { bytes, ...META_ENCODING, elements }, end }
}

function endOf({ offset, length }: DataElement): number {
  return offset + Math.max(length, 0)
}

function readElement(bytes: Buffer, start: number, { explicitVr, littleEndian }: Encoding): DataElement {
  if (start + 8 > bytes.length) throw new PastEndError(start + 8)
  const group = uint16At(bytes, start, littleEndian)
  const tag = (group << 16) | uint16At(bytes, start + 2, littleEndian)
  let vr = ''
  let position = start + 4
  // Items and delimiters never have a type, and some writers forget that of an ordinary element.
  if (explicitVr && group !== 0xfffe && isCapital(bytes[position]!) && isCapital(bytes[position + 1]!)) {
    const type = VRS[26 * (bytes[position]! - 65) + bytes[position + 1]! - 65]!
    vr = type.vr
    position += 4
    if (!type.long) {
      return { tag, vr, offset: position, length: uint16At(bytes, position - 2, littleEndian) }
    }
    if (position + 4 > bytes.length) throw new PastEndError(position + 4)
  }
  const length = littleEndian ? bytes.readUInt32LE(position) : bytes.readUInt32BE(position)
  return { tag, vr, offset: position + 4, length: length === 0xffffffff ? -1 : length }
}

/** The buffer's own methods check what they are given, which shows in folders of thousands of files. */
function uint16At(bytes: Buffer, position: number, littleEndian: boolean): number {
  const first = bytes[position]!
  const second = bytes[position + 1]!
  return littleEndian ? first | (second << 8) : (first << 8) | second
}

export function isCapital(letter: number): boolean {
  return letter >= 65 && letter <= 90
}

/** Passes over a sequence or an item that a delimiter closes, and over the sequences within. */
async function endOfOpen(bytes: Buffer, open: DataElement, encoding: Encoding): Promise<number> {
  let position = open.offset
  // Open sequences and items: odd directly inside a sequence, even inside one of its items.
  const outermost = open.tag === ITEM ? 2 : 1
  let depth = outermost
  // What a sequence of unknown type holds leaves the types out, whatever the rest of the file does.
  let untypedFrom = open.vr === 'UN' ? depth : Infinity
  const untyped = { ...encoding, explicitVr: false }
  for (let count = 1; depth >= outermost; count++) {
    if (count % ELEMENTS_AT_ONCE === 0) await pause.ifDue()
    const inSequence = depth % 2 === 1
    const element = readElement(bytes, position, depth < untypedFrom ? encoding : untyped)
    position = endOf(element)
    if (element.tag === (inSequence ? SEQUENCE_END : ITEM_END)) {
      depth--
      if (depth < untypedFrom) untypedFrom = Infinity
    } else if (inSequence && element.tag !== ITEM) {
      throw new Error(t('erro.dicom.dados_danificados'))
    } else if (element.length < 0) {
      depth++
      if (element.vr === 'UN' && depth < untypedFrom) untypedFrom = depth
    }
  }
  return position
}
