import { Calls } from '../calls'

type Listener = (payload: unknown) => void

/** Masks and pictures are copied before they leave, because people go on painting while they are saved. */
const COPY_UP_TO = 2 ** 26
const RETRY_MS = 500

const handlers = new Map<string, (value: unknown) => unknown>()
const listeners = new Map<string, Set<Listener>>()
let calls: Calls

/** Opens the connection to the back end, and again whenever it breaks. */
export function connect(): void {
  const early: (string | Uint8Array<ArrayBuffer>)[] = []
  const socket = new WebSocket(`ws://${location.host}/bridge`)
  socket.binaryType = 'arraybuffer'
  const current = new Calls({
    copyUpTo: COPY_UP_TO,
    send: (frame) => (socket.readyState === WebSocket.CONNECTING ? early.push(frame) : socket.send(frame)),
    answer: (name, value) => handlers.get(name)!(value),
    event: publish,
  })
  calls = current
  tellAwaited()
  socket.onopen = () => {
    for (const frame of early.splice(0)) socket.send(frame)
  }
  socket.onmessage = ({ data }) => current.receive(typeof data === 'string' ? data : new Uint8Array(data))
  socket.onclose = () => {
    current.close()
    setTimeout(connect, RETRY_MS)
  }
}

export function request(name: string, value?: unknown): Promise<unknown> {
  return calls.request(name, value)
}

export function tell(name: string, value?: unknown): void {
  calls.emit(name, value)
}

/** Data on its way to the back end, or being written there. */
export function uploads(): Set<Promise<unknown>> {
  return calls.uploads
}

export function answer<T>(name: string, handler: (value: T) => unknown): void {
  handlers.set(name, handler as (value: unknown) => unknown)
}

export function listen<T>(name: string, listener: (payload: T) => void): () => void {
  const known = listeners.get(name)
  const all = known ?? new Set()
  listeners.set(name, all.add(listener as Listener))
  if (!known) tellAwaited()
  return () => all.delete(listener as Listener)
}

/** The back end sends no events that nobody here has ever asked for. */
function tellAwaited(): void {
  calls.emit('host:awaited', [...listeners.keys()])
}

function publish(name: string, payload: unknown): void {
  for (const listener of [...(listeners.get(name) ?? [])]) listener(payload)
}
