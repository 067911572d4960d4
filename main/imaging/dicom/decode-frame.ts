import { Refusal, t } from '../../app'
import { decodeJpegFrame } from '../jpeg'
import { decodeJpegLsFrame } from '../jpegls'
import type { DataElement } from './data-set'
import { type OpenFile, readAt } from './files'
import { extractEncapsulatedFrame } from './fragments'
import { bytesPerSample, type DicomPixelSpec } from './pixel-spec'
import { decodeRleFrame } from './rle'
import { decodeStoredValues, isSubsampled, type PixelReader } from './stored-values'
import type { Decoding } from './transfer-syntaxes'

export interface DecodedFrame {
  stored: PixelReader
  /** Says that the values may differ from the original ones. */
  lossyWarning?: string
}

/** `pixels` is the Pixel Data element, whose offset is its place in the file. */
export async function decodeFrame(
  file: OpenFile,
  pixels: DataElement,
  decoding: Decoding,
  spec: DicomPixelSpec,
  frameIndex: number,
): Promise<DecodedFrame> {
  if (decoding === 'native' && !(pixels.length < 0 && (await startsWithItem(file, pixels.offset)))) {
    return { stored: await readNative(file, pixels, spec, frameIndex) }
  }
  const { numberOfFrames } = spec
  const { bytes, innerIndex } = await extractEncapsulatedFrame(
    file,
    pixels.offset,
    frameIndex,
    numberOfFrames,
  )
  const request = { ...spec, frameIndex: innerIndex }
  if (decoding === 'jpeg') return { stored: decodedValues(await decodeJpegFrame(bytes, request), spec) }
  if (decoding === 'jpegls') {
    const decoded = await decodeJpegLsFrame(bytes, request)
    const { nearWarning } = decoded
    return { stored: decodedValues(decoded, spec), ...(nearWarning && { lossyWarning: nearWarning }) }
  }
  if (innerIndex > 0) {
    const values = { indice: frameIndex + 1, total: numberOfFrames }
    throw new Error(t('erro.dicom.rle_quadros_inseparaveis', values))
  }
  const unpacked = await decodeRleFrame(bytes, spec)
  return { stored: decodeStoredValues(unpacked, { ...spec, planarConfiguration: 1, littleEndian: true }) }
}

/** A decoder may have changed the colours, and puts the values of a pixel beside each other. */
function decodedValues(decoded: { bytes: Buffer; photometric: string }, spec: DicomPixelSpec): PixelReader {
  const { bytes, photometric } = decoded
  return decodeStoredValues(bytes, { ...spec, photometric, planarConfiguration: 0, littleEndian: true })
}

/** Some files hold compressed pixels, though they name a syntax without compression. */
async function startsWithItem(file: OpenFile, position: number): Promise<boolean> {
  const tag = await readAt(file, position, 4)
  return tag.equals(Buffer.from([0xfe, 0xff, 0x00, 0xe0]))
}

/** Reads only the bytes of the one frame. */
async function readNative(
  file: OpenFile,
  { vr, offset, length }: DataElement,
  spec: DicomPixelSpec,
  frameIndex: number,
): Promise<PixelReader> {
  const available = length > 0 ? length : file.size - offset
  if (available <= 0) throw new Refusal('SEM_PIXELS', t('erro.dicom.pixels_vazios'))
  const pixels = spec.rows * spec.columns
  let start = offset
  let frameBytes = pixels * spec.samplesPerPixel * bytesPerSample(spec)
  let startBit = 0
  if (spec.bitsAllocated === 1) {
    // Frames follow each other bit by bit.
    const bit = frameIndex * pixels
    startBit = bit % 8
    start += Math.floor(bit / 8)
    frameBytes = Math.ceil((startBit + pixels) / 8)
  } else {
    if (isSubsampled(spec, available / spec.numberOfFrames)) frameBytes = 4 * Math.ceil(pixels / 2)
    start += frameIndex * frameBytes
  }
  if (start + frameBytes > Math.min(offset + available, file.size)) {
    throw new Refusal('PIXELS_TRUNCADOS', t('erro.dicom.pixels_truncados'))
  }
  const inWords = vr === 'OW' && !spec.littleEndian && spec.bitsAllocated <= 8
  const bytes = inWords
    ? await readFromWords(file, start, frameBytes, (start - offset) % 2)
    : await readAt(file, start, frameBytes)
  return decodeStoredValues(bytes, spec, startBit)
}

/** Two small pixels share a word, whose second byte comes first in big-endian files. */
async function readFromWords(file: OpenFile, start: number, length: number, before: number): Promise<Buffer> {
  const words = Buffer.alloc(2 * Math.ceil((before + length) / 2))
  await readAt(file, start - before, words.length, words)
  return words.swap16().subarray(before, before + length)
}
