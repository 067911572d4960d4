import { pause } from '../../app'
import { bytesPerVoxelOrFail } from './datatypes'
import type { NiftiGeometry } from './geometry'
import type { NiftiParsedHeader } from './header'

const INT64 = 1024

type Samples =
  Uint8Array | Int8Array | Int16Array | Uint16Array | Int32Array | Uint32Array | Float32Array | Float64Array

/** Samples a step: less than a millisecond's work. */
const STEP = 1 << 16

/** One frame, scaled, in the order of the file. */
export async function extractVolumeAsFloat32(
  imageBytes: Buffer,
  header: NiftiParsedHeader,
  geometry: NiftiGeometry,
  frame: number,
): Promise<Float32Array> {
  const { voxelsPerVolume, bytesPerVoxel, dataOffset } = geometry
  const values = new Float32Array(voxelsPerVolume)
  const scaling = scalingOf(header)
  const doubles = new Float64Array(scaling ? STEP : 0)
  const start = dataOffset + frame * voxelsPerVolume * bytesPerVoxel
  for (let from = 0; from < voxelsPerVolume; from += STEP) {
    const length = Math.min(STEP, voxelsPerVolume - from)
    const samples = samplesOf(imageBytes, header, start + from * bytesPerVoxel, length)
    // `set` converts between kinds of arrays five times faster than a loop that has met them all.
    if (scaling) {
      doubles.set(samples)
      scale(doubles, scaling, values.subarray(from, from + length))
    } else {
      values.set(samples, from)
    }
    await pause.ifDue()
  }
  return values
}

/** One sample, scaled, in double precision. */
export function readScalarAt(imageBytes: Buffer, header: NiftiParsedHeader, offset: number): number {
  const sample = samplesOf(imageBytes, header, offset, 1)[0]!
  const scaling = scalingOf(header)
  return scaling ? sample * scaling.slope + scaling.intercept : sample
}

interface Scaling {
  slope: number
  intercept: number
}

/** A slope of 0 switches scaling off, whatever the intercept. */
function scalingOf({ sclSlope, sclInter }: NiftiParsedHeader): Scaling | null {
  const slope = Number.isFinite(sclSlope) ? sclSlope : 0
  const intercept = Number.isFinite(sclInter) ? sclInter : 0
  return slope !== 0 && (slope !== 1 || intercept !== 0) ? { slope, intercept } : null
}

function scale(samples: Float64Array, { slope, intercept }: Scaling, out: Float32Array): void {
  for (let i = 0; i < out.length; i++) out[i] = samples[i]! * slope + intercept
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
