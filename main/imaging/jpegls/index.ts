/**
 * Decodes JPEG-LS pictures as DICOM files hold them. The one library there is, which the tests compare with, takes longer and holds
 * the event loop up for a whole picture.
 */

import { t } from '../../app'
import { type FrameDecodeRequest, toRequestedBytes } from '../jpeg/frame-request'
import { selectPicture } from '../jpeg/pictures'
import { decodeJpegLs } from './decode'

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
  data: Uint8Array,
  request: FrameDecodeRequest,
): Promise<JpegLsFrameResult> {
  const picture = await selectPicture(data, request.frameIndex, 'jpegls')
  const image = await decodeJpegLs(picture)
  const { precision, near } = image
  return {
    bytes: await toRequestedBytes(image, request, 'jpegls'),
    photometric: request.photometric,
    precision,
    near,
    nearWarning: near > 0 ? t('dicom.jpegls.perda_controlada', { near }) : null,
  }
}
