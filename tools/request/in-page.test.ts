import { expect, test } from 'vitest'
import { prepareCaller } from './in-page'

function callerOf(lumacrest: object) {
  const events: unknown[] = []
  const invoke = async (channel: string, args: unknown[]) => ({ channel, args })
  const report = (json: string) => events.push(JSON.parse(json))
  // As in the page: the function arrives as text, without the module around it.
  const prepare: typeof prepareCaller = new Function(`return (${prepareCaller})`)()
  const call = prepare({ lumacrest, invoke, report })
  return { events, call: async (member: string, ...args: unknown[]) => JSON.parse(await call(member, args)) }
}

test('typed arrays are summarised, and what JSON has no form for becomes text', async () => {
  const values = new Float32Array([Number.NaN, 4, -2, Number.POSITIVE_INFINITY, 0, 0, 0, 0, 0])
  const { call } = callerOf({ img: { read: async () => ({ values, tr: Number.NaN, none: undefined }) } })
  expect(await call('img.read')).toEqual({
    values: {
      $array: 'Float32Array',
      length: 9,
      min: -2,
      max: 'Infinity',
      mean: 'Infinity',
      first: ['NaN', 4, -2, 'Infinity', 0, 0, 0, 0],
      nan: 1,
    },
    tr: 'NaN',
  })
})

test('calls take values from earlier answers as they were, reach any channel and wait for jobs', async () => {
  const states = ['running', 'running', 'failed']
  const { call } = callerOf({
    img: { read: async () => ({ data: { mask: new Uint8Array(3), list: [{ id: 'j1' }] } }) },
    mask: { size: async (mask: unknown) => (mask instanceof Uint8Array ? mask.length : null) },
    jobs: { get: async (id: string) => ({ ok: true, data: { id, state: states.shift() } }) },
  })
  await call('img.read')
  expect(await call('mask.size', '$0.data.mask')).toBe(3)
  expect(await call('prereg:list', { id: '$0.data.list.0.id' })).toEqual({
    channel: 'prereg:list',
    args: [{ id: 'j1' }],
  })
  expect(await call('$end', '$0.data.list.0.id')).toEqual({ ok: true, data: { id: 'j1', state: 'failed' } })
  await expect(call('mask.size', '$0.data.nothing')).rejects.toThrow('$0.data.nothing')
  await expect(call('mask.nothing')).rejects.toThrow('mask.nothing')
})

test('push events of every depth are reported', () => {
  const publishers: ((payload: unknown) => void)[] = []
  const subscribe = (listener: (payload: unknown) => void) => publishers.push(listener)
  const { events } = callerOf({ onNavigate: subscribe, r: { session: { onEvent: subscribe } } })
  for (const publish of publishers) publish({ progress: 0.5 })
  expect(events).toEqual([
    { event: 'onNavigate', payload: { progress: 0.5 } },
    { event: 'r.session.onEvent', payload: { progress: 0.5 } },
  ])
})
