import { pause, t } from '../../app'

/** Both kinds of picture are built of the same segments, and differ in what may follow 0xFF in coded data. */
export type Codec = 'jpeg' | 'jpegls'

/** What follows a marker and its length field. */
export interface Segment {
  marker: number
  start: number
  end: number
}

export const SOI = 0xd8
export const EOI = 0xd9
export const SOS = 0xda
export const DQT = 0xdb
export const DRI = 0xdd
const TEM = 0x01

/** After 0xFF, bytes up to this one belong to the coded data. */
const LAST_STUFFING = { jpeg: 0x00, jpegls: 0x7f }
const LOOKS_PER_TURN = 4096

/**
 * The segment at or after `from`, passing over coded data and stray bytes. It is null when the bytes run out,
 * and may end behind them.
 */
export async function nextSegment(data: Buffer, from: number, codec: Codec): Promise<Segment | null> {
  let at = from
  for (let look = 0; ; look++) {
    if (look % LOOKS_PER_TURN === 0) await pause.ifDue()
    at = data.indexOf(0xff, at)
    if (at < 0 || at + 1 === data.length) return null
    const marker = data[at + 1]!
    if (marker === 0xff) at++
    else if (marker <= LAST_STUFFING[codec] || marker === TEM || isRestart(marker)) at += 2
    else if (marker === SOI) return { marker, start: at, end: at }
    else if (marker === EOI) return { marker, start: at + 2, end: at + 2 }
    else return { marker, start: at + 4, end: at + 2 + readLength(data, at, codec) }
  }
}

function readLength(data: Buffer, at: number, codec: Codec): number {
  const length = at + 3 < data.length ? readUint16(data, at + 2) : 0
  if (length >= 2) return length
  throw new Error(t(`erro.${codec}.${isKnown(data[at + 1]!) ? 'segmento_truncado' : 'marcador_invalido'}`))
}

export function readUint16(data: Buffer, at: number): number {
  return (data[at]! << 8) | data[at + 1]!
}

export function isRestart(marker: number): boolean {
  return marker >= 0xd0 && marker <= 0xd7
}

function isKnown(marker: number): boolean {
  return (marker >= 0xc0 && marker <= 0xef) || marker === 0xf7 || marker === 0xf8 || marker === 0xfe
}
