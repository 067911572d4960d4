/*
 * Turns a pair of streams into calls with answers and events with listeners. Each request gets a
 * number and waits in a map until a message with that number settles it; messages without a number
 * go to the listeners of their method. Once the output closes, everything that waits is rejected,
 * and so is each later request.
 */
import type { Readable, Writable } from 'node:stream'

// biome-ignore lint/suspicious/noExplicitAny: the browser's answers are read where they are asked for.
type Answer = any

export interface Cdp {
  /** Rejects with the browser's own message, or when the browser has gone. */
  send(method: string, parameters?: object, session?: string): Promise<Answer>
  on(method: string, listener: (parameters: Answer, session?: string) => void): void
}

/** The browser's developer protocol over its pipe: JSON texts, each ended by a zero byte. */
export function connectCdp(input: Writable, output: Readable): Cdp {
  const waiting = new Map<number, { resolve: (answer: Answer) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, ((parameters: Answer, session?: string) => void)[]>()
  let lastId = 0
  let closed = false

  function receive(text: string): void {
    const message = JSON.parse(text)
    if (message.id === undefined) {
      for (const listener of listeners.get(message.method) ?? []) listener(message.params, message.sessionId)
      return
    }
    const request = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.error) request?.reject(new Error(message.error.message))
    else request?.resolve(message.result)
  }

  let begun: Buffer[] = []
  // A chunk may end anywhere: "ab" and then "c\0d" give the text "abc" and leave "d" for the next
  // chunk. Bytes are decoded only once a text is whole, so a character split between chunks
  // survives.
  output.on('data', (chunk: Buffer) => {
    let from = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
      begun.push(chunk.subarray(from, end))
      const text = Buffer.concat(begun).toString()
      begun = []
      from = end + 1
      receive(text)
    }
    begun.push(chunk.subarray(from))
  })
  output.on('close', () => {
    closed = true
    for (const { reject } of waiting.values()) reject(new Error('The browser has gone'))
    waiting.clear()
  })
  // A stream's error without a listener would end the process. Waiting requests are rejected by
  // the close handler instead.
  input.on('error', () => {})
  output.on('error', () => {})

  return {
    send: (method, params = {}, sessionId) =>
      new Promise((resolve, reject) => {
        // Nothing would ever settle a request that was added after the map was cleared.
        if (closed) return reject(new Error('The browser has gone'))
        const id = ++lastId
        waiting.set(id, { resolve, reject })
        input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      }),
    on(method, listener) {
      listeners.set(method, [...(listeners.get(method) ?? []), listener])
    },
  }
}
