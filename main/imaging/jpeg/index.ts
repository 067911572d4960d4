/**
 * Decodes JPEG pictures as DICOM files hold them: baseline, extended and lossless. No library does all three, nor hands the event
 * loop back on the way; two that do one each are the judges in the tests.
 */

import { decodeJpeg } from './decode'
import { type FrameDecodeRequest, toRequestedBytes } from './frame-request'
import { selectPicture } from './pictures'
import type { JpegProcess } from './scan'

export type { FrameDecodeRequest } from './frame-request'

export interface JpegFrameResult {
  /** Little-endian, `bitsAllocated` each, the samples of a pixel beside each other. */
  bytes: Buffer
  /** "RGB" when the decoder converted YCbCr, else as requested. */
  photometric: string
  precision: number
  process: JpegProcess
}

/** Rejects with the sentence that the user reads. */
export async function decodeJpegFrame(
  data: Uint8Array,
  request: FrameDecodeRequest,
): Promise<JpegFrameResult> {
  const picture = await selectPicture(data, request.frameIndex, 'jpeg')
  const image = await decodeJpeg(picture, request.photometric)
  const { precision, process, colorTransformed } = image
  return {
    bytes: await toRequestedBytes(image, request, 'jpeg'),
    photometric: colorTransformed ? 'RGB' : request.photometric,
    precision,
    process,
  }
}
