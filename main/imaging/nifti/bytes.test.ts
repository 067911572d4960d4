/*
 * Tests the reading of files that may be gzip, with real files in a temporary folder: the whole
 * content, an early stop when few bytes are needed, and refusals by code and message. The size
 * limit is replaced by four million bytes, so that small test data can cross it.
 */
import { mkdtempSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { readMaybeGzipped } from './bytes'
import { writerTo } from './fixture'

vi.mock('../../../shared/constants', () => ({ NIFTI_MAX_BYTES: 4_000_000 }))

const write = writerTo(mkdtempSync(join(tmpdir(), 'bytes-')))
const read = (path: string) => readMaybeGzipped(path, statSync(path).size)

const noise = Uint8Array.from({ length: 3_000_000 }, (_, i) => (i * i) >> 7)
/**
 * With an empty piece added at the end, the file's last four bytes declare a length of 0, so the
 * reader must go on past the size it expected.
 */
const members = [0, 1_000_000, 2_000_000].map((at) => gzipSync(noise.subarray(at, at + 1_000_000)))

test.each([
  ['stored.nii.gz', noise],
  ['inflated.nii', gzipSync(noise)],
  ['of several members, the last one empty.gz', Buffer.concat([...members, gzipSync('')])],
])('the whole content: %s', async (name, content) => {
  expect(Buffer.compare(await read(write(name, content)), noise)).toBe(0)
})

test('what lies far beyond the needed bytes is left alone, but not the checksum of an ordinary file', async () => {
  const held: number[] = []
  // Read whole, this would break the limit. With 1000 bytes needed, the reader stops once it has
  // 1000 + 1,048,576.
  const bomb = write('bomb.nii.gz', gzipSync(new Uint8Array(50_000_000)))
  const content = await readMaybeGzipped(bomb, statSync(bomb).size, 1000, (bytes) => held.push(bytes))
  expect(content.length).toBeGreaterThanOrEqual(1000)
  expect(Math.max(content.length, ...held)).toBeLessThan(3_000_000)

  const wrong = gzipSync(noise)
  // The first byte of the checksum, which stands before the four bytes of the length. The packed
  // data stays intact, so only a reader that goes on to the end notices.
  wrong[wrong.length - 8]! ^= 1
  const path = write('wrong.nii.gz', wrong)
  await expect(readMaybeGzipped(path, wrong.length, noise.length)).rejects.toMatchObject({
    code: 'GZIP_FAILED',
  })
})

const flipped = gzipSync(noise)
flipped[flipped.length >> 1]! ^= 255

test.each([
  ['stored.nii', new Uint8Array(4_000_001), 'TOO_LARGE', /^O arquivo tem 3\.8 MB e ultrapassa o limite/],
  [
    'bomb.gz',
    gzipSync(new Uint8Array(50_000_000)),
    'TOO_LARGE',
    /descompactado ultrapassa o limite de 3\.8 MB/,
  ],
  ['cut.gz', gzipSync(noise).subarray(0, 1_000), 'GZIP_FAILED', /"cut\.gz".* corrompido ou incompleto\.$/],
  ['flipped.gz', flipped, 'GZIP_FAILED', /corrompido/],
  ['tiny.gz', Uint8Array.of(31, 139, 8), 'GZIP_FAILED', /corrompido/],
])('refused: %s', async (name, content, code, message) => {
  await expect(read(write(name, content))).rejects.toMatchObject({
    code,
    message: expect.stringMatching(message),
  })
})
