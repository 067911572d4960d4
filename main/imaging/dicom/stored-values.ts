import { bytesPerSample, type DicomPixelSpec } from './pixel-spec'

/** Writes the grey values of the pixels from `first` on, as many as `values` holds. */
export type PixelReader = (first: number, values: Float64Array) => void

/** Where a pixel's value lies in its stored number. */
interface Bits {
  shift: number
  /** Above the value, in 32 bits. */
  unused: number
  signed: boolean
}

type Items = Uint8Array | Uint16Array | Uint32Array

/** `startBit` is the place of the first pixel in the first byte, when each pixel is one bit. */
export function decodeStoredValues(bytes: Buffer, spec: DicomPixelSpec, startBit = 0): PixelReader {
  const { rows, columns, samplesPerPixel, photometric, planarConfiguration } = spec
  const pixels = rows * columns
  if (spec.bitsAllocated === 1) return (first, values) => readBits(bytes, startBit + first, values)
  const bits = bitsOf(spec)
  if (isSubsampled(spec, bytes.length)) return (first, values) => readLuma(bytes, first, values, bits)
  const items = itemsOf(bytes, bytesPerSample(spec), spec.littleEndian)
  const planar = planarConfiguration === 1
  const step = planar ? 1 : samplesPerPixel
  // The first value of a pixel in YBR is its brightness.
  if (samplesPerPixel === 1 || photometric.startsWith('YBR')) {
    return (first, values) => readSample(items, first, step, values, bits)
  }
  return (first, values) => readLuminance(items, first, step, planar ? pixels : 1, values, bits)
}

/** Two pixels share their colour: Y1 Y2 Cb Cr. Some files only say so, and hold all values. */
export function isSubsampled(
  { photometric, samplesPerPixel, rows, columns }: DicomPixelSpec,
  frameBytes: number,
) {
  return photometric === 'YBR_FULL_422' && samplesPerPixel === 3 && frameBytes < 3 * rows * columns
}

function bitsOf({ highBit, bitsStored, signed }: DicomPixelSpec): Bits {
  return {
    shift: Math.min(31, Math.max(0, highBit + 1 - bitsStored)),
    unused: Math.max(0, 32 - bitsStored),
    signed: signed && bitsStored <= 32,
  }
}

/** The stored numbers, on the machine's byte order. */
function itemsOf(bytes: Buffer, itemBytes: number, littleEndian: boolean): Items {
  if (itemBytes === 1) return bytes
  const length = Math.floor(bytes.length / itemBytes)
  const whole = bytes.subarray(0, length * itemBytes)
  const aligned = whole.byteOffset % itemBytes === 0 ? whole : Buffer.from(new Uint8Array(whole).buffer)
  if (!littleEndian) itemBytes === 2 ? aligned.swap16() : aligned.swap32()
  const { buffer, byteOffset } = aligned
  return itemBytes === 2
    ? new Uint16Array(buffer, byteOffset, length)
    : new Uint32Array(buffer, byteOffset, length)
}

function normalize(stored: number, shift: number, unused: number, signed: boolean): number {
  const value = (stored >>> shift) << unused
  return signed ? value >> unused : value >>> unused
}

function readSample(items: Items, first: number, step: number, values: Float64Array, bits: Bits): void {
  const { shift, unused, signed } = bits
  for (let i = 0, at = first * step; i < values.length; i++, at += step) {
    values[i] = normalize(items[at]!, shift, unused, signed)
  }
}

/** Rec. 601. `apart` is the distance between the colours of one pixel. */
function readLuminance(
  items: Items,
  first: number,
  step: number,
  apart: number,
  values: Float64Array,
  bits: Bits,
): void {
  const { shift, unused, signed } = bits
  for (let i = 0, at = first * step; i < values.length; i++, at += step) {
    const red = normalize(items[at]!, shift, unused, signed)
    const green = normalize(items[at + apart]!, shift, unused, signed)
    const blue = normalize(items[at + 2 * apart]!, shift, unused, signed)
    values[i] = 0.299 * red + 0.587 * green + 0.114 * blue
  }
}

function readLuma(bytes: Buffer, first: number, values: Float64Array, bits: Bits): void {
  const { shift, unused, signed } = bits
  for (let i = 0; i < values.length; i++) {
    const pixel = first + i
    values[i] = normalize(bytes[4 * (pixel >> 1) + (pixel & 1)]!, shift, unused, signed)
  }
}

/** The first pixel is the lowest bit of a byte. */
function readBits(bytes: Buffer, first: number, values: Float64Array): void {
  for (let i = 0; i < values.length; i++) {
    const bit = first + i
    values[i] = (bytes[bit >> 3]! >> (bit & 7)) & 1
  }
}
