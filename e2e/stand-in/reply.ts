import { createHash } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setTimeout as pause } from 'node:timers/promises'

/** A file's bytes, or how many made-up ones it has; Infinity never ends. */
export type Content = Uint8Array | number

/** How an address answers: like a good file server, but for what is said here. */
export interface Reply {
  content?: Content
  /** Instead of 200 or 206. */
  status?: number
  /** Beside the usual ones, or in their place. */
  headers?: Record<string, string>
  delayMs?: number
  bytesPerSecond?: number
  /** Sends the whole file, whatever part was asked for. */
  ranges?: false
  /** Says nothing of the length: the body ends with the connection. */
  length?: false
  /** Takes the question and says nothing. */
  silent?: true
  /** Says nothing more after so many bytes. */
  stallAfter?: number
  /** Closes the connection after so many bytes. */
  endAfter?: number
}

export async function sendReply(
  request: IncomingMessage,
  response: ServerResponse,
  reply: Reply,
): Promise<void> {
  if (reply.silent) return
  const { content = new Uint8Array(), stallAfter = Infinity, endAfter = Infinity } = reply
  const size = typeof content === 'number' ? content : content.length
  const etag = reply.headers?.ETag ?? etagOf(content)

  const range = reply.ranges === false ? null : /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '')
  const isSameFile = (request.headers['if-range'] ?? etag) === etag
  const start = range && isSameFile ? Number(range[1]) : 0
  const end = range?.[2] && isSameFile ? Math.min(Number(range[2]) + 1, size) : size
  const isPart = Boolean(range && isSameFile)

  response.setHeader('ETag', etag)
  if (isPart && start >= size) {
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end()
    return
  }
  if (reply.ranges !== false) response.setHeader('Accept-Ranges', 'bytes')
  if (isPart) response.setHeader('Content-Range', `bytes ${start}-${end - 1}/${size}`)
  if (reply.length === false) response.setHeader('Connection', 'close').removeHeader('Transfer-Encoding')
  else response.setHeader('Content-Length', end - start)
  response.writeHead(reply.status ?? (isPart ? 206 : 200), reply.headers)

  const body = piecesOf(content, start, Math.min(end, start + stallAfter, start + endAfter))
  const isCut = Math.min(stallAfter, endAfter) < end - start
  // Whoever asked may leave at any moment.
  await pipeline(Readable.from(atSpeed(body, reply.bytesPerSecond)), response, { end: !isCut }).catch(
    () => {},
  )
  if (endAfter < end - start) response.socket?.end()
}

const SLOW_PIECE_BYTES = 65_536

async function* atSpeed(pieces: Iterable<Uint8Array>, bytesPerSecond = Infinity): AsyncGenerator<Uint8Array> {
  for (const piece of pieces) {
    const step = bytesPerSecond < Infinity ? SLOW_PIECE_BYTES : piece.length
    for (let at = 0; at < piece.length; at += step) {
      const some = piece.subarray(at, at + step)
      yield some
      if (bytesPerSecond < Infinity) await pause((1000 * some.length) / bytesPerSecond)
    }
  }
}

function* piecesOf(content: Content, start: number, end: number): Generator<Uint8Array> {
  if (typeof content !== 'number') {
    if (end > start) yield content.subarray(start, end)
    return
  }
  for (let at = start; at < end; ) {
    const from = at % PATTERN.length
    const piece = PATTERN.subarray(from, from + end - at)
    yield piece
    at += piece.length
  }
}

/** What a file of so many made-up bytes holds. */
export function madeUpBytes(size: number): Buffer {
  return Buffer.concat([...piecesOf(size, 0, size)])
}

/** No length that a program reads in divides its own, so that a piece in the wrong place is noticed. */
const PATTERN = makePattern(1_048_583)

function makePattern(length: number): Uint8Array {
  const bytes = new Uint8Array(length)
  for (let i = 0, state = 1; i < length; i++) {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    bytes[i] = state >>> 24
  }
  return bytes
}

function etagOf(content: Content): string {
  return typeof content === 'number'
    ? `"made-up-${content}"`
    : `"${createHash('md5').update(content).digest('hex')}"`
}
