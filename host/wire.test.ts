/*
 * Checks how two Wire ends talk to each other, without a real socket. What one end sends is queued
 * for the other and moves only in settle, so a test sends first, settles, and then looks at the
 * delivered messages or the counted traffic. Each call of pair starts with an empty queue and
 * counters at zero.
 */
import { expect, test } from 'vitest'
import { type Message, Wire } from './wire'

/** Two ends joined by a queue, as a socket would. */
function pair(copyUpTo = 0) {
  const queue: (() => void)[] = []
  // By side, what each end has delivered; callers get the far end's list as received and the near
  // end's as back.
  const received: Message[][] = [[], []]
  let frames = 0
  let bytes = 0
  const ends: Wire[] = [0, 1].map(
    (side) =>
      new Wire({
        copyUpTo,
        send(frame) {
          frames++
          if (typeof frame !== 'string') bytes += frame.length
          // Queued, not called directly: a Wire confirms a piece before reading it, and the
          // confirmed frame is used again, so a direct call could overwrite bytes still to be
          // read.
          queue.push(() => ends[1 - side]!.receive(frame))
        },
        deliver: (message) => received[side]!.push(message),
      }),
  )
  // The await lets the microtask flush of an earlier send run first. The loop also drains the
  // confirmations and pieces that deliveries add.
  const settle = async () => {
    await null
    for (let next = queue.shift(); next; next = queue.shift()) next()
  }
  return {
    here: ends[0]!,
    there: ends[1]!,
    received: received[1]!,
    back: received[0]!,
    settle,
    frames: () => frames,
    bytes: () => bytes,
  }
}

const event = (value: unknown): Message => ({ kind: 'event', name: 'evt:job', value })

test('a value arrives as it was sent', async () => {
  const { here, received, settle } = pair()
  const samples = new Float64Array([0, 1.5, Number.NaN, 4]).subarray(1)
  const value = {
    statistics: [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, -0, 0, undefined, null],
    absent: undefined,
    text: 'ação "x" \u2028 \ud800',
    nested: [{ samples, empty: new Int16Array(0) }, { bytes: Buffer.from('abc') }],
    buffer: new Uint8Array([1, 2, 3]).buffer,
    ...JSON.parse('{"__proto__":{"constructor":1}}'),
  }
  // Puts special values behind an own key of this name, so that restoring them by path has to pass
  // through it.
  Object.defineProperty(value, '__proto__', { value: { a: samples, b: Number.NaN }, enumerable: true })
  here.send(event(value))
  await settle()

  const arrived = received[0]!.value as typeof value
  expect(arrived).toStrictEqual({
    ...value,
    nested: [value.nested[0], { bytes: new Uint8Array([97, 98, 99]) }],
    ['__proto__']: { a: samples, b: Number.NaN },
  })
  expect(Object.is(arrived.statistics[3], -0)).toBe(true)
  // Three floats of 8 bytes: the first of the four, outside the view, must not travel along.
  expect(arrived.nested[0]!.samples!.buffer.byteLength).toBe(24)
  // A b written to the shared prototype would show up on this empty object.
  expect(({} as { b?: number }).b).toBeUndefined()
})

test('events of one moment leave together, in order, however long they are', async () => {
  const { here, received, settle, frames } = pair()
  const long = 'x'.repeat(3_000_000)
  const volume = new Uint8Array(3_000_000).fill(7)
  const values = [1, volume, 2, long, { long, volume }, ...Array.from({ length: 5000 }, (_, i) => i)]
  for (const value of values) here.send(event(value))
  await settle()
  // Comparing long typed arrays element by element would take half a minute.
  const text = (_: string, value: unknown) =>
    value instanceof Uint8Array ? Buffer.from(value).toString('latin1') : value
  expect(
    JSON.stringify(
      received.map((message) => message.value),
      text,
    ) === JSON.stringify(values, text),
  ).toBe(true)
  // Confirmations count too, yet 5005 events stay far below one frame each.
  expect(frames()).toBeLessThan(200)
})

// The last column is the share of the four bytes per float that should travel. The odd value at
// each multiple of 60,000 falls at least once into every piece of 65,536 floats, so no piece can
// be narrowed.
test.each<[string, (i: number) => number, part: number]>([
  ['8 bits', (i) => i % 256, 1 / 4],
  ['16 bits', (i) => (i % 65_536) - 32_768, 1 / 2],
  ['16 bits without a sign', (i) => i % 65_536, 1 / 2],
  ['17 bits', (i) => (i % 60_000 ? 1 : 65_536), 1],
  ['minus zero', (i) => (i % 60_000 ? 1 : -0), 1],
  ['no number', (i) => (i % 60_000 ? 1 : Number.NaN), 1],
  ['infinity', (i) => (i % 60_000 ? 1 : Number.NEGATIVE_INFINITY), 1],
  ['a fraction', (i) => (i % 60_000 ? 1 : 0.5), 1],
])('floats of %s arrive bit by bit, in no more bytes than they need', async (_, valueAt, part) => {
  const { here, received, settle, bytes } = pair()
  const floats = new Float32Array(300_001).map((_, i) => valueAt(i))
  here.send(event([new Uint8Array(3), floats, new Uint8Array([1])]))
  here.send(event(floats))
  await settle()
  const [, mixed] = received[0]!.value as [Uint8Array, Float32Array]
  for (const arrived of [mixed, received[1]!.value as Float32Array]) {
    expect(Buffer.from(arrived.buffer).equals(Buffer.from(floats.buffer))).toBe(true)
  }
  // The first time they begin between the places of floats, and travel as they are.
  expect(bytes() / floats.byteLength).toBeCloseTo(1 + part, 1)
})

test('a small message passes volumes on their way, and volumes take turns', async () => {
  const { here, received, settle } = pair()
  const size = 2 ** 23
  here.send({ kind: 'answer', id: 1, value: new Uint8Array(size) })
  here.send({ kind: 'answer', id: 2, value: new Uint8Array(size + 1) })
  here.send({ kind: 'answer', id: 3, value: new Uint8Array(1) })
  here.send({ kind: 'answer', id: 4, value: null })
  await settle()
  // Answer 4 has no bytes and arrives with the text frame; 3 gets its turn after one piece each of
  // 1 and 2.
  expect(received.map((message) => 'id' in message && message.id)).toEqual([4, 3, 1, 2])
})

test('small arrays may be changed as soon as they are handed over', async () => {
  const { here, received, settle } = pair(4)
  const samples = new Uint8Array([1, 2, 3, 4])
  here.send(event(samples))
  // Runs before the flush, so only the copy made within send still holds the old bytes.
  samples.fill(9)
  await settle()
  expect(received[0]!.value).toEqual(new Uint8Array([1, 2, 3, 4]))
})

test('what would be lost is refused with its place', () => {
  const { here } = pair()
  for (const lost of [new Map(), new Set(), new Date(), () => 1, 1n, Symbol('a'), new Error('a')]) {
    expect(() => here.send(event({ rows: [0, lost] }))).toThrow(/cannot be sent \(at value\.rows\.1\)/)
  }
})

test('arrays that no memory is left for fail the request instead of leaving it open', async () => {
  const { here, received, back, settle } = pair()
  const special = [[['value'], 'Float64Array', 2 ** 53]]
  here.receive(JSON.stringify([{ kind: 'request', id: 5, name: 'a', value: null, transfer: 1, special }]))
  here.receive(JSON.stringify([{ kind: 'answer', id: 6, value: null, transfer: 2, special }]))
  await settle()
  // The failed request is answered to the far end, while the failed answer becomes a failure at
  // the near end, which was waiting for it.
  expect(received).toMatchObject([{ kind: 'failure', id: 5 }])
  expect(back).toMatchObject([{ kind: 'failure', id: 6 }])
})
