import { t } from '../../app'
import { type ColorHints, shouldTransformColor, ycbcrToRgb } from './color'
import { type JpegFrame, type JpegProcess, parseJpegFrame } from './frame'
import { reconstruct } from './reconstruct'
import { decodeScan } from './scan'
import { DRI, EOI, nextSegment, readUint16, type Segment, SOS } from './segments'
import { readHuffmanTables, readQuantization, type Tables } from './tables'

export interface JpegImage {
  width: number
  height: number
  components: number
  precision: number
  process: JpegProcess
  /** Those of a pixel beside each other. */
  samples: Uint8Array | Uint16Array
  /** Whether YCbCr became RGB. */
  colorTransformed: boolean
}

interface DecodeState extends ColorHints, Tables {
  frame: JpegFrame | null
  restartInterval: number
}

const PROCESSES: Record<number, JpegProcess> = { 192: 'baseline', 193: 'extended', 195: 'lossless' }
const DHT = 0xc4
const DQT = 0xdb
const APP0 = 0xe0
const APP14 = 0xee

/** Decodes one picture. `photometric` is what the data set says of its colours. */
export async function decodeJpeg(data: Uint8Array, photometric: string): Promise<JpegImage> {
  const state: DecodeState = {
    frame: null,
    quantization: [],
    dc: [],
    ac: [],
    restartInterval: 0,
    adobeTransform: null,
    hasJfif: false,
    photometric,
  }
  let segment = await nextSegment(data, 2, 'jpeg')
  while (segment && segment.marker !== EOI) {
    await readSegment(data, segment, state)
    segment = await nextSegment(data, segment.end, 'jpeg')
  }
  const { frame } = state
  if (!frame) throw new Error(t('erro.jpeg.sem_quadro'))
  if (frame.components.some(({ decoded }) => !decoded)) throw new Error(t('erro.jpeg.sem_varredura'))
  for (const component of frame.components) component.quantization ??= state.quantization[component.table]
  const { width, height, precision, process, components } = frame
  const samples = frame.samples ?? (await reconstruct(frame))
  const colorTransformed = shouldTransformColor(frame, state)
  if (colorTransformed) await ycbcrToRgb(samples, precision)
  return { width, height, precision, process, components: components.length, samples, colorTransformed }
}

async function readSegment(data: Uint8Array, segment: Segment, state: DecodeState): Promise<void> {
  const { marker, start, end } = segment
  const process = PROCESSES[marker]
  if (process) state.frame = parseJpegFrame(data, segment, process)
  else if (marker === DHT) readHuffmanTables(wholeSegment(data, segment), state)
  else if (marker >= 0xc0 && marker <= 0xcf) throw unsupportedFrameError(marker)
  else if (marker === DQT) readQuantization(wholeSegment(data, segment), state)
  else if (marker === DRI) {
    if (end !== start + 2) throw truncated()
    state.restartInterval = readUint16(wholeSegment(data, segment), 0)
  } else if (marker === APP0) state.hasJfif ||= beginsWith(data, start, 'JFIF\0')
  else if (marker === APP14 && end >= start + 12 && beginsWith(data, start, 'Adobe')) {
    state.adobeTransform = data[end - 1] ?? null
  } else if (marker === SOS) await decodeScan(data, segment, state.frame, state, state.restartInterval)
}

function wholeSegment(data: Uint8Array, { start, end }: Segment): Uint8Array {
  if (end > data.length) throw truncated()
  return data.subarray(start, end)
}

function truncated(): Error {
  return new Error(t('erro.jpeg.segmento_truncado'))
}

function beginsWith(data: Uint8Array, start: number, text: string): boolean {
  return String.fromCharCode(...data.subarray(start, start + text.length)) === text
}

function unsupportedFrameError(marker: number): Error {
  if (marker === 0xc2) return new Error(t('erro.jpeg.progressivo_nao_suportado'))
  if (marker >= 0xc9 && marker <= 0xcc) return new Error(t('erro.jpeg.aritmetico_nao_suportado'))
  return new Error(t('erro.jpeg.processo_nao_suportado', { marcador: `SOF${marker - 0xc0}` }))
}
