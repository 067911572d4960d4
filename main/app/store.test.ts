/*
 * Checks the JSON store against real files: tests put texts, folders or nothing at all under the
 * user-data folder, then compare the store's answers with what lies on the disk. A fake host is
 * installed before each test because a store finds its folder through the host in use. Writes that
 * are delayed or run in the background are polled for, as no call tells when they have ended.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { paths, useHost } from '.'
import { createStore } from './store'

const inUserData = (name: string) => join(paths.userDataDir(), name)
const readBack = (path: string) => JSON.parse(readFileSync(path, 'utf8'))

beforeEach(() => useHost(createFakeHost()))

test('what a file holds is merged into the defaults, one level deep', () => {
  // A stored member replaces the default whole: in the first case `nested` becomes `{ a: 5 }` and
  // loses `b`. A null gives way only where the default is an object or list, so `choice` stays
  // null.
  const cases = [
    {
      defaults: { list: [1], nested: { a: 1, b: 2 } },
      text: '{"extra":1,"nested":{"a":5}}',
      value: { list: [1], nested: { a: 5 }, extra: 1 },
    },
    {
      defaults: { list: [], nested: {}, choice: 'a' },
      text: '{"list":null,"nested":null,"choice":null}',
      value: { list: [], nested: {}, choice: null },
    },
    { defaults: { a: 1 }, text: '[1]', value: { a: 1 } },
    { defaults: [1], text: '{}', value: [1] },
    { defaults: 7, text: 'null', value: 7 },
    { defaults: { a: 1 }, text: ' \n', value: { a: 1 } },
  ]
  for (const [i, { defaults, text, value }] of cases.entries()) {
    writeFileSync(inUserData(`${i}.json`), text)
    expect(createStore<unknown>(`${i}.json`, defaults).get()).toEqual(value)
  }
  expect(readdirSync(paths.userDataDir())).toHaveLength(cases.length)
})

test('changes are on disk at once, and there at the next start', () => {
  const folder = paths.userDataDir()
  const store = createStore('sub/list.json', [1])
  // Changes the store's own list without writing it; `update` then starts from [1, 2].
  store.get().push(2)
  expect(store.update((list) => [...list, 3])).toEqual([1, 2, 3])
  expect(readFileSync(join(folder, 'sub/list.json'), 'utf8')).toBe('[\n  1,\n  2,\n  3\n]\n')
  useHost(createFakeHost({ folders: { userData: folder } }))
  expect(store.get()).toEqual([1, 2, 3])
})

test('a file that could not be read is kept when the store is written', () => {
  writeFileSync(inUserData('broken.json'), '{')
  mkdirSync(inUserData('unreadable.json')) // reading a folder fails, also for root
  // The broken text is moved aside by the first `get`, the folder only by `trySet`, just before it
  // writes.
  for (const name of ['broken', 'unreadable']) {
    const store = createStore(`${name}.json`, { a: 1 })
    expect(store.get()).toEqual({ a: 1 })
    expect(store.failure()).toBeInstanceOf(Error)
    expect(store.trySet({ a: 2 })).toBeNull()
    expect(store.failure()).toBeNull()
    expect(readBack(store.path)).toEqual({ a: 2 })
    const kept = readdirSync(dirname(store.path)).filter((file) => file.startsWith(`${name}.json.corrupt-`))
    expect(kept).toHaveLength(1)
  }
})

test('a failed write leaves the old file; trySet says so and keeps the old value', () => {
  const store = createStore('sub/value.json', { a: 1 })
  store.set({ a: 2 })
  mkdirSync(`${store.path}.tmp`) // the temporary file can't be written
  expect(store.trySet({ a: 3 })).toBeInstanceOf(Error)
  expect(store.get()).toEqual({ a: 2 })
  // Unlike `trySet`, `set` keeps a value it couldn't write, so memory holds 4 while the disk still
  // has 2.
  store.set({ a: 4 })
  expect(store.get()).toEqual({ a: 4 })
  expect(readBack(store.path)).toEqual({ a: 2 })
})

test('a busy store writes once for many changes', async () => {
  const store = createStore('busy.json', 0, { writeEveryMs: 20 })
  // The loop never yields, so the timer begun by the first `set` can't fire before the last; it
  // then writes the value of that moment, 100.
  for (let i = 1; i <= 100; i++) store.set(i)
  expect(existsSync(store.path)).toBe(false)
  await expect.poll(() => existsSync(store.path) && readBack(store.path)).toBe(100)
})

test('what gives its own bytes is written in the background, the last value last', async () => {
  const encode = async (list: number[]) => [
    Buffer.from('['),
    ...list.map((n, i) => Buffer.from(`${i ? ',' : ''}${n}`)),
    Buffer.from(']'),
  ]
  const store = createStore<number[]>('large.json', [], { encode })
  // The first `set` begins a write of [1]; the later ones only mark it as outdated, and the next
  // round encodes the newest list.
  for (let i = 1; i <= 3000; i++) store.set([...store.get(), i])
  await expect.poll(() => existsSync(store.path) && readBack(store.path).length).toBe(3000)

  store.set([1])
  expect(store.trySet([1, 2])).toBeNull()
  // Written at once, replaced by what was on its way, and written again in the background's own form.
  await expect.poll(() => readFileSync(store.path, 'utf8')).toBe('[1,2]')
})

test('no store lies outside the user-data folder', () => {
  expect(createStore('../elsewhere.json', 0).path).toBe(inUserData('elsewhere.json'))
})
