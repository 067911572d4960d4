/** Decodes JPEG pictures as DICOM files hold them: baseline, extended and lossless. */

import { t } from '../../app'

/** What the data set says of a frame, and which of the pictures in its bytes is wanted. */
export interface FrameDecodeRequest {
  rows: number
  columns: number
  samplesPerPixel: number
  bitsAllocated: number
  /** From 0. */
  frameIndex: number
  photometric: string
}

export interface JpegFrameResult {
  /** Little-endian, `bitsAllocated` each, the samples of a pixel beside each other. */
  bytes: Buffer
  /** "RGB" when the decoder converted YCbCr, else as requested. */
  photometric: string
  precision: number
  process: 'baseline' | 'extended' | 'lossless'
}

/** Rejects with the sentence that the user reads. */
export async function decodeJpegFrame(
  _data: Uint8Array,
  _request: FrameDecodeRequest,
): Promise<JpegFrameResult> {
  throw new Error(t('estado.indisponivel'))
}
