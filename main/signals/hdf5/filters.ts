import { promisify } from 'node:util'
import { inflate as inflateCallback } from 'node:zlib'
import { messageOf } from '../../../shared/result'
import { pause, t } from '../../app'
import type { H5Filter } from './layout'
import { undoScaleOffset } from './scale-offset'

const inflate = promisify<Buffer, object, Buffer>(inflateCallback)

/** Checksums and headers that other filters put around a chunk's bytes. */
const EXTRA_BYTES = 64
/** No stream holds more than that for each of its bytes. */
const MAX_INFLATION = 1032
/** Measured: more at a time leave the processor's cache, and take twice as long each. */
const ELEMENTS_PER_TURN = 1024

/** The bytes of a chunk, `chunkBytes` in the end, as they were before a filter. */
export async function undoFilter(
  filter: H5Filter,
  bytes: Buffer,
  elementSize: number,
  chunkBytes: number,
): Promise<Buffer> {
  switch (filter.id) {
    case 1:
      return undoDeflate(bytes, chunkBytes)
    case 2:
      return undoShuffle(bytes, filter.clientData[0] || elementSize)
    case 3:
      return bytes.length < 4 ? bytes : bytes.subarray(0, -4)
    case 6:
      return undoScaleOffset(filter.clientData, bytes, chunkBytes)
    default: {
      const name = filter.name && ` ("${filter.name}")`
      throw new Error(t('erro.hdf5.filtro', { filtro: `${filter.id}${name}` }))
    }
  }
}

async function undoDeflate(bytes: Buffer, chunkBytes: number): Promise<Buffer> {
  const maxOutputLength = chunkBytes + EXTRA_BYTES
  // All in one piece, but no more memory than the stream can fill.
  const chunkSize = Math.min(maxOutputLength, MAX_INFLATION * bytes.length + EXTRA_BYTES)
  try {
    return await inflate(bytes, { maxOutputLength, chunkSize })
  } catch (error) {
    throw new Error(`Falha ao descomprimir um bloco gzip do HDF5: ${messageOf(error)}`)
  }
}

/** The first bytes of all elements come first, then their second ones, and so on. */
async function undoShuffle(bytes: Buffer, width: number): Promise<Buffer> {
  const count = Math.floor(bytes.length / width)
  if (width <= 1 || count <= 1) return bytes
  const out = Buffer.allocUnsafeSlow(bytes.length)
  for (let first = 0; first < count; first += ELEMENTS_PER_TURN) {
    await pause.ifDue()
    const end = Math.min(count, first + ELEMENTS_PER_TURN)
    gather(bytes, out, width, count, first, end)
  }
  bytes.copy(out, count * width, count * width)
  return out
}

function gather(from: Uint8Array, to: Uint8Array, width: number, count: number, first: number, end: number) {
  for (let b = 0; b < width; b++) {
    for (let e = first, source = b * count + first, at = first * width + b; e < end; e++, at += width) {
      to[at] = from[source++]!
    }
  }
}
