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
export const DRI = 0xdd
const TEM = 0x01

/** After 0xFF, bytes up to this one belong to the coded data. */
const LAST_STUFFING = { jpeg: 0x00, jpegls: 0x7f }
const BYTES_PER_TURN = 1 << 22

/**
 * The segment at or after `from`, passing over coded data and stray bytes. It is null when the bytes run out,
 * and may end behind them.
 */
export async function nextSegment(data: Uint8Array, from: number, codec: Codec): Promise<Segment | null> {
  let at = from
  for (;;) {
    await pause.ifDue()
    const until = Math.min(data.length, at + BYTES_PER_TURN)
    at = findMarker(data, at, until, LAST_STUFFING[codec])
    if (at + 1 >= data.length) return null
    if (at + 1 >= until) continue
    const marker = data[at + 1]!
    if (marker === SOI) return { marker, start: at, end: at }
    if (marker === EOI) return { marker, start: at + 2, end: at + 2 }
    if (marker !== TEM) {
      const length = at + 3 < data.length ? readUint16(data, at + 2) : 0
      if (length < 2) {
        throw new Error(t(`erro.${codec}.${isKnown(marker) ? 'segmento_truncado' : 'marcador_invalido'}`))
      }
      return { marker, start: at + 4, end: at + 2 + length }
    }
    at += 2
  }
}

export function readUint16(data: Uint8Array, at: number): number {
  return (data[at]! << 8) | data[at + 1]!
}

/** The place of the first 0xFF before a marker; `until` - 1 or `until` when there is none. */
function findMarker(data: Uint8Array, from: number, until: number, lastStuffing: number): number {
  let at = from
  while (at + 1 < until) {
    if (data[at] !== 0xff) {
      at++
      continue
    }
    const next = data[at + 1]!
    if (next === 0xff) at++
    else if (next <= lastStuffing || isRestart(next)) at += 2
    else return at
  }
  return at
}

export function isRestart(marker: number): boolean {
  return marker >= 0xd0 && marker <= 0xd7
}

function isKnown(marker: number): boolean {
  return (marker >= 0xc0 && marker <= 0xef) || marker === 0xf7 || marker === 0xf8 || marker === 0xfe
}
