import { t } from '../../app'

/** What a decoder is told about a frame. */
export interface FrameDecodeRequest {
  rows: number
  columns: number
  samplesPerPixel: number
  bitsAllocated: number
  /** Which of the pictures in the bytes. */
  frameIndex: number
  photometric: string
}

interface DecodedFrame {
  /** Little-endian, the values of a pixel beside each other. */
  bytes: Buffer
  /** "RGB" when the decoder made it so. */
  photometric: string
  /** That values may differ from the original ones, and by how much. */
  nearWarning?: string | null
}

export async function decodeCompressed(
  decoding: 'jpeg' | 'jpegls',
  _bytes: Buffer,
  _request: FrameDecodeRequest,
): Promise<DecodedFrame> {
  throw new Error(t('estado.indisponivel'))
}
