/*
 * Makes pictures by formula, has the programs `jpeg` or those of dcmtk encode them, and builds or
 * damages JPEG bytes by hand. Both encoders write the same source file and read the same target
 * file in a temporary folder that is made when the module loads. The synchronous calls keep one
 * encoding from overwriting another's files before they are read. The programs must be installed,
 * as a failed start or exit throws.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FrameDecodeRequest } from './frame-request'

/** A picture for tests, which other programs encode. */
export interface Picture {
  request: FrameDecodeRequest
  /**
   * Bits in use per sample, which may be fewer than `bitsAllocated`: 12 bits lie in 16.
   */
  bits: number
  /** As the decoders give them. */
  bytes: Buffer
}

const folder = mkdtempSync(join(tmpdir(), 'encoded-'))
const source = join(folder, 'source')
const target = join(folder, 'target')

/** Waves with some noise, different in each row, column and colour, beside an even corner. */
export function makePicture(columns: number, rows: number, samplesPerPixel = 1, bits = 8): Picture {
  const count = columns * rows * samplesPerPixel
  const samples = bits > 8 ? new Uint16Array(count) : new Uint8Array(count)
  let noise = 1
  for (let i = 0; i < count; i++) {
    const color = i % samplesPerPixel
    const x = Math.floor(i / samplesPerPixel) % columns
    const y = Math.floor(i / samplesPerPixel / columns)
    // Starts from 1 in each call, so the same arguments give the same picture. The product stays
    // below 2 ** 53 and is therefore exact.
    noise = (noise * 48_271) % 2_147_483_647
    const wave = 0.5 + 0.4 * Math.sin(x / 9 + color) * Math.cos(y / 7 + 2 * color)
    const even = x > columns / 2 && y > rows / 2
    // The wave lies between 0.1 and 0.9 and the noise adds at most 0.05, so nothing overflows. The
    // typed array cuts off fractions: in the even corner 0.9 × 255 = 229.5 becomes 229.
    samples[i] = (2 ** bits - 1) * (even ? 0.9 : wave + 0.05 * (noise / 2_147_483_647))
  }
  const bitsAllocated = 8 * samples.BYTES_PER_ELEMENT
  const request = { rows, columns, samplesPerPixel, bitsAllocated, frameIndex: 0, photometric: 'YBR_FULL' }
  return { request, bits, bytes: Buffer.from(samples.buffer) }
}

/** Encodes with the program `jpeg`. */
export function encode({ request, bits, bytes }: Picture, ...options: string[]): Buffer {
  const { columns, rows, samplesPerPixel, bitsAllocated } = request
  const kind = samplesPerPixel === 1 ? 'P5' : 'P6'
  // The file format wants 16-bit samples with the high byte first. `swap16` works in place, so it
  // gets a copy; otherwise the picture that tests compare with would change.
  const samples = bitsAllocated > 8 ? Buffer.from(bytes).swap16() : bytes
  writeFileSync(
    source,
    Buffer.concat([Buffer.from(`${kind} ${columns} ${rows} ${2 ** bits - 1}\n`), samples]),
  )
  execFileSync('jpeg', [...options, source, target], { stdio: 'pipe' })
  return readFileSync(target)
}

/** Encodes with a program of dcmtk. The answer is a whole DICOM file, in which decoders find the picture. */
export function encodeInDicom(
  program: 'dcmcjpeg' | 'dcmcjpls',
  { request, bits, bytes }: Picture,
  ...options: string[]
): Buffer {
  const { columns, rows, samplesPerPixel, bitsAllocated } = request
  // A bare data set without a file header, as `--read-dataset` expects, with its tags in ascending
  // order. Values must have an even length, hence the zero byte or space at the end of some texts.
  const elements = [
    element(0x0008, 0x0016, 'UI', Buffer.from('1.2.840.10008.5.1.4.1.1.7\0')),
    element(0x0008, 0x0018, 'UI', Buffer.from('1.2.3\0')),
    element(0x0028, 0x0002, 'US', samplesPerPixel),
    element(0x0028, 0x0004, 'CS', Buffer.from(samplesPerPixel === 1 ? 'MONOCHROME2 ' : 'RGB ')),
    ...(samplesPerPixel === 1 ? [] : [element(0x0028, 0x0006, 'US', 0)]),
    element(0x0028, 0x0010, 'US', rows),
    element(0x0028, 0x0011, 'US', columns),
    element(0x0028, 0x0100, 'US', bitsAllocated),
    element(0x0028, 0x0101, 'US', bits),
    element(0x0028, 0x0102, 'US', bits - 1),
    element(0x0028, 0x0103, 'US', 0),
    element(0x7fe0, 0x0010, 'OW', bytes),
  ]
  writeFileSync(source, Buffer.concat(elements))
  execFileSync(program, ['--read-dataset', '--read-xfer-little', ...options, source, target], {
    stdio: 'pipe',
  })
  return readFileSync(target)
}

/** For pictures made by hand. */
export function segment(marker: number, ...content: number[]): Buffer {
  // The length counts its own two bytes but not the marker: 65 bytes of content give 67, written
  // as 0 and 67.
  return Buffer.from([0xff, marker, (content.length + 2) >> 8, (content.length + 2) & 255, ...content])
}

/** Copies that end early or have a wrong byte, each at another place. */
export function* damage(data: Buffer): Generator<Buffer> {
  // Gives 199 places and two copies for each, the first cut there and the second with one bit
  // flipped.
  for (let i = 1; i < 200; i++) {
    const at = Math.floor((i * data.length) / 200)
    yield data.subarray(0, at)
    // A real copy, since `subarray` shares memory and the flipped bit would spoil `data` for the
    // copies that follow.
    const wrong = Buffer.from(data)
    wrong[at]! ^= 1 << (i % 8)
    yield wrong
  }
}

function element(group: number, number: number, kind: string, value: number | Buffer): Buffer {
  const bytes = typeof value === 'number' ? Buffer.from(Uint16Array.of(value).buffer) : value
  // OW has a longer head: two reserved bytes, left at zero, and a length of 32 bits. The other
  // kinds used here have a length of 16 bits straight after the kind.
  const head = Buffer.alloc(kind === 'OW' ? 12 : 8)
  head.writeUInt16LE(group, 0)
  head.writeUInt16LE(number, 2)
  head.write(kind, 4)
  if (kind === 'OW') head.writeUInt32LE(bytes.length, 8)
  else head.writeUInt16LE(bytes.length, 6)
  return Buffer.concat([head, bytes])
}
