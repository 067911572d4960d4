/** Decodes JPEG-LS pictures as DICOM files hold them. */

import { t } from '../../app'
import type { FrameDecodeRequest } from '../jpeg'

export interface JpegLsFrameResult {
  /** Little-endian, `bitsAllocated` each, the samples of a pixel beside each other. */
  bytes: Buffer
  /** As requested: colours are never converted. */
  photometric: string
  precision: number
  /** How far a sample may be from the original one. */
  near: number
  /** Says so to the user, when `near` is above 0. */
  nearWarning: string | null
}

/** Rejects with the sentence that the user reads. */
export async function decodeJpegLsFrame(
  _data: Uint8Array,
  _request: FrameDecodeRequest,
): Promise<JpegLsFrameResult> {
  throw new Error(t('estado.indisponivel'))
}
