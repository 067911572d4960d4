import { type Message, Wire } from './wire'

export interface CallOptions {
  send(frame: string | Uint8Array<ArrayBuffer>): void
  copyUpTo: number
  /** Answers a request of the other side; what it throws reaches the caller as a text. */
  answer(name: string, value: unknown): unknown
  event(name: string, payload: unknown): void
}

/** Requests and events in both directions over one connection. */
export class Calls {
  #wire: Wire
  #options: CallOptions
  #waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  #lastId = 0
  #closed = false
  /** Requests with data that somebody wants kept, until they are answered. */
  readonly uploads = new Set<Promise<unknown>>()

  constructor(options: CallOptions) {
    this.#options = options
    this.#wire = new Wire({ ...options, deliver: (message) => this.#deliver(message) })
  }

  request(name: string, value?: unknown): Promise<unknown> {
    let withBytes = false
    const answer = new Promise((resolve, reject) => {
      if (this.#closed) throw new Error()
      const id = ++this.#lastId
      withBytes = this.#wire.send({ kind: 'request', id, name, value })
      this.#waiting.set(id, { resolve, reject })
    })
    if (withBytes) {
      const done = () => this.uploads.delete(answer)
      this.uploads.add(answer)
      answer.then(done, done)
    }
    return answer
  }

  emit(name: string, value?: unknown): void {
    if (!this.#closed) this.#wire.send({ kind: 'event', name, value })
  }

  receive(frame: string | Uint8Array): void {
    this.#wire.receive(frame)
  }

  /** Fails everything that waits for an answer, without a message: the page has its own sentence for that. */
  close(): void {
    this.#closed = true
    for (const { reject } of this.#waiting.values()) reject(new Error())
    this.#waiting.clear()
  }

  #deliver(message: Message): void {
    if (message.kind === 'event') this.#options.event(message.name, message.value)
    else if (message.kind === 'request') this.#answer(message.id, message.name, message.value)
    else {
      const waiting = this.#waiting.get(message.id)
      this.#waiting.delete(message.id)
      if (message.kind === 'answer') waiting?.resolve(message.value)
      else waiting?.reject(new Error(message.value))
    }
  }

  async #answer(id: number, name: string, request: unknown): Promise<void> {
    try {
      const value = await this.#options.answer(name, request)
      if (!this.#closed) this.#wire.send({ kind: 'answer', id, value })
    } catch (error) {
      const value = error instanceof Error ? error.message : String(error)
      if (!this.#closed) this.#wire.send({ kind: 'failure', id, value })
    }
  }
}
