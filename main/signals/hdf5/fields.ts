/** Stands for an address that the file leaves open. */
export const UNDEFINED_ADDRESS = -1

/** How many bytes the file's addresses and lengths take. */
export interface FieldSizes {
  offsetSize: number
  lengthSize: number
}

/** A little-endian whole number of 1 to 8 bytes. */
export function readUIntN(bytes: Buffer, position: number, size: number): number {
  if (size < 1 || size > 8)
    throw new Error(`Campo numérico de ${size} byte(s) não é suportado neste leitor HDF5.`)
  // A short buffer must end in this sentence and not in the RangeError that Buffer itself would
  // throw.
  if (position + size > bytes.length) {
    throw new Error('Estrutura HDF5 truncada: campo numérico além do fim do bloco.')
  }
  if (size <= 6) return bytes.readUIntLE(position, size)
  // readUIntLE takes at most 6 bytes, so the upper size − 4 bytes are read apart: a lower half of
  // 5 and an upper half of 1 give 4294967301.
  const value = bytes.readUIntLE(position + 4, size - 4) * 2 ** 32 + bytes.readUInt32LE(position)
  if (value > Number.MAX_SAFE_INTEGER) {
    throw new Error('Valor de 64 bits acima do limite seguro (2^53 − 1) em estrutura HDF5.')
  }
  return value
}

/**
 * The bytes are compared before they are read as a number: eight of 0xff would exceed the safe
 * limit, and readUIntN would throw instead of telling that the address is undefined.
 */
export function readAddress(bytes: Buffer, position: number, size: number): number {
  if (position + size > bytes.length) {
    throw new Error('Estrutura HDF5 truncada: endereço além do fim do bloco.')
  }
  for (let i = 0; i < size; i++) {
    if (bytes[position + i] !== 0xff) return readUIntN(bytes, position, size)
  }
  return UNDEFINED_ADDRESS
}

/** Reads the fields of a structure one after the other. */
export class Cursor {
  constructor(
    private readonly buffer: Buffer,
    private readonly sizes: FieldSizes,
    private position = 0,
  ) {}

  get remaining(): number {
    return this.buffer.length - this.position
  }

  u8(): number {
    if (this.remaining < 1) throw new Error('Estrutura HDF5 truncada ao ler um byte.')
    return this.buffer[this.position++]!
  }

  u16(): number {
    return this.uvar(2)
  }

  u32(): number {
    return this.uvar(4)
  }

  uvar(size: number): number {
    const value = readUIntN(this.buffer, this.position, size)
    this.position += size
    return value
  }

  offset(): number {
    const address = readAddress(this.buffer, this.position, this.sizes.offsetSize)
    this.position += this.sizes.offsetSize
    return address
  }

  length(): number {
    return this.uvar(this.sizes.lengthSize)
  }

  bytes(count: number): Buffer {
    if (this.remaining < count) throw new Error('Estrutura HDF5 truncada ao ler um bloco de bytes.')
    this.position += count
    // Shares its memory with the structure's buffer; nothing is copied.
    return this.buffer.subarray(this.position - count, this.position)
  }

  skip(count: number): void {
    // Not checked here: past the end `remaining` turns negative, and the next read throws.
    this.position += count
  }
}

/** The text before the first NUL. */
export function textOf(bytes: Buffer): string {
  const end = bytes.indexOf(0)
  return bytes.toString('utf8', 0, end < 0 ? bytes.length : end)
}

/**
 * Compares 4 bytes, so the signature must have 4 characters. A shorter buffer gives a shorter text
 * and so false.
 */
export function hasSignature(bytes: Buffer, signature: string): boolean {
  return bytes.toString('latin1', 0, 4) === signature
}
