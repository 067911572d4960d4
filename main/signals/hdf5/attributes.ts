/*
 * Collects the attributes of one HDF5 object into a map from name to value. They come from two
 * places: messages in the object header, and dense storage that an Attribute Info message points
 * to. Either way the raw body goes through parseAttributeMessage, which takes it apart into name,
 * type, dataspace and data. A failure in one attribute's body drops that attribute alone, while a
 * failure in reading the header or in walking the dense storage rejects the whole call.
 */
import { swapForeignOrder } from './byte-order'
import { type H5Context, oncePerFile } from './context'
import { parseDataspace } from './dataspace'
import { parseDatatype } from './datatype'
import { type DenseUse, readDenseStorage } from './dense-storage'
import { Cursor, textOf } from './fields'
import { MSG, messageBody, readMessage, readObjectHeader } from './object-header'
import type { H5Attribute } from './types'
import { decodeElements } from './values'

/**
 * Bit 0 marks a shared datatype and bit 1 a shared dataspace; either makes the test below
 * non-zero.
 */
const SHARED_TYPE_OR_SPACE = 3

const DENSE: DenseUse = {
  message: 'Attribute Info',
  creationIndexBytes: 2,
  type: 8,
  name: 'o índice de nomes de atributos',
  heapIdOf: (record) => record.subarray(0, 8),
}

/** What an object says of itself, by name; without the attributes that cannot be decoded. */
export const readAttributes = oncePerFile(
  async (context, address: number): Promise<Map<string, H5Attribute>> => {
    const attributes = new Map<string, H5Attribute>()
    const messages = await readObjectHeader(context, address)
    for (const message of messages) {
      if (message.type !== MSG.ATTRIBUTE) continue
      const found = await parsedOrNull(context, () => messageBody(context, message))
      if (found) attributes.set(found.name, found.value)
    }
    const info = await readMessage(context, messages, MSG.ATTRIBUTE_INFO)
    if (!info) return attributes
    for await (const read of readDenseStorage(context, info, DENSE)) {
      const found = await parsedOrNull(context, read)
      // A name already met in the header wins over the same name in dense storage.
      if (found && !attributes.has(found.name)) attributes.set(found.name, found.value)
    }
    return attributes
  },
)

interface NamedAttribute {
  name: string
  value: H5Attribute
}

async function parsedOrNull(context: H5Context, read: () => Promise<Buffer>): Promise<NamedAttribute | null> {
  try {
    // Without this await a rejected parse would pass by the catch and reach the caller.
    return await parseAttributeMessage(context, await read())
  } catch {
    return null
  }
}

async function parseAttributeMessage(context: H5Context, body: Buffer): Promise<NamedAttribute> {
  const cursor = new Cursor(body, context)
  const version = cursor.u8()
  if (version < 1 || version > 3) {
    throw new Error(`Mensagem Attribute versão ${version} não é suportada (aceitas: 1 a 3).`)
  }
  const flags = cursor.u8()
  const sizes = [cursor.u16(), cursor.u16(), cursor.u16()]
  if (version === 3) cursor.skip(1) // the name's character set
  const [nameField, typeField, spaceField] = sizes.map((size) => {
    const field = cursor.bytes(size)
    // Version 1 pads each field to a multiple of 8: for a size of 13, -13 & 7 skips 3 bytes.
    if (version === 1) cursor.skip(-size & 7)
    return field
  }) as [Buffer, Buffer, Buffer]
  const name = textOf(nameField)
  // Version 1 keeps this byte reserved, so its bits mean nothing there.
  if (version > 1 && flags & SHARED_TYPE_OR_SPACE) {
    throw new Error(
      `Atributo "${name}" usa tipo ou dataspace compartilhado, o que este leitor não interpreta.`,
    )
  }
  const { type, arrayDims } = parseDatatype(context, typeField)
  if (type.kind === 'nao-suportado') {
    throw new Error(`Atributo "${name}" usa um tipo ${type.unsupported}, não interpretado.`)
  }
  const { dims, scalar } = parseDataspace(context, spaceField)
  // A scalar has no dimensions and keeps the initial 1; a null dataspace has the dimension 0 and
  // gives 0.
  const count = [...dims, ...arrayDims].reduce((product, size) => product * size, 1)
  const data = cursor.bytes(cursor.remaining)
  if (count * type.size > data.length) throw new Error(`Atributo "${name}" truncado.`)
  const values = await decodeElements(context, type, count, async (memory) => {
    memory.set(data.subarray(0, memory.length))
    await swapForeignOrder(memory, type)
  })
  // A bigint becomes a plain number, exact only up to 2^53.
  const list = Array.isArray(values) ? values : Array.from<number | bigint, number>(values, Number)
  // An attribute with one dimension of length 1 stays a list; a lone value is unwrapped only for a
  // scalar dataspace.
  return { name, value: scalar && list.length === 1 ? list[0]! : list }
}
