import { t } from '../../app'
import { type Codec, isRestart } from './segments'

const MIN_WINDOW_BYTES = 1 << 16
/** Inner loops look up to 8 bytes ahead of the bits that they use. */
const LOOK_AHEAD_BYTES = 8

/**
 * Coded data without its stuffing, so that inner loops can read at any bit: the 32 bits of `view` from the byte
 * that holds `bit`, shifted left by `bit & 7`, begin with at least 25 bits that count. What a loop has used it adds
 * to `bit`. Behind the data comes anything; `expectData` tells whether it was used.
 */
export class BitSource {
  readonly view: DataView
  bit = 0
  #window: Uint8Array
  #capacity: number
  /** How many bits of the window hold data. */
  #filled = 0
  /** The first byte not yet in the window. */
  #next: number
  /** Whether that byte belongs to a marker, or the bytes have run out. */
  #ended = false

  /** `mostBytes` is the most that `prepare` will be asked for. */
  constructor(
    readonly data: Buffer,
    start: number,
    readonly codec: Codec,
    mostBytes: number,
  ) {
    this.#next = start
    this.#capacity = Math.max(MIN_WINDOW_BYTES, 2 * mostBytes)
    this.#window = new Uint8Array(this.#capacity + LOOK_AHEAD_BYTES)
    this.view = new DataView(this.#window.buffer)
    this.#fill()
  }

  /** Makes so many bytes readable, and fails when more were used than there are. */
  prepare(bytes: number): void {
    this.expectData(this.bit)
    if ((this.bit >>> 3) + bytes > this.#capacity) this.#fill()
  }

  /** Fails when the data ends before this bit. */
  expectData(endBit: number): void {
    if (endBit > this.#filled) throw new Error(t(`erro.${this.codec}.dados_truncados`))
  }

  /** Moves behind the restart marker that has to come now, after at most so many unused bytes. */
  passRestart(mostUnused: number): void {
    this.expectData(this.bit)
    if (!this.#ended) this.#fill()
    let at = this.#next
    while (this.data[at] === 0xff && this.data[at + 1] === 0xff) at++
    const near = this.#ended && this.#filled - this.bit < 8 * (mostUnused + 1)
    if (!near || this.data[at] !== 0xff || !isRestart(this.data[at + 1]!)) {
      throw new Error(t(`erro.${this.codec}.reinicio_ausente`))
    }
    this.#next = at + 2
    this.#ended = false
    this.bit = this.#filled = 0
    this.#fill()
  }

  /** Drops the bytes already used and takes in as many new ones as fit. */
  #fill(): void {
    const used = this.bit >>> 3
    if (this.#filled > 0) this.#window.copyWithin(0, used, (this.#filled + 7) >>> 3)
    this.bit -= 8 * used
    this.#filled -= 8 * used
    if (!this.#ended) this.codec === 'jpeg' ? this.#takeBytes() : this.#takeBits()
  }

  /** A zero byte follows each 0xFF. */
  #takeBytes(): void {
    const { data } = this
    const window = this.#window
    const capacity = this.#capacity
    let next = this.#next
    let filled = this.#filled >>> 3
    while (filled < capacity) {
      const byte = data[next]
      if (byte === undefined || (byte === 0xff && data[next + 1] !== 0)) {
        this.#ended = true
        break
      }
      next += byte === 0xff ? 2 : 1
      window[filled++] = byte
    }
    this.#next = next
    this.#filled = 8 * filled
  }

  /** A zero bit follows each 0xFF. */
  #takeBits(): void {
    const { data } = this
    const window = this.#window
    const capacity = this.#capacity
    let next = this.#next
    let filled = this.#filled >>> 3
    let loose = this.#filled & 7
    let bits = window[filled]! >>> (8 - loose)
    while (filled < capacity) {
      const byte = data[next]
      if (byte === undefined || (byte === 0xff && !(data[next + 1]! < 0x80))) {
        this.#ended = true
        break
      }
      bits = (bits << 8) | byte
      if (byte === 0xff) {
        bits = (bits << 7) | data[next + 1]!
        loose += 7
        next++
        if (loose >= 8) {
          loose -= 8
          window[filled++] = bits >>> (loose + 8)
        }
      }
      next++
      window[filled++] = bits >>> loose
    }
    window[filled] = bits << (8 - loose)
    this.#next = next
    this.#filled = 8 * filled + loose
  }
}
