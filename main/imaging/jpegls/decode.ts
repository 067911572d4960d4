/*
 * Decodes one JPEG-LS picture by walking through its segments in file order. Each segment updates
 * a shared state, and a scan is decoded with the frame, preset and restart interval in force when
 * it is reached. Frame and parameters must therefore come before the scan that needs them. The
 * samples gather in the frame, which is finished once the end marker or the end of the data is
 * reached.
 */
import { t } from '../../app'
import { type DecodedFrame, type Frame, finishFrame, parseFrame } from '../jpeg/frame'
import { DRI, EOI, nextSegment, readUint16, type Segment, SOS } from '../jpeg/segments'
import { NO_PRESET, type Preset } from './parameters'
import { decodeScan } from './scan'

export interface JpegLsImage extends DecodedFrame {
  /** How far a sample may be from the original one. */
  near: number
}

interface DecodeState {
  frame: Frame | null
  preset: Preset
  /** In lines; 0 for none. */
  restartInterval: number
  /**
   * Taken from the latest scan; it replaces the value of an earlier one.
   */
  near: number
}

/** Begins the picture, as SOF0 does in JPEG. */
const SOF55 = 0xf7
/** Holds parameters of the coding. */
const LSE = 0xf8

/** Decodes one picture. */
export async function decodeJpegLs(data: Buffer): Promise<JpegLsImage> {
  const state: DecodeState = { frame: null, preset: NO_PRESET, restartInterval: 0, near: 0 }
  // Begins behind the two bytes of the start marker, which `nextSegment` would otherwise return
  // again and again, as that segment ends where it starts.
  let segment = await nextSegment(data, 2, 'jpegls')
  while (segment && segment.marker !== EOI) {
    await readSegment(data, segment, state)
    segment = await nextSegment(data, segment.end, 'jpegls')
  }
  return { ...finishFrame(state.frame, 'jpegls'), near: state.near }
}

async function readSegment(data: Buffer, segment: Segment, state: DecodeState): Promise<void> {
  const { marker, start, end } = segment
  if (marker === SOF55) state.frame = parseJpegLsFrame(data, segment)
  else if (marker === LSE) state.preset = parsePreset(data, segment)
  else if (marker === DRI) {
    if (end < start + 2 || start + 2 > data.length) throw new Error(t('erro.jpegls.segmento_truncado'))
    // Longer intervals than 16 bits can say are not in use.
    state.restartInterval = end === start + 2 ? readUint16(data, start) : 0
  } else if (marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8) {
    throw new Error(t('erro.jpegls.processo_nao_suportado', { marcador: `SOF${marker - 0xc0}` }))
  } else if (marker === SOS) {
    if (!state.frame) throw new Error(t('erro.jpegls.sem_quadro'))
    state.near = await decodeScan(data, segment, state.frame, state.preset, state.restartInterval)
  }
}

function parseJpegLsFrame(data: Buffer, segment: Segment): Frame {
  const frame = parseFrame(data, segment, 'jpegls', (bits) => bits >= 2 && bits <= 16)
  // The scan decoder is given no sampling factors, so each component must have one sample for each
  // pixel.
  for (const { h, v, table } of frame.components) {
    if (h !== 1 || v !== 1) throw new Error(t('erro.jpegls.amostragem_nao_suportada'))
    if (table !== 0) throw new Error(t('erro.jpegls.tabela_mapeamento_nao_suportada'))
  }
  return frame
}

function parsePreset(data: Buffer, { start, end }: Segment): Preset {
  if (end > data.length || end < start + 1) throw new Error(t('erro.jpegls.segmento_truncado'))
  const kind = data[start]
  if (kind === 2 || kind === 3) throw new Error(t('erro.jpegls.tabela_mapeamento_nao_suportada'))
  if (kind === 4) throw new Error(t('erro.jpegls.extensao_dimensoes_nao_suportada'))
  if (kind !== 1) throw new Error(t('erro.jpegls.parametros_invalidos'))
  // The kind takes one byte and the five values two each, 11 in all. Further bytes are ignored.
  if (end < start + 11) throw new Error(t('erro.jpegls.segmento_truncado'))
  const [maxval, t1, t2, t3, reset] = [1, 3, 5, 7, 9].map((offset) => readUint16(data, start + offset))
  // Values are handed on as read, zeros included; their order and range are not checked here.
  return { maxval: maxval!, t1: t1!, t2: t2!, t3: t3!, reset: reset! }
}
