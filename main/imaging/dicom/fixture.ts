import type { TagKey } from './data-set'

/** A number takes two bytes; bytes that begin with an item get an open end. */
type Value = string | number | Uint8Array
export type Elements = Record<TagKey, Value | undefined>

/** A small DICOM file for tests; by default an image of 2 × 2 pixels of two bytes. */
export function dicomFile(elements: Elements = {}, syntax = '1.2.840.10008.1.2.1'): Buffer {
  const image = { x00280010: 2, x00280011: 2, x7fe00010: new Uint8Array(8) }
  const sorted = Object.entries<Value | undefined>({ ...image, ...elements }).sort()
  const encoded = sorted.map(([tag, value]) => (value === undefined ? [] : encode(tag as TagKey, value)))
  return Buffer.concat([
    Buffer.alloc(128),
    Buffer.from('DICM'),
    encode('x00020010', syntax),
    ...encoded.flat(),
  ])
}

function encode(tag: TagKey, value: Value): Buffer {
  const vr = typeof value === 'number' ? 'US' : typeof value === 'string' ? 'LO' : 'OB'
  const given = typeof value === 'number' ? Buffer.from([value, value >> 8]) : Buffer.from(value)
  // A text of odd length ends with a blank.
  const content = vr === 'LO' && given.length % 2 ? Buffer.concat([given, Buffer.from(' ')]) : given
  const header = Buffer.alloc(vr === 'OB' ? 12 : 8)
  header.writeUInt16LE(Number.parseInt(tag.slice(1, 5), 16), 0)
  header.writeUInt16LE(Number.parseInt(tag.slice(5), 16), 2)
  header.write(vr, 4)
  if (vr !== 'OB') header.writeUInt16LE(content.length, 6)
  else header.writeUInt32LE(content[0] === 0xfe && content[1] === 0xff ? 0xffffffff : content.length, 8)
  return Buffer.concat([header, content])
}

/** Compressed pixels: a table of where frames begin, and fragments. */
export function encapsulated(offsets: number[], ...fragments: Uint8Array[]): Buffer {
  const items = [Buffer.from(Uint32Array.from(offsets).buffer), ...fragments].map((content) => {
    const header = Buffer.from([0xfe, 0xff, 0x00, 0xe0, 0, 0, 0, 0])
    header.writeUInt32LE(content.length, 4)
    return Buffer.concat([header, content])
  })
  return Buffer.concat([...items, Buffer.from([0xfe, 0xff, 0xdd, 0xe0, 0, 0, 0, 0])])
}
