import { pause, t } from '../../app'
import type { DecodedFrame } from './frame'
import type { Codec } from './segments'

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

const SAMPLES_PER_TURN = 1 << 18

/** The samples in little-endian bytes, when they are what the data set says. */
export async function toRequestedBytes(
  { width, height, components, precision, samples }: DecodedFrame,
  { rows, columns, samplesPerPixel, bitsAllocated }: FrameDecodeRequest,
  codec: Codec,
): Promise<Buffer> {
  if (width !== columns || height !== rows) {
    const sizes = { [codec]: `${width} × ${height}`, dicom: `${columns} × ${rows}` }
    throw new Error(t(`erro.${codec}.dimensoes_divergentes`, sizes))
  }
  if (components.length !== samplesPerPixel) {
    const counts = { [codec]: components.length, dicom: samplesPerPixel }
    throw new Error(t(`erro.${codec}.componentes_divergentes`, counts))
  }
  const Samples = { 8: Uint8Array, 16: Uint16Array, 32: Uint32Array }[bitsAllocated]
  if (!Samples) throw new Error(t(`erro.${codec}.bits_alocados_invalidos`, { bits: bitsAllocated }))
  if (precision > bitsAllocated) {
    throw new Error(t(`erro.${codec}.precisao_excede`, { bits: precision, alocados: bitsAllocated }))
  }
  // Every machine that this runs on is little-endian itself.
  if (samples instanceof Samples) return Buffer.from(samples.buffer)
  const converted = new Samples(samples.length)
  for (let at = 0; at < samples.length; at += SAMPLES_PER_TURN) {
    await pause.ifDue()
    converted.set(samples.subarray(at, at + SAMPLES_PER_TURN), at)
  }
  return Buffer.from(converted.buffer)
}
