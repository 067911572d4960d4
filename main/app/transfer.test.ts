/*
 * Runs transfers against a local HTTP server, reached through a sender that rewrites https
 * addresses, so that the checks for https still see the original ones. Tests queue answers, which
 * the server uses up in order before it falls back to a plain `serve()`, and each request is
 * recorded before it is answered. Many tests end a transfer early and start another on the same
 * part, then compare the ranges asked for, the file and its digest. Queue, record and part are
 * shared by the whole module, so the tests must run one after the other.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { useSender } from './network'
import { type Transfer, transfer } from './transfer'

/**
 * The pattern repeats only every 251 bytes, so a join that is off by a few bytes changes the
 * digest. At 3,000,000 bytes the file fills the receiving memory of 1,048,576 twice and leaves a
 * rest.
 */
const FILE = Buffer.from(Uint8Array.from({ length: 3_000_000 }, (_, i) => (i * 7) % 251))
const SHA256 = createHash('sha256').update(FILE).digest('hex')
const ADDRESS = 'https://data.example/file'

type Answer = (request: IncomingMessage, response: ServerResponse) => void

let answers: Answer[]
let asked: { path: string; range?: string; ifRange?: string }[]
let part: string
const server = createServer((request, response) => {
  const { range, 'if-range': ifRange } = request.headers
  asked.push({ path: request.url!, range, ifRange: ifRange as string | undefined })
  ;(answers.shift() ?? serve())(request, response)
})

beforeAll(async () => {
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  useSender((address, init) => fetch(address.replace('https://', `http://127.0.0.1:${port}/`), init))
})
afterAll(() => {
  useSender(fetch)
  server.close()
})
beforeEach(() => {
  answers = []
  asked = []
  part = join(mkdtempSync(join(tmpdir(), 'transfer ')), 'file.part')
})

/** A server that knows ranges; `cutAt`: the connection dies there. */
function serve({ etag = '"one"', cutAt = Infinity, announce = true, file = FILE } = {}): Answer {
  return (request, response) => {
    const from = Number(/bytes=(\d+)-/.exec(request.headers.range ?? '')?.[1] ?? 0)
    // A tag that doesn't match makes the server ignore the range and send the whole file with 200.
    const fits = !request.headers['if-range'] || request.headers['if-range'] === etag
    const start = fits ? from : 0
    if (start > 0 && start >= file.length) {
      response.writeHead(416).end()
      return
    }
    // `cutAt` is a position in the file, not a length: a request from 1,000,000 with a cut at
    // 2,500,000 gets 1,500,000 bytes.
    const body = file.subarray(start, Math.min(file.length, cutAt))
    response.writeHead(start > 0 ? 206 : 200, {
      ETag: etag,
      ...(start > 0 && { 'Content-Range': `bytes ${start}-${file.length - 1}/${file.length}` }),
      ...(announce && { 'Content-Length': file.length - start }),
      // Without a length the body ends with the connection, so that a cut looks like its end.
      ...(!announce && { Connection: 'close' }),
    })
    if (!announce) response.useChunkedEncodingByDefault = false
    // The socket is ended in the callback of the write, so that the bytes before the cut go out
    // first.
    if (cutAt < file.length) response.write(body, () => response.socket!.end())
    else response.end(body)
  }
}

function redirect(location?: string): Answer {
  return (_, response) => response.writeHead(302, location ? { Location: location } : {}).end()
}

function bring(request: Partial<Transfer> = {}) {
  return transfer({
    address: ADDRESS,
    part,
    expectedBytes: FILE.length,
    signal: new AbortController().signal,
    progress: () => {},
    ...request,
  })
}

/**
 * The digest is taken from the bytes as they pass, so the file itself is compared too. The note
 * must be gone, since a finished part has nothing left to go on with.
 */
async function expectWhole(request?: Partial<Transfer>): Promise<void> {
  expect(await bring(request)).toEqual({ bytes: FILE.length, sha256: SHA256 })
  expect(readFileSync(part).equals(FILE)).toBe(true)
  expect(existsSync(`${part}.json`)).toBe(false)
}

test('a cut transfer goes on where it stopped, and the digest is that of the whole file', async () => {
  answers = [serve({ cutAt: 2_500_000 })]
  await expect(bring()).rejects.toThrow()
  // How much was read before the connection died can vary, so the next request is measured against
  // the part's actual size.
  const { length: kept } = readFileSync(part)
  expect(kept).toBeGreaterThan(1_000_000)
  const seen: number[][] = []
  await expectWhole({ progress: (received, total) => seen.push([received, total!]) })
  expect(asked[1]).toMatchObject({ range: `bytes=${kept}-`, ifRange: '"one"' })
  // The first report comes before the request, while the old part is about to be read for the
  // digest.
  expect(seen[0]).toEqual([kept, FILE.length])
})

test('a body that ends with the connection, shorter than expected, is no whole file', async () => {
  answers = [serve({ cutAt: 2_500_000, announce: false })]
  await expect(bring()).rejects.toMatchObject({ reason: 'cut' })
  await expectWhole()
  // Of 2,500,000 bytes, two full memories put 2,097,152 on the disk while receiving; the other
  // 402,848 are there only because the failure path appends them.
  expect(asked[1]?.range).toBe('bytes=2500000-')
})

test('parts are never joined to another file', async () => {
  const other = Buffer.alloc(FILE.length, 1)
  // Both files have the same length, so only the tag tells them apart. The second request sends
  // `"other"` as If-Range, gets the whole file with 200 and uses that answer, hence two requests
  // in all.
  answers = [serve({ file: other, etag: '"other"', cutAt: 2_500_000 })]
  await expect(bring()).rejects.toThrow()
  await expectWhole()
  expect(asked).toHaveLength(2)

  // Now the tags are equal and the address in the note must tell the files apart: the part is
  // discarded before the request, which therefore has no range.
  answers = [serve({ file: other, cutAt: 2_500_000 })]
  writeFileSync(part, '')
  await expect(bring({ address: 'https://data.example/other' })).rejects.toThrow()
  await expectWhole()
  expect(asked.at(-1)?.range).toBeUndefined()

  // A server that ignores where it was asked to begin.
  writeFileSync(part, FILE.subarray(0, 1000))
  // The answer claims 206 but begins at 0 instead of 1000; it is cancelled, and a second request
  // without a range gets the file.
  answers = [
    (_, response) => response.writeHead(206, { 'Content-Range': 'bytes 0-2999999/3000000' }).end(FILE),
  ]
  await expectWhole()
})

// With a known size, a part of full length is discarded unasked. With an unknown size it might
// still be incomplete, so the server is asked for what follows byte 3,000,000, answers 416, and
// the file is fetched anew.
test.each([
  ['a part without a note', 1000, FILE.length, ['bytes=1000-']],
  ['a part as long as the file', FILE.length, FILE.length, [undefined]],
  ['a whole part of a file of unknown size', FILE.length, null, [`bytes=${FILE.length}-`, undefined]],
])('%s', async (_, bytes, expectedBytes, ranges) => {
  writeFileSync(part, FILE.subarray(0, bytes))
  await expectWhole({ expectedBytes })
  expect(asked.map(({ range }) => range)).toEqual(ranges)
})

test('redirects lead to https addresses only, five at most', async () => {
  const next = redirect('/file')
  // Five redirects are still followed, and the sixth request gets the file. The relative `/file`
  // is resolved against the host reached last, so it stays on `store.example`.
  answers = [redirect('https://store.example/a?b=c'), next, next, next, next]
  await expectWhole()
  expect(asked.map(({ path }) => path).slice(0, 3)).toEqual([
    '/data.example/file',
    '/store.example/a?b=c',
    '/store.example/file',
  ])
  for (const [reason, first] of [
    ['redirect-not-https', [redirect('http://store.example/a')]],
    ['redirect-without-target', [redirect()]],
    ['too-many-redirects', [next, next, next, next, next, next]],
  ] as const) {
    answers = [...first]
    await expect(bring()).rejects.toMatchObject({ reason })
  }
  await expect(bring({ address: 'http://data.example/file' })).rejects.toMatchObject({ reason: 'not-https' })
})

test('a body without end, a silent server, a refusal and a cancellation each end the transfer', async () => {
  const announcing: Answer = (_, response) =>
    void response.writeHead(200, { 'Content-Length': 3e6 }).write('a')
  answers = [serve({ announce: false }), announcing]
  // Loops over a copy, because the server takes answers out of the queue meanwhile; over the queue
  // itself the second round would be lost.
  for (const _ of [...answers]) {
    writeFileSync(part, FILE.subarray(0, 1000))
    const told: number[] = []
    // One byte below the 3,000,000 that both answers announce: the first as the total in
    // Content-Range, the second as Content-Length. Even the 1000 bytes from before are removed,
    // and the last report is 0.
    const request = { maxBytes: 2_999_999, progress: (received: number) => void told.push(received) }
    await expect(bring(request)).rejects.toMatchObject({ reason: 'too-long' })
    expect(existsSync(part)).toBe(false)
    expect(told.at(-1)).toBe(0)
  }

  answers = [(_, response) => response.writeHead(404).end('no')]
  await expect(bring()).rejects.toMatchObject({ reason: 'status', detail: '404' })

  const still: Answer = (_, response) => void response.writeHead(200).write(FILE.subarray(0, 3000))
  answers = [still]
  await expect(bring({ idleTimeoutMs: 50 })).rejects.toMatchObject({ reason: 'silent' })
  // These 3000 bytes had been in memory only; the failure path put them on the disk.
  expect(readFileSync(part)).toHaveLength(3000)

  const cancel = new AbortController()
  answers = [still]
  writeFileSync(part, '')
  // Progress is reported as soon as the body begins, so the abort falls into the receiving. No
  // wait has expired, so the caller's abort comes through instead of `silent`.
  await expect(bring({ signal: cancel.signal, progress: () => cancel.abort() })).rejects.toThrow(/abort/i)
  await expectWhole()
})
