import { decodeText } from './charset'
import { type DataElement, type DataSet, findElement, type TagKey } from './data-set'

/** These hold numbers or bytes, never text. */
const BINARY_VRS = new Set('AT FD FL OB OD OF OL OV OW SL SQ SS SV UL US UV'.split(' '))

/** More than any text that people read; a damaged length may be thousands of times that. */
const MAX_TEXT_BYTES = 16 * 1024

/** The whole value, with the separators between its parts; empty when there is none. */
export function tagText(dataSet: DataSet, tag: TagKey): string {
  const text = storedText(dataSet, tag)
  if (!/[\x1b\x80-\xff]/.test(text)) return clean(text)
  return clean(decodeText(text, storedText(dataSet, 'x00080005')))
}

/** One character for each byte. */
function storedText(dataSet: DataSet, tag: TagKey): string {
  const element = findElement(dataSet, tag)
  if (!element || element.length <= 0 || BINARY_VRS.has(element.vr)) return ''
  const { offset, length } = element
  return dataSet.bytes.toString('latin1', offset, offset + Math.min(length, MAX_TEXT_BYTES))
}

function clean(text: string): string {
  return text.replace(/[\0-\x1f\x7f]/g, ' ').trim()
}

export function splitMultiValue(text: string): string[] {
  return text
    .split('\\')
    .map((part) => part.trim())
    .filter(Boolean)
}

/** The number at the start of a text, with a point or a comma. */
export function parseNumber(text: string): number | null {
  const number = Number.parseFloat(text.replace(',', '.'))
  return Number.isFinite(number) ? number : null
}

export function tagUint16(dataSet: DataSet, tag: TagKey): number | null {
  const element = findElement(dataSet, tag)
  if (!element) return null
  if (element.length === 2) return storedUint(dataSet, element)
  const number = Number.parseInt(firstPart(tagText(dataSet, tag)), 10)
  return Number.isNaN(number) ? null : number
}

/** The first of the 64-bit numbers that an element holds. */
export function tagFloat64(dataSet: DataSet, tag: TagKey): number | null {
  const element = findElement(dataSet, tag)
  if (!element || element.length < 8) return null
  const { bytes, littleEndian } = dataSet
  const number = littleEndian ? bytes.readDoubleLE(element.offset) : bytes.readDoubleBE(element.offset)
  return Number.isFinite(number) ? number : null
}

export function tagNumber(dataSet: DataSet, tag: TagKey): number | null {
  const text = tagText(dataSet, tag)
  const number = parseNumber(firstPart(text))
  const element = findElement(dataSet, tag)
  if (number !== null || !element) return number
  // Some writers store as bytes what should be text. Two blanks are no such number, but an empty text.
  const maybeBytes = BINARY_VRS.has(element.vr) || (!element.vr && text)
  return maybeBytes && (element.length === 2 || element.length === 4) ? storedUint(dataSet, element) : null
}

/** Parts that are no numbers are left out. */
export function tagNumberList(dataSet: DataSet, tag: TagKey): number[] {
  return splitMultiValue(tagText(dataSet, tag))
    .map(parseNumber)
    .filter((number) => number !== null)
}

function firstPart(text: string): string {
  return splitMultiValue(text)[0] ?? text
}

function storedUint({ bytes, littleEndian }: DataSet, { offset, length }: DataElement): number {
  return littleEndian ? bytes.readUIntLE(offset, length) : bytes.readUIntBE(offset, length)
}
