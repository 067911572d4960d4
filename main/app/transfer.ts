import { createHash, type Hash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { type FileHandle, mkdir, open, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { sendRequest } from './network'
import { codeOf } from './refusal'

const MAX_REDIRECTS = 5
const REDIRECTS = [301, 302, 303, 307, 308]
const PIECE_BYTES = 1024 * 1024
const SMALL_BYTES = 64 * 1024
const PROGRESS_INTERVAL_MS = 250
const CONNECT_TIMEOUT_MS = 60_000

type Reason =
  | 'invalid-address'
  | 'not-https'
  | 'redirect-without-target'
  | 'redirect-not-https'
  /** `detail`: the address. */
  | 'redirect-elsewhere'
  | 'too-many-redirects'
  /** `detail`: the number. */
  | 'status'
  | 'no-body'
  /** More came than `maxBytes`; nothing of it stays. */
  | 'too-long'
  /** The connection ended before the file did; the part stays. */
  | 'cut'
  /** Nothing came for too long; the part stays. */
  | 'silent'

/** Why a transfer ended that neither the caller, the network nor the disk stopped. Each caller words it. */
export class TransferFailure extends Error {
  constructor(
    readonly reason: Reason,
    readonly detail = '',
  ) {
    super(detail ? `${reason}: ${detail}` : reason)
  }
}

export interface Transfer {
  address: string
  /**
   * Gets what arrives; its folder is made when it is missing. What an earlier attempt left in it is gone on with, when
   * it is of the same file.
   */
  part: string
  /** As far as known beforehand. */
  expectedBytes: number | null
  /** The first byte beyond ends the transfer, or the announcement of more. */
  maxBytes?: number
  /** Whether a redirect may lead to this address; without it, to any that is secure. */
  mayLeadTo?: (address: URL) => boolean
  /** Longest wait for the next bytes of the body; without it a still connection is waited for. */
  idleTimeoutMs?: number
  headers?: Record<string, string>
  signal: AbortSignal
  /**
   * Called with what an earlier attempt left, if it did, then when the body begins, then at most four times a second,
   * and with what is kept after a failure. `total`: null while unknown.
   */
  progress(received: number, total: number | null): void
}

export interface Transferred {
  bytes: number
  /** Of the whole file, with what an earlier attempt had brought. */
  sha256: string
}

/**
 * Brings a file from an https address into `part`; the caller proves and renames it. A failure leaves what
 * has arrived for the next attempt, with a note beside it that tells of which file it is.
 */
export async function transfer(request: Transfer): Promise<Transferred> {
  const { address, part, expectedBytes, maxBytes = Infinity, signal, progress } = request
  const watch = new Watch(signal)
  try {
    let begun = await usablePart(part, address, expectedBytes)
    const left = begun.bytes
    let hash = createHash('sha256')
    if (left > 0) {
      progress(left, expectedBytes)
      // Before the request: servers don't hold a connection for as long as many gigabytes take to be read.
      await feedDigest(hash, part, signal)
    }
    watch.within(CONNECT_TIMEOUT_MS)
    let response = await askFrom(request, begun, watch.signal)
    if (left > 0 && !goesOn(response, begun)) {
      // The server has another file there, sends it whole, or holds no byte beyond the part.
      begun = NOTHING
      hash = createHash('sha256')
      if (response.status === 206 || response.status === 416) {
        await response.body?.cancel()
        response = await askFrom(request, begun, watch.signal)
      }
    }
    watch.rest()
    if (!response.ok) {
      await response.body?.cancel()
      throw new TransferFailure('status', String(response.status))
    }
    if (!response.body) throw new TransferFailure('no-body')
    const announced = announcedTotal(response, begun.bytes)
    if (announced !== null && announced > maxBytes) {
      await response.body.cancel()
      throw new TransferFailure('too-long', String(announced))
    }
    if (left > 0 && begun.bytes === 0) await discardPart(part)
    return await receive(request, response, begun, hash, watch)
  } catch (error) {
    if (isTooLong(error)) {
      await discardPart(part)
      progress(0, expectedBytes)
    }
    throw watch.expired ? new TransferFailure('silent') : error
  } finally {
    watch.end()
  }
}

function isTooLong(error: unknown): boolean {
  return error instanceof TransferFailure && error.reason === 'too-long'
}

/** Removes what attempts have left. */
export async function discardPart(part: string): Promise<void> {
  await Promise.all([rm(part, { force: true }), rm(noteOf(part), { force: true })])
}

/** A GET whose redirects are followed by hand, to https addresses only. Answers whatever comes at the end. */
export async function openFollowing(
  address: string,
  init: RequestInit,
  mayLeadTo: (address: URL) => boolean = () => true,
): Promise<Response> {
  if (!URL.canParse(address)) throw new TransferFailure('invalid-address', address)
  let here = new URL(address)
  if (here.protocol !== 'https:') throw new TransferFailure('not-https', here.href)
  for (let redirects = 0; ; redirects++) {
    const response = await sendRequest(here.href, { ...init, redirect: 'manual' })
    if (!REDIRECTS.includes(response.status)) return response
    await response.body?.cancel()
    const location = response.headers.get('Location')
    if (!location) throw new TransferFailure('redirect-without-target', String(response.status))
    if (!URL.canParse(location, here.href)) throw new TransferFailure('invalid-address', location)
    here = new URL(location, here)
    if (here.protocol !== 'https:') throw new TransferFailure('redirect-not-https', here.href)
    if (!mayLeadTo(here)) throw new TransferFailure('redirect-elsewhere', here.href)
    if (redirects === MAX_REDIRECTS) throw new TransferFailure('too-many-redirects', String(MAX_REDIRECTS))
  }
}

async function askFrom(request: Transfer, begun: Begun, signal: AbortSignal): Promise<Response> {
  // Compressed on the way, a body would fit neither the announced length nor a later range.
  const headers: Record<string, string> = { Accept: '*/*', 'Accept-Encoding': 'identity', ...request.headers }
  if (begun.bytes > 0) {
    headers.Range = `bytes=${begun.bytes}-`
    // A weak tag may not be sent here; the answer's own tag is compared instead.
    const etag = begun.note?.etag
    if (etag && !etag.startsWith('W/')) headers['If-Range'] = etag
  }
  return openFollowing(request.address, { headers, signal }, request.mayLeadTo)
}

interface Begun {
  bytes: number
  /** Of which file they are; null when nothing tells it. */
  note: { address: unknown; etag: string | null } | null
}

const NOTHING: Begun = { bytes: 0, note: null }

async function usablePart(part: string, address: string, expectedBytes: number | null): Promise<Begun> {
  const found = await stat(part).catch(() => null)
  if (!found) return NOTHING
  const bytes = found.isFile() ? found.size : 0
  if (bytes > 0 && (expectedBytes === null || bytes < expectedBytes)) {
    const note = await readNote(part)
    if (!note || note.address === address) return { bytes, note }
  }
  await discardPart(part)
  return NOTHING
}

function goesOn(response: Response, { bytes, note }: Begun): boolean {
  if (response.status !== 206) return false
  const [, from] = /^bytes (\d+)-/.exec(response.headers.get('Content-Range') ?? '') ?? []
  if (from !== undefined && Number(from) !== bytes) return false
  const now = response.headers.get('ETag')
  return !note?.etag || !now || now === note.etag
}

async function receive(
  request: Transfer,
  response: Response,
  begun: Begun,
  hash: Hash,
  watch: Watch,
): Promise<Transferred> {
  const { address, part, expectedBytes, maxBytes = Infinity, idleTimeoutMs, progress } = request
  const announced = announcedTotal(response, begun.bytes)
  const note = JSON.stringify({ address, etag: response.headers.get('ETag') })

  const file = await openPart(part)
  let received = begun.bytes
  // Never written twice: on a full disk that would leave an empty one.
  let noted = begun.note !== null
  // One memory for all: a new one for each megabyte costs a third of the speed, as does a whole megabyte for each small
  // file. One that fits leaves a byte free, and so needs no note.
  const missing = (announced ?? expectedBytes ?? Infinity) - begun.bytes
  const memory = Buffer.allocUnsafeSlow(Math.min(Math.max(missing + 1, SMALL_BYTES), PIECE_BYTES))
  let filled = 0
  const store = async () => {
    const data = memory.subarray(0, filled)
    filled = 0
    const written = file.appendFile(data)
    hash.update(data)
    await written
  }
  /** What has arrived and isn't on the disk yet; without it, a file below a megabyte would never go on. */
  const keep = async () => {
    try {
      if (!noted) await writeFile(noteOf(part), note)
      await file.appendFile(memory.subarray(0, filled))
      progress((await file.stat()).size, announced)
    } catch {
      // A full disk, most likely: the failure that is under way says so.
    }
  }
  try {
    progress(received, announced)
    let told = Date.now()
    watch.within(idleTimeoutMs)
    for await (const piece of response.body!) {
      watch.within(idleTimeoutMs)
      received += piece.length
      if (received > maxBytes) throw new TransferFailure('too-long', String(received))
      for (let at = 0; at < piece.length; ) {
        const some = piece.subarray(at, at + memory.length - filled)
        memory.set(some, filled)
        filled += some.length
        at += some.length
        if (filled < memory.length) break
        if (!noted) await writeFile(noteOf(part), note)
        noted = true
        await store()
      }
      if (Date.now() - told >= PROGRESS_INTERVAL_MS) {
        told = Date.now()
        progress(received, announced)
      }
    }
    watch.rest()
    // The platform notices a cut only when the server had announced a length.
    if (received < (announced ?? expectedBytes ?? 0)) throw new TransferFailure('cut', String(received))
    await store()
    if (noted) await rm(noteOf(part), { force: true })
    return { bytes: received, sha256: hash.digest('hex') }
  } catch (error) {
    if (!isTooLong(error)) await keep()
    throw error
  } finally {
    await file.close()
  }
}

/** Makes the folder only when it is missing: in a version of thousands of small files, each call to the disk counts. */
async function openPart(part: string): Promise<FileHandle> {
  try {
    return await open(part, 'a')
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') throw error
    await mkdir(dirname(part), { recursive: true })
    return open(part, 'a')
  }
}

function announcedTotal(response: Response, offset: number): number | null {
  const whole = Number(/\/(\d+)$/.exec(response.headers.get('Content-Range') ?? '')?.[1])
  if (whole > 0) return whole
  const length = Number(response.headers.get('Content-Length'))
  return length > 0 && Number.isFinite(length) ? length + offset : null
}

async function feedDigest(hash: Hash, path: string, signal: AbortSignal): Promise<void> {
  for await (const piece of createReadStream(path, { highWaterMark: PIECE_BYTES, signal })) hash.update(piece)
}

function noteOf(part: string): string {
  return `${part}.json`
}

async function readNote(part: string): Promise<Begun['note']> {
  try {
    const { address, etag } = JSON.parse(await readFile(noteOf(part), 'utf8'))
    return { address, etag: typeof etag === 'string' ? etag : null }
  } catch {
    return null
  }
}

/** Aborts when the caller does, or when what is awaited takes too long. */
class Watch {
  expired = false
  private readonly controller = new AbortController()
  private timer: NodeJS.Timeout | undefined
  private readonly follow = () => this.controller.abort(this.outer.reason)

  constructor(private readonly outer: AbortSignal) {
    if (outer.aborted) this.follow()
    else outer.addEventListener('abort', this.follow)
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  within(milliseconds: number | undefined): void {
    // Called at each piece: a running timer is only wound up again.
    if (this.timer) {
      this.timer.refresh()
      return
    }
    if (milliseconds === undefined) return
    this.timer = setTimeout(() => {
      this.expired = true
      this.controller.abort()
    }, milliseconds)
  }

  rest(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  end(): void {
    this.rest()
    this.outer.removeEventListener('abort', this.follow)
  }
}
