/*
 * Walks the segments of one JPEG picture from its start to EOI, or until no further segment is
 * found, and gathers what they say in a single state object. Tables, restart interval and colour
 * hints are written there by one segment and read by later ones, so each segment is awaited before
 * the next is looked for. A scan fills the frame's samples. After the loop the frame is checked
 * for completeness, and its colours are converted in place where the hints ask for it.
 */
import { t } from '../../app'
import { type ColorHints, shouldTransformColor, ycbcrToRgb } from './color'
import { type DecodedFrame, type Frame, finishFrame, parseFrame } from './frame'
import { decodeScan, type JpegProcess, type ScanSetting } from './scan'
import { DQT, DRI, EOI, nextSegment, readUint16, type Segment, SOS } from './segments'
import { readHuffmanTables, readQuantization } from './tables'

export interface JpegImage extends DecodedFrame {
  process: JpegProcess
  /** Whether YCbCr became RGB. */
  colorTransformed: boolean
}

interface DecodeState extends ScanSetting, ColorHints {
  frame: Frame | null
}

const PROCESSES = new Map<number, JpegProcess>([
  [0xc0, 'baseline'],
  [0xc1, 'extended'],
  [0xc3, 'lossless'],
])
const DHT = 0xc4
const APP0 = 0xe0
const APP14 = 0xee

/** Decodes one picture. `photometric` is what the data set says of its colours. */
export async function decodeJpeg(data: Buffer, photometric: string): Promise<JpegImage> {
  const state: DecodeState = {
    frame: null,
    process: 'baseline',
    quantization: [],
    dc: [],
    ac: [],
    restartInterval: 0,
    adobeTransform: null,
    hasJfif: false,
    photometric,
  }
  // Offset 2 steps over the two bytes of the start marker.
  let segment = await nextSegment(data, 2, 'jpeg')
  while (segment && segment.marker !== EOI) {
    await readSegment(data, segment, state)
    segment = await nextSegment(data, segment.end, 'jpeg')
  }
  // Read after the loop, because the frame header sets it. The initial 'baseline' can't get out:
  // without a frame header, finishFrame throws.
  const { process } = state
  const frame = finishFrame(state.frame, 'jpeg')
  const colorTransformed = shouldTransformColor(frame, process, state)
  if (colorTransformed) await ycbcrToRgb(frame.samples, frame.precision)
  return { ...frame, process, colorTransformed }
}

async function readSegment(data: Buffer, segment: Segment, state: DecodeState): Promise<void> {
  const { marker, start, end } = segment
  // The supported frame markers and DHT must be tested before the range 0xc0 to 0xcf, which
  // contains them and refuses the rest.
  const process = PROCESSES.get(marker)
  if (process) {
    state.frame = parseJpegFrame(data, segment, process)
    state.process = process
  } else if (marker === DHT) readHuffmanTables(wholeSegment(data, segment), state)
  else if (marker >= 0xc0 && marker <= 0xcf) throw unsupportedFrameError(marker)
  else if (marker === DQT) readQuantization(wholeSegment(data, segment), state.quantization)
  else if (marker === DRI) {
    if (end !== start + 2) throw truncated()
    state.restartInterval = readUint16(wholeSegment(data, segment), 0)
  } else if (marker === APP0) state.hasJfif ||= beginsWith(data, start, 'JFIF\0')
  else if (marker === APP14 && end >= start + 12 && beginsWith(data, start, 'Adobe')) {
    // With 12 bytes of content the transform is the last: 5 for the name, 2 each for the version
    // and two sets of flags, then 1. Past the end of the data the index gives undefined, which
    // becomes null.
    state.adobeTransform = data[end - 1] ?? null
  } else if (marker === SOS) {
    if (!state.frame) throw new Error(t('erro.jpeg.sem_quadro'))
    await decodeScan(data, segment, state.frame, state)
  }
}

function parseJpegFrame(data: Buffer, segment: Segment, process: JpegProcess): Frame {
  const lossless = process === 'lossless'
  const frame = parseFrame(data, segment, 'jpeg', (bits) =>
    lossless ? bits >= 2 && bits <= 16 : bits === 8 || bits === 12,
  )
  const [first] = frame.components
  // Equal factors pass even when they aren't 1, as 2 × 2 for all components reduces none against
  // another. parseFrame guarantees at least one component, so `first` exists.
  if (lossless && frame.components.some(({ h, v }) => h !== first!.h || v !== first!.v)) {
    throw new Error(t('erro.jpeg.amostragem_nao_suportada'))
  }
  return frame
}

function wholeSegment(data: Buffer, { start, end }: Segment): Buffer {
  // `subarray` would silently shorten a segment that runs past the data, so this is checked first.
  // The result shares memory with `data`.
  if (end > data.length) throw truncated()
  return data.subarray(start, end)
}

function truncated(): Error {
  return new Error(t('erro.jpeg.segmento_truncado'))
}

function beginsWith(data: Buffer, start: number, text: string): boolean {
  return String.fromCharCode(...data.subarray(start, start + text.length)) === text
}

/**
 * Expects what the branches before it left over: 0xc2, 0xc5 to 0xcf. The number in the last
 * message is the distance from 0xc0, so 0xc7 gives SOF7.
 */
function unsupportedFrameError(marker: number): Error {
  if (marker === 0xc2) return new Error(t('erro.jpeg.progressivo_nao_suportado'))
  if (marker >= 0xc9 && marker <= 0xcc) return new Error(t('erro.jpeg.aritmetico_nao_suportado'))
  return new Error(t('erro.jpeg.processo_nao_suportado', { marcador: `SOF${marker - 0xc0}` }))
}
