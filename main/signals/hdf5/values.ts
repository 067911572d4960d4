import { pause } from '../../app'
import type { H5Context } from './context'
import type { H5Datatype } from './datatype'
import { Cursor, UNDEFINED_ADDRESS } from './fields'
import { readGlobalHeapObject } from './global-heap'
import type { H5Values } from './types'

const PADDED_WITH_SPACES = 2

const NUMBERS = {
  int8: Int8Array,
  uint8: Uint8Array,
  int16: Int16Array,
  uint16: Uint16Array,
  int32: Int32Array,
  uint32: Uint32Array,
  int64: BigInt64Array,
  uint64: BigUint64Array,
  float32: Float32Array,
  float64: Float64Array,
}

export function isText({ kind }: H5Datatype): boolean {
  return kind === 'string' || kind === 'string-vlen'
}

/** So many numbers or texts, whose bytes `fill` puts into memory that holds zeros. */
export async function decodeElements(
  context: H5Context,
  type: H5Datatype,
  count: number,
  fill: (memory: Uint8Array) => Promise<void>,
): Promise<H5Values> {
  if (isText(type)) {
    const raw = Buffer.alloc(count * type.size)
    await fill(raw)
    return decodeTexts(context, raw, type, count)
  }
  const numbers = new NUMBERS[type.dtype as keyof typeof NUMBERS](count)
  await fill(new Uint8Array(numbers.buffer))
  return numbers
}

async function decodeTexts(
  context: H5Context,
  raw: Buffer,
  type: H5Datatype,
  count: number,
): Promise<string[]> {
  const texts: string[] = []
  for (let i = 0; i < count; i++) {
    await pause.ifDue()
    const element = raw.subarray(i * type.size, (i + 1) * type.size)
    texts.push(
      type.kind === 'string'
        ? trimFixedString(element, type)
        : await readVariableString(context, element, type),
    )
  }
  return texts
}

function trimFixedString(element: Buffer, type: H5Datatype): string {
  let end = element.length
  if (type.padding === PADDED_WITH_SPACES) while (end > 0 && element[end - 1] === 0x20) end--
  else if (element.includes(0)) end = element.indexOf(0)
  return toText(element.subarray(0, end), type)
}

/** The element only says where the text is: its length, its collection and its index there. */
async function readVariableString(context: H5Context, element: Buffer, type: H5Datatype): Promise<string> {
  if (element.length < 8 + context.offsetSize) return ''
  const cursor = new Cursor(element, context)
  const length = cursor.u32()
  const address = cursor.offset()
  if (length === 0 || address === UNDEFINED_ADDRESS) return ''
  return toText(await readGlobalHeapObject(context, address, cursor.u32(), length), type)
}

function toText(bytes: Buffer, { utf8 }: H5Datatype): string {
  return bytes.toString(utf8 ? 'utf8' : 'latin1')
}
