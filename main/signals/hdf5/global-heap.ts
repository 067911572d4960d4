import { pause } from '../../app'
import { fileOffset, type H5Context, oncePerFile } from './context'
import { Cursor, hasSignature } from './fields'

/** Where an object of a collection lies in the file. */
interface Place {
  position: number
  length: number
}

/** The bytes of a text of variable length, as far as `length`. */
export async function readGlobalHeapObject(
  context: H5Context,
  address: number,
  index: number,
  length: number,
): Promise<Buffer> {
  const place = (await readGlobalHeapCollection(context, address)).get(index)
  if (!place) throw new Error(`Objeto ${index} não encontrado na coleção "global heap" em ${address}.`)
  return context.reader.read(place.position, Math.min(length, place.length))
}

const readGlobalHeapCollection = oncePerFile(
  async (context, address: number): Promise<Map<number, Place>> => {
    const { lengthSize, reader } = context
    const headBytes = 8 + lengthSize
    const start = fileOffset(context, address)
    const head = await reader.read(start, headBytes)
    if (!hasSignature(head, 'GCOL')) {
      throw new Error('Coleção "global heap" do HDF5 sem a assinatura "GCOL".')
    }
    const cursor = new Cursor(head, context, 4)
    const version = cursor.u8()
    if (version !== 1) {
      throw new Error(`Coleção "global heap" versão ${version} não é suportada (apenas a versão 1).`)
    }
    cursor.skip(3)
    const end = Math.min(reader.size, start + cursor.length())
    const objects = new Map<number, Place>()
    let position = start + headBytes
    // More objects than there are indexes only a damaged collection has.
    for (let i = 0; i < 2 ** 16 && position + headBytes <= end; i++) {
      await pause.ifDue()
      const fields = new Cursor(await reader.read(position, headBytes), context)
      const index = fields.u16()
      // The free space at the end.
      if (index === 0) break
      fields.skip(6)
      const length = fields.length()
      position += headBytes
      objects.set(index, { position, length: Math.min(length, end - position) })
      position += Math.ceil(length / 8) * 8
    }
    return objects
  },
)
