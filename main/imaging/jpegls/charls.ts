import { createRequire } from 'node:module'
import type { Picture } from '../jpeg/encoded'

/** An independent encoder and decoder, for tests and measurements. It brings no types of its own. */
interface CharLs {
  JpegLSEncoder: new () => {
    setNearLossless(near: number): void
    setInterleaveMode(order: number): void
    getDecodedBuffer(frame: object): Uint8Array
    encode(): void
    getEncodedBuffer(): Uint8Array
    delete(): void
  }
  JpegLSDecoder: new () => {
    getEncodedBuffer(length: number): Uint8Array
    decode(): void
    getDecodedBuffer(): Uint8Array
    delete(): void
  }
}

const charls: CharLs = await createRequire(import.meta.url)('@cornerstonejs/codec-charls/wasmjs')()

/** `order` is 0 for grey pictures; colours come line by line (1) or pixel by pixel (2). */
export function encodeWithCharLs({ request, bits, bytes }: Picture, near = 0, order = 0): Buffer {
  const { columns, rows, samplesPerPixel } = request
  const encoder = new charls.JpegLSEncoder()
  encoder.setNearLossless(near)
  encoder.setInterleaveMode(order)
  const frame = { width: columns, height: rows, bitsPerSample: bits, componentCount: samplesPerPixel }
  encoder.getDecodedBuffer(frame).set(bytes)
  encoder.encode()
  const encoded = Buffer.from(encoder.getEncodedBuffer())
  encoder.delete()
  return encoded
}

export function decodeWithCharLs(encoded: Buffer): Buffer {
  const decoder = new charls.JpegLSDecoder()
  decoder.getEncodedBuffer(encoded.length).set(encoded)
  decoder.decode()
  const bytes = Buffer.from(decoder.getDecodedBuffer())
  decoder.delete()
  return bytes
}
