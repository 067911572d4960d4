import { pause, t } from '../../app'
import { bytesPerSample, type DicomPixelSpec } from './pixel-spec'

const HEADER_BYTES = 64
const MAX_SEGMENTS = 15

/**
 * Unpacks a frame whose every byte of a pixel has a segment of its own, the highest first. The answer is
 * little-endian, with all values of one colour before those of the next.
 */
export async function decodeRleFrame(frame: Buffer, spec: DicomPixelSpec): Promise<Buffer> {
  const segments = splitSegments(frame)
  const sampleBytes = bytesPerSample(spec)
  const expected = spec.samplesPerPixel * sampleBytes
  if (segments.length < expected) {
    const values = { segmentos: segments.length, exigidos: expected }
    throw new Error(t('erro.dicom.rle_segmentos_insuficientes', values))
  }
  const pixels = spec.rows * spec.columns
  const decoded = Buffer.alloc(pixels * expected)
  for (const [i, segment] of segments.slice(0, expected).entries()) {
    const sample = Math.floor(i / sampleBytes)
    const byte = sampleBytes - 1 - (i % sampleBytes)
    const plane = decoded.subarray(sample * pixels * sampleBytes + byte, (sample + 1) * pixels * sampleBytes)
    await unpackBits(segment, plane, sampleBytes)
  }
  return decoded
}

function splitSegments(frame: Buffer): Buffer[] {
  if (frame.length < HEADER_BYTES) throw new Error(t('erro.dicom.rle_cabecalho_incompleto'))
  const count = frame.readUInt32LE(0)
  if (count < 1 || count > MAX_SEGMENTS) throw new Error(t('erro.dicom.rle_segmentos_invalidos'))
  const starts = Array.from({ length: count }, (_, i) => frame.readUInt32LE(4 * (i + 1)))
  return starts.map((start, i) => {
    const end = starts[i + 1] ?? frame.length
    if (start < HEADER_BYTES || end < start || end > frame.length) {
      throw new Error(t('erro.dicom.rle_deslocamentos_fora'))
    }
    return frame.subarray(start, end)
  })
}

/** Fills every `step`-th byte of the plane. */
async function unpackBits(segment: Buffer, plane: Buffer, step: number): Promise<void> {
  let place = { read: 0, written: 0 }
  while (place.read < segment.length && place.written < plane.length) {
    place = unpackRuns(segment, place.read, plane, place.written, step)
    await pause.ifDue()
  }
  if (place.written < plane.length) throw new Error(t('erro.dicom.rle_segmento_curto'))
}

const RUNS_AT_ONCE = 20_000

function unpackRuns(segment: Buffer, from: number, plane: Buffer, to: number, step: number) {
  let read = from
  let written = to
  for (let run = 0; run < RUNS_AT_ONCE && read < segment.length && written < plane.length; run++) {
    const control = segment[read++]!
    if (control < 128) {
      const end = Math.min(read + control + 1, segment.length)
      for (; read < end; written += step) plane[written] = segment[read++]!
    } else if (control > 128 && read < segment.length) {
      const value = segment[read++]!
      const end = written + step * (257 - control)
      for (; written < end; written += step) plane[written] = value
    }
  }
  return { read, written }
}
