import { pause, t } from '../../app'
import { swapForeignOrder } from './byte-order'

const TYPE_FLOAT_DSCALE = 0
const CLASS_FLOAT = 1
const FILL_DEFINED = 1
const FILL_VALUE_AT = 8
const HEADER_BYTES = 21
const ELEMENTS_PER_TURN = 16 * 1024

/** What the filter was told when the chunk was written. */
interface Parameters {
  isFloat: boolean
  factor: number
  count: number
  size: 4 | 8
  bigEndian: boolean
  /** Little-endian, like the minimum and the packed values in every file. */
  fill: Buffer | null
}

/**
 * Undoes the filter that keeps of each value only its distance from the chunk's minimum, packed into as few bits as
 * the largest needs, and for floating point only some decimals of it.
 */
export async function undoScaleOffset(
  clientData: number[],
  bytes: Buffer,
  chunkBytes: number,
): Promise<Buffer> {
  const parameters = parseParameters(clientData)
  const { isFloat, factor, size, bigEndian } = parameters
  const count = Math.min(parameters.count, Math.floor(chunkBytes / size))
  // Such integers were not packed at all.
  if (!isFloat && factor === 8 * size) return bytes
  if (bytes.length < HEADER_BYTES) throw new Error('Bloco scaleoffset truncado (cabeçalho incompleto).')
  const bits = bytes.readUInt32LE(0)
  if (bits > 64) {
    throw new Error(`Filtro scaleoffset com ${bits} bits por valor: fora do previsto pela especificação.`)
  }
  const packed = bytes.subarray(HEADER_BYTES)
  if (packed.length < Math.ceil((count * bits) / 8)) {
    throw new Error(
      `Bloco scaleoffset truncado: ${packed.length} bytes para ${count} valores de ${bits} bits.`,
    )
  }
  const out = Buffer.alloc(count * size)
  const minimum = bytes.subarray(5, 5 + size)
  const values = new PackedValues(packed, bits)
  for (let first = 0; first < count; first += ELEMENTS_PER_TURN) {
    await pause.ifDue()
    const end = Math.min(count, first + ELEMENTS_PER_TURN)
    // Values too far apart for fewer bits stand there as they are.
    if (bits === 8 * size) packed.copy(out, first * size, first * size, end * size)
    else if (isFloat) unpackFloats(values, out, minimum, parameters, first, end)
    else unpackIntegers(values, out, minimum, parameters, first, end)
  }
  await swapForeignOrder(out, { size, littleEndian: !bigEndian })
  return out
}

function parseParameters(clientData: number[]): Parameters {
  if (clientData.length < 7) throw new Error('Filtro scaleoffset com parâmetros incompletos no arquivo HDF5.')
  const [scaleType, factor = 0, count = 0, cls, size, , byteOrder, fillState] = clientData
  const isFloat = cls === CLASS_FLOAT
  if (isFloat && scaleType !== TYPE_FLOAT_DSCALE) {
    throw new Error(t('erro.hdf5.escala'))
  }
  if (size !== 4 && size !== 8) {
    throw new Error(`Filtro scaleoffset com elemento de ${size} bytes não é suportado.`)
  }
  const fillWords = clientData.slice(FILL_VALUE_AT, FILL_VALUE_AT + size / 4)
  const hasFill = fillState === FILL_DEFINED && fillWords.length > 0
  return {
    isFloat,
    factor: factor | 0,
    count,
    size,
    bigEndian: byteOrder === 1,
    fill: hasFill ? Buffer.from(Uint32Array.of(...fillWords, 0).buffer).subarray(0, size) : null,
  }
}

/** Reads whole numbers of the same few bits, the most significant first. */
class PackedValues {
  private position = 0
  /** Bits of the byte there that are still to come. */
  private free = 8
  /** Of the value read last: its upper and lower 32 bits. */
  high = 0
  low = 0

  constructor(
    private readonly bytes: Buffer,
    private readonly bits: number,
  ) {}

  next(): void {
    const lowBits = Math.min(32, this.bits)
    this.high = this.take(this.bits - lowBits)
    this.low = this.take(lowBits)
  }

  /** The largest number stands for the fill value. */
  get isMarker(): boolean {
    const { bits, low, high } = this
    return bits > 0 && low === ones(Math.min(32, bits)) && high === ones(Math.max(0, bits - 32))
  }

  private take(count: number): number {
    let value = 0
    for (let left = count; left > 0; ) {
      const taken = Math.min(this.free, left)
      this.free -= taken
      left -= taken
      const part = (this.bytes[this.position]! >> this.free) & ((1 << taken) - 1)
      value = value * (1 << taken) + part
      if (this.free === 0) {
        this.free = 8
        this.position++
      }
    }
    return value
  }
}

function ones(bits: number): number {
  return 2 ** bits - 1
}

function unpackFloats(
  values: PackedValues,
  out: Buffer,
  minimumBytes: Buffer,
  { size, factor, fill }: Parameters,
  first: number,
  end: number,
) {
  const minimum = size === 4 ? minimumBytes.readFloatLE() : minimumBytes.readDoubleLE()
  const scale = 10 ** factor
  for (let i = first; i < end; i++) {
    values.next()
    if (fill && values.isMarker) fill.copy(out, i * size)
    // The library rounds each step to the element's precision.
    else if (size === 4) out.writeFloatLE(Math.fround(Math.fround(values.low) / scale) + minimum, 4 * i)
    else out.writeDoubleLE((values.high * 2 ** 32 + values.low) / scale + minimum, 8 * i)
  }
}

/** In halves of 32 bits, so that large values stay exact, with a sign or without. */
function unpackIntegers(
  values: PackedValues,
  out: Buffer,
  minimum: Buffer,
  { size, fill }: Parameters,
  first: number,
  end: number,
) {
  const low = minimum.readUInt32LE(0)
  const high = size === 8 ? minimum.readUInt32LE(4) : 0
  for (let i = first; i < end; i++) {
    values.next()
    if (fill && values.isMarker) fill.copy(out, i * size)
    else {
      const sum = low + values.low
      out.writeInt32LE(sum | 0, i * size)
      if (size === 8) out.writeInt32LE((high + values.high + (sum >= 2 ** 32 ? 1 : 0)) | 0, 8 * i + 4)
    }
  }
}
