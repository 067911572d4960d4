/*
 * Finds the superblock and takes from it what all later reading depends on: the widths of
 * addresses and lengths, the base address and the address of the root group. The widths come
 * first, since the position of every later field follows from them.
 */
import { t } from '../../app'
import { Cursor, type FieldSizes, UNDEFINED_ADDRESS } from './fields'
import type { FileAccess } from './file-access'

/** What an HDF5 file begins with. */
export const HDF5_SIGNATURE = Buffer.from('\x89HDF\r\n\x1a\n', 'latin1')

export interface H5Superblock extends FieldSizes {
  baseAddress: number
  rootAddress: number
}

export async function readSuperblock(reader: FileAccess): Promise<H5Superblock> {
  const start = await findSignature(reader)
  // The longest fixed part, and six addresses.
  const bytes = await reader.readUpTo(start, 28 + 6 * 8)
  // The widths aren't known yet; these stand in for them and don't matter while single bytes are
  // read.
  const version = new Cursor(bytes, { offsetSize: 8, lengthSize: 8 }, 8).u8()
  if (version > 3) {
    throw new Error(`Superbloco HDF5 versão ${version} não é suportado (este leitor cobre as versões 0 a 3).`)
  }
  const isOld = version < 2
  const sizes = sizesAt(bytes, isOld ? 13 : 9)
  // Where the base address stands: at 24 in version 0, at 28 in version 1, which has four more
  // bytes before it, and at 12 in the newer ones.
  const cursor = new Cursor(bytes, sizes, isOld ? 24 + 4 * version : 12)
  const baseAddress = cursor.offset()
  // Old: free space, end of file, driver, and where the root group's name is. New: extension and end of file.
  cursor.skip(isOld ? 3 * sizes.offsetSize + sizes.lengthSize : 2 * sizes.offsetSize)
  const rootAddress = cursor.offset()
  if (rootAddress === UNDEFINED_ADDRESS) {
    throw new Error(
      isOld
        ? 'Superbloco HDF5 sem endereço válido para o grupo raiz.'
        : 'Superbloco HDF5 v2/v3 sem endereço do cabeçalho do grupo raiz.',
    )
  }
  return { ...sizes, baseAddress: Math.max(0, baseAddress), rootAddress }
}

/** A block of the user's own may stand before it. */
async function findSignature(reader: FileAccess): Promise<number> {
  const { length } = HDF5_SIGNATURE
  // Tries 0, 512, 1024, 2048 and so on, doubling until the signature would no longer fit in the
  // file.
  for (let start = 0; start + length <= reader.size; start = start ? 2 * start : 512) {
    if (HDF5_SIGNATURE.equals(await reader.read(start, length))) return start
  }
  throw new Error(t('erro.hdf5.sem_assinatura', { assinatura: '\\x89HDF\\r\\n\\x1a\\n' }))
}

function sizesAt(bytes: Buffer, position: number): FieldSizes {
  const cursor = new Cursor(bytes, { offsetSize: 8, lengthSize: 8 }, position)
  const offsetSize = cursor.u8()
  const lengthSize = cursor.u8()
  const refuse = (what: string, size: number) => {
    // Other widths would misplace every field that follows.
    if (size !== 2 && size !== 4 && size !== 8) {
      throw new Error(`${what} de ${size} byte(s) não são suportados (aceitos: 2, 4 ou 8).`)
    }
  }
  refuse('Endereços', offsetSize)
  refuse('Comprimentos', lengthSize)
  return { offsetSize, lengthSize }
}
