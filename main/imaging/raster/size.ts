import type { RasterPicture } from '../../../shared/imaging'
import { svgSize } from './svg'
import type { Size } from './types'

const UNKNOWN: Size = { width: 0, height: 0 }

/** From the header alone; 0 × 0 when it gives no size. Throws when the data end too early. */
export function measure(bytes: Buffer, format: RasterPicture['format']): Size {
  if (format === 'svg') return svgSize(bytes)
  return { png: pngSize, jpeg: jpegSize, gif: gifSize, bmp: bmpSize, webp: webpSize }[format](bytes)
}

function pngSize(bytes: Buffer): Size {
  if (bytes.length < 24 || bytes.toString('latin1', 12, 16) !== 'IHDR') return UNKNOWN
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
}

function gifSize(bytes: Buffer): Size {
  if (bytes.length < 10) return UNKNOWN
  return { width: bytes.readUInt16LE(6), height: bytes.readUInt16LE(8) }
}

function bmpSize(bytes: Buffer): Size {
  if (bytes.length < 26) return UNKNOWN
  const headerSize = bytes.readUInt32LE(14)
  if (headerSize === 12) return { width: bytes.readUInt16LE(18), height: bytes.readUInt16LE(20) }
  // A negative height marks rows from top to bottom.
  return { width: Math.abs(bytes.readInt32LE(18)), height: Math.abs(bytes.readInt32LE(22)) }
}

function webpSize(bytes: Buffer): Size {
  const chunk = bytes.toString('latin1', 12, 16)
  if (chunk === 'VP8 ' && bytes.length >= 30 && bytes.readUIntBE(23, 3) === 0x9d012a) {
    return { width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff }
  }
  if (chunk === 'VP8L' && bytes.length >= 25 && bytes[20] === 0x2f) {
    const packed = bytes.readUInt32LE(21)
    return { width: (packed & 0x3fff) + 1, height: ((packed >>> 14) & 0x3fff) + 1 }
  }
  if (chunk === 'VP8X' && bytes.length >= 30) {
    return { width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 }
  }
  return UNKNOWN
}

/** Walks the segments up to the start of the first frame. */
function jpegSize(bytes: Buffer): Size {
  let at = 2
  while (at + 4 <= bytes.length) {
    if (bytes[at] !== 0xff) {
      at = bytes.indexOf(0xff, at)
      if (at < 0) return UNKNOWN
      continue
    }
    const marker = bytes[at + 1]!
    if (marker === 0xff) {
      at++ // a fill byte
    } else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd9)) {
      at += 2 // markers that stand alone
    } else {
      const length = bytes.readUInt16BE(at + 2)
      if (length < 2 || marker === 0xda) return UNKNOWN
      if (startsFrame(marker)) {
        if (at + 9 > bytes.length) return UNKNOWN
        return { width: bytes.readUInt16BE(at + 7), height: bytes.readUInt16BE(at + 5) }
      }
      at += 2 + length
    }
  }
  return UNKNOWN
}

function startsFrame(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc
}
