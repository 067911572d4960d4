import type { SmallSamples } from '../../../shared/imaging'
import { type Samples, STEP, scalingOf, writeFloats } from '../../../shared/samples'
import { pause } from '../../app'
import { bytesPerVoxelOrFail } from './datatypes'
import type { NiftiGeometry } from './geometry'
import type { NiftiParsedHeader } from './header'

const INT64 = 1024

const SMALL = new Map<number, new (buffer: ArrayBuffer, start: number, length: number) => SmallSamples>([
  [2, Uint8Array],
  [4, Int16Array],
  [256, Int8Array],
  [512, Uint16Array],
])

/** The first frame as the file stores it, without copying it; null where that cannot be, or has larger numbers. */
export function firstFrameInPlace(
  imageBytes: Buffer,
  { datatypeCode, littleEndian }: NiftiParsedHeader,
  { bytesPerVoxel, dataOffset, voxelsPerVolume }: NiftiGeometry,
): SmallSamples | null {
  const Numbers = SMALL.get(datatypeCode)
  const start = imageBytes.byteOffset + dataOffset
  if (!Numbers || start % bytesPerVoxel !== 0 || (bytesPerVoxel > 1 && !littleEndian)) return null
  return new Numbers(imageBytes.buffer as ArrayBuffer, start, voxelsPerVolume)
}

/** One frame, scaled, in the order of the file. */
export async function extractVolumeAsFloat32(
  imageBytes: Buffer,
  header: NiftiParsedHeader,
  geometry: NiftiGeometry,
  frame: number,
): Promise<Float32Array> {
  const { voxelsPerVolume, bytesPerVoxel, dataOffset } = geometry
  const values = new Float32Array(voxelsPerVolume)
  const scaling = scalingOf(header.sclSlope, header.sclInter)
  const start = dataOffset + frame * voxelsPerVolume * bytesPerVoxel
  for (let from = 0; from < voxelsPerVolume; from += STEP) {
    const length = Math.min(STEP, voxelsPerVolume - from)
    const samples = samplesOf(imageBytes, header, start + from * bytesPerVoxel, length)
    writeFloats(samples, scaling, values.subarray(from))
    await pause.ifDue()
  }
  return values
}

/** One sample, scaled, in double precision. */
export function readScalarAt(imageBytes: Buffer, header: NiftiParsedHeader, offset: number): number {
  const sample = samplesOf(imageBytes, header, offset, 1)[0]!
  const scaling = scalingOf(header.sclSlope, header.sclInter)
  return scaling ? sample * scaling.slope + scaling.intercept : sample
}

/** In place where typed arrays can read the bytes as they are, else from a copy. */
function samplesOf(imageBytes: Buffer, header: NiftiParsedHeader, offset: number, count: number): Samples {
  const width = bytesPerVoxelOrFail(header.datatypeCode)
  const raw = imageBytes.subarray(offset, offset + count * width)
  const { buffer, byteOffset } = materializeSlice(raw, header.littleEndian, width)
  switch (header.datatypeCode) {
    case 2:
      return new Uint8Array(buffer, byteOffset, count)
    case 4:
      return new Int16Array(buffer, byteOffset, count)
    case 8:
      return new Int32Array(buffer, byteOffset, count)
    case 16:
      return new Float32Array(buffer, byteOffset, count)
    case 64:
      return new Float64Array(buffer, byteOffset, count)
    case 256:
      return new Int8Array(buffer, byteOffset, count)
    case 512:
      return new Uint16Array(buffer, byteOffset, count)
    case 768:
      return new Uint32Array(buffer, byteOffset, count)
    default:
      return nearestDoubles(new Uint32Array(buffer, byteOffset, count * 2), header.datatypeCode === INT64)
  }
}

/** The bytes in our byte order, at an offset that their width divides. */
function materializeSlice(raw: Buffer, littleEndian: boolean, width: number): Buffer {
  if (width === 1 || (littleEndian && raw.byteOffset % width === 0)) return raw
  const copy = Buffer.allocUnsafeSlow(raw.length)
  raw.copy(copy)
  return littleEndian ? copy : swapBytes(copy, width)
}

function swapBytes(bytes: Buffer, width: number): Buffer {
  if (width === 2) return bytes.swap16()
  return width === 4 ? bytes.swap32() : bytes.swap64()
}

/** Of 64-bit integers, given as halves: the high half is exact, so that only the sum rounds. */
function nearestDoubles(halves: Uint32Array, signed: boolean): Float64Array {
  const numbers = new Float64Array(halves.length / 2)
  for (let i = 0; i < numbers.length; i++) {
    const high = halves[2 * i + 1]!
    numbers[i] = (signed ? high | 0 : high) * 4_294_967_296 + halves[2 * i]!
  }
  return numbers
}
