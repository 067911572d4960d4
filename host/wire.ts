/**
 * Carries requests, answers and events between page and back end over one socket; both sides run
 * this file. Values arrive as copies and keep what JSON loses: NaN, infinities, undefined, typed arrays.
 *
 * A text frame holds a list of messages in JSON, with the values that JSON cannot write listed by path.
 * Bytes follow in binary frames, [u32 transfer][u32 kind][at most 256 KiB], taken in turn from all open transfers,
 * so that a small message never waits behind a whole volume. The receiver confirms each one with "+".
 */

import { MOST_BYTES, narrow, widen } from './narrow'
import { restoreSpecial, type Special, withoutSpecial } from './special'

export type Message =
  | { kind: 'request'; id: number; name: string; value: unknown }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; value: string }
  | { kind: 'event'; name: string; value: unknown }

export interface WireOptions {
  send(frame: string | Uint8Array<ArrayBuffer>): void
  deliver(message: Message): void
  /**
   * Arrays up to this many bytes are copied at once, so that the caller may go on changing them. Longer
   * ones are read while they travel: copying them would hold up everything else.
   */
  copyUpTo: number
}

/** `transfer` numbers the bytes of the special values. */
type Head = Message & { transfer: number; special: Special[] }
/** Stands for a message whose JSON is too long for a text frame and travels as bytes. */
interface LongHead {
  kind: 'long'
  transfer: number
  size: number
  event: boolean
}

interface Outgoing {
  transfer: number
  bytes: Run
  /** Of the next piece, before it is narrowed. */
  pieceBytes: number
  /** What may begin only when this one has been sent. */
  next?: Outgoing
}

/** An event's place in their order: one whose bytes are still coming holds back those after it. */
interface Place {
  message: Message | null
}

/**
 * Each a quarter of a MiB: on a busy machine small requests then wait 20 ms, and 60 ms with four whole ones,
 * while a volume takes the same time.
 */
const PIECES_UNDERWAY = 4
const PIECE = 2 ** 18
/** What stands before the bytes of a piece, in a length that floats can follow. */
const PIECE_HEAD = 8
/** Texts up to this length leave as they are. */
const LONG_TEXT = 2 ** 20
/** No frame is longer. */
export const MAX_FRAME = 4 * LONG_TEXT

export class Wire {
  #options: WireOptions
  #lastTransfer = 0
  /** Of this moment, not sent yet. */
  #heads: string[] = []
  #bodies: Outgoing[] = []

  #outgoing: Outgoing[] = []
  /** Frames that were sent and not confirmed yet, and those to be used again: new memory is slow. */
  #underway: Uint8Array<ArrayBuffer>[] = []
  #free: Uint8Array<ArrayBuffer>[] = []
  #incoming = new Map<number, { bytes: Run; complete: () => void }>()
  #events: Place[] = []

  constructor(options: WireOptions) {
    this.#options = options
  }

  /** Answers whether bytes follow the message. Throws when the value cannot travel. */
  send(message: Message): boolean {
    const { plain, special, parts } = withoutSpecial(message)
    for (const [index, part] of parts.entries()) {
      if (part.length <= this.#options.copyUpTo) parts[index] = part.slice()
    }
    const transfer = ++this.#lastTransfer
    const head = JSON.stringify({ ...(plain as Message), transfer, special } satisfies Head)
    const body = parts.length > 0 ? { transfer, bytes: new Run(parts), pieceBytes: PIECE } : undefined

    if (this.#heads.length === 0) queueMicrotask(() => this.#flush())
    if (head.length <= LONG_TEXT) {
      this.#heads.push(head)
      if (body) this.#bodies.push(body)
      return !!body
    }
    const text = new TextEncoder().encode(head)
    const long: LongHead = {
      kind: 'long',
      transfer: ++this.#lastTransfer,
      size: text.length,
      event: message.kind === 'event',
    }
    this.#heads.push(JSON.stringify(long))
    this.#bodies.push({ transfer: long.transfer, bytes: new Run([text]), pieceBytes: PIECE, next: body })
    return true
  }

  receive(frame: string | Uint8Array): void {
    if (frame === '+') {
      this.#free.push(this.#underway.shift()!)
      this.#sendPieces()
    } else if (typeof frame === 'string') {
      for (const head of JSON.parse(frame) as (Head | LongHead)[]) this.#accept(head)
    } else {
      this.#options.send('+')
      this.#fill(frame)
    }
  }

  #flush(): void {
    let frame = ''
    for (const head of this.#heads) {
      if (frame && frame.length + head.length > LONG_TEXT) {
        this.#options.send(`[${frame}]`)
        frame = ''
      }
      frame += frame ? `,${head}` : head
    }
    this.#options.send(`[${frame}]`)
    this.#outgoing.push(...this.#bodies)
    this.#heads = []
    this.#bodies = []
    this.#sendPieces()
  }

  #sendPieces(): void {
    while (this.#underway.length < PIECES_UNDERWAY) {
      const body = this.#outgoing.shift()
      if (!body) return
      const frame = this.#free.pop() ?? new Uint8Array(PIECE_HEAD + MOST_BYTES)
      const whole = Math.min(body.bytes.left, body.pieceBytes)
      body.bytes.next(whole, (stretch, at) => frame.set(stretch, PIECE_HEAD + at))
      const { kind, length } = narrow(frame.subarray(PIECE_HEAD, PIECE_HEAD + whole))
      // The next one is most likely as narrow. Larger pieces are fewer, and each costs a way there and back.
      body.pieceBytes = PIECE * Math.floor(whole / length)
      const head = new DataView(frame.buffer)
      head.setUint32(0, body.transfer)
      head.setUint32(4, kind)
      this.#underway.push(frame)
      this.#options.send(frame.subarray(0, PIECE_HEAD + length))
      if (body.bytes.left > 0) this.#outgoing.push(body)
      else if (body.next) this.#outgoing.push(body.next)
    }
  }

  #accept(head: Head | LongHead, place = this.#placeFor(head)): void {
    if (head.kind === 'long') {
      const text = new Uint8Array(head.size)
      const complete = () => this.#accept(JSON.parse(new TextDecoder().decode(text)), place)
      this.#incoming.set(head.transfer, { bytes: new Run([text]), complete })
      return
    }
    let message: Message = head
    let parts: Uint8Array[] = []
    try {
      parts = restoreSpecial(head, head.special)
    } catch (error) {
      // No memory for its arrays: whoever asked must hear of it instead of waiting for ever.
      message = { kind: 'failure', id: head.kind === 'event' ? 0 : head.id, value: String(error) }
      if (head.kind === 'request') {
        this.send(message)
        return
      }
    }
    const complete = () => this.#deliver(message, place)
    if (parts.length === 0) complete()
    else this.#incoming.set(head.transfer, { bytes: new Run(parts), complete })
  }

  #placeFor(head: Head | LongHead): Place | null {
    if (head.kind !== 'event' && !(head.kind === 'long' && head.event)) return null
    const place = { message: null }
    this.#events.push(place)
    return place
  }

  #deliver(message: Message, place: Place | null): void {
    if (!place) {
      this.#options.deliver(message)
      return
    }
    place.message = message
    while (this.#events[0]?.message) this.#options.deliver(this.#events.shift()!.message!)
  }

  #fill(frame: Uint8Array): void {
    const head = new DataView(frame.buffer, frame.byteOffset)
    const transfer = head.getUint32(0)
    const body = this.#incoming.get(transfer)
    if (!body) return
    const bytes = widen(head.getUint32(4), frame.subarray(PIECE_HEAD))
    body.bytes.next(bytes.length, (stretch, at) => stretch.set(bytes.subarray(at, at + stretch.length)))
    if (body.bytes.left > 0) return
    this.#incoming.delete(transfer)
    body.complete()
  }
}

/** Several arrays that are read or written as if they were one. */
class Run {
  left: number
  #parts: Uint8Array[]
  #part = 0
  #offset = 0

  constructor(parts: Uint8Array[]) {
    this.#parts = parts
    this.left = parts.reduce((sum, part) => sum + part.length, 0)
  }

  /** Hands over the next `length` bytes, stretch by stretch, each with its place among them. */
  next(length: number, use: (stretch: Uint8Array, at: number) => void): void {
    if (length > this.left) throw new Error('More bytes than announced')
    this.left -= length
    for (let at = 0; at < length; ) {
      const part = this.#parts[this.#part]!
      const stretch = part.subarray(this.#offset, this.#offset + length - at)
      use(stretch, at)
      at += stretch.length
      this.#offset += stretch.length
      if (this.#offset === part.length) {
        this.#part++
        this.#offset = 0
      }
    }
  }
}
