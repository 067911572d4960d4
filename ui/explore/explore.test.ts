/*
 * Checks how searches are read from the address and how they start, go on, are left and come back.
 * A bridge stands in for the back end: each request waits in `asked` until a test answers it by
 * its index, and ids() then tells what the store holds. The store and the remembered search belong
 * to the results module and outlive a test, so the tests search for different things.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createBridge } from '../../bridge/lumacrest'
import { readSearchLog } from '../openneuro'
import { connectBridge, t, tn, useStore } from '../shell'
import { loadMore, searchWhileShown, useResults } from './results'
import { foundLabel, paramsOf, searchOf } from './search'

/** What was asked, each with what answers it: answers come when and in the order that a test wants. */
let asked: { request: Record<string, unknown>; answer: (value: unknown) => void }[]

beforeEach(() => {
  asked = []
  const invoke = (_: string, [request]: unknown[]) =>
    new Promise((answer) => asked.push({ request: request as Record<string, unknown>, answer }))
  connectBridge(createBridge({ invoke, on: () => () => {} }))
  // Each test starts with an empty session storage, so nothing written there by one reaches the
  // next.
  const stored = new Map<string, string>()
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
})

/**
 * Several awaits lie between the bridge and the store, and each await here lets one round of them
 * run. No real time passes.
 */
async function answer(index: number, value: unknown) {
  asked[index]!.answer(value)
  // All that waits for it goes on.
  for (let turn = 0; turn < 20; turn++) await null
}

/**
 * The end is excluded: page(0, 24, 'a') holds ds0 to ds23, and a cursor means that another page
 * follows.
 */
const page = (from: number, to: number, endCursor: string | null = null) => {
  const nodes = Array.from({ length: to - from }, (_, i) => ({ id: `ds${from + i}` }))
  return { ok: true, data: { nodes, pageInfo: { hasNextPage: endCursor !== null, endCursor } } }
}
/**
 * The ids once something is found, otherwise the name of the state.
 */
const ids = () => {
  const { results } = useResults.getState()
  return results.state === 'found' ? results.nodes.map(({ id }) => id) : results.state
}
const search = (params: Record<string, string>) => searchOf({ path: '', params })

// The second row shows what is left out of a written address: blanks around words, the usual
// order, and `all` beside words. In the last one, an order of "size" isn't written back.
test.each([
  [{}, {}, 'nothing'],
  [{ q: ' pain ', sort: 'newest', all: '1' }, { q: 'pain' }, 'Mostrando 3 conjuntos para “pain”'],
  [{ all: '1', sort: 'oldest' }, { all: 1, sort: 'oldest' }, 'Mostrando 3 conjuntos do acervo inteiro'],
  [{ modality: 'MRI', sort: 'size' }, { modality: 'MRI' }, 'Mostrando 3 conjuntos · MRI'],
])('the address %j', (params, written, label) => {
  const said = Object.entries(paramsOf(search(params))).filter(([, value]) => value !== null)
  expect(Object.fromEntries(said)).toEqual(written)
  if (label !== 'nothing') expect(foundLabel(search(params), 3, { t, tn })).toBe(label)
})

test('an answer that comes late never shows under another search', async () => {
  const abandon = searchWhileShown(search({ q: 'pain' }))
  await answer(0, page(0, 24, 'a'))
  loadMore()
  // Leaving while request 1 is open makes its answer out of date, so that at 576 it changes
  // nothing while "sleep" is loading.
  abandon(0)
  const close = searchWhileShown(search({ q: 'sleep' }))
  await answer(1, page(24, 48))
  expect(ids()).toBe('loading')
  await answer(2, page(50, 52))
  expect(ids()).toEqual(['ds50', 'ds51'])
  close(700)
  expect(ids()).toBe('none')
  // The newest search comes first. "pain" has no count because a further page was still to come.
  expect(readSearchLog()).toMatchObject([
    { q: 'sleep', count: 2 },
    { q: 'pain', count: null },
  ])
})

test('whoever comes back finds all pages and the place where the list was left', async () => {
  const leave = searchWhileShown(search({ q: 'music' }))
  await answer(0, page(0, 24, 'a'))
  loadMore()
  await answer(1, page(24, 48, 'b'))
  loadMore()
  // Left with the third page on its way: the 48 datasets already there are kept and the late
  // answer is dropped.
  leave(700)
  await answer(2, page(48, 72))
  // An empty search finds nothing to keep when it is left, so "music" is still remembered.
  searchWhileShown(search({}))(0)
  const leaveAgain = searchWhileShown(search({ q: 'music' }))
  expect(ids()).toHaveLength(48)
  expect(useResults.getState().results).toMatchObject({ place: 700, loadingMore: false })
  leaveAgain(0)
  searchWhileShown(search({ q: 'music', sort: 'oldest' }))
  expect(ids()).toBe('loading')
})

test('what was left a while ago, or is asked for once more, is found anew', async () => {
  const again = search({ q: 'reading' })
  const leave = searchWhileShown(again)
  await answer(0, page(0, 2))
  vi.useFakeTimers({ toFake: ['Date'] })
  leave(0)
  // After 4 minutes the list is still shown without a request, and leaving it again restarts the
  // time.
  vi.setSystemTime(Date.now() + 4 * 60_000)
  searchWhileShown(again)(0)
  expect(asked).toHaveLength(1)
  // Exactly 5 minutes after the second leave is already too late, as the age must be below the
  // limit.
  vi.setSystemTime(Date.now() + 5 * 60_000)
  searchWhileShown(again)(0)
  expect(asked).toHaveLength(2)
  const leaveAgain = searchWhileShown(again)
  await answer(2, page(0, 3))
  leaveAgain(0)
  searchWhileShown(again, true)
  expect(asked).toHaveLength(4)
  vi.useRealTimers()
})

test('further pages bring each dataset once, up to the limit, and survive a failure', async () => {
  searchWhileShown(search({ all: '1' }))
  await answer(0, page(0, 24, 'a'))
  // The first call marks the list as loading before it waits, so the second does nothing. After
  // the failure the old list is back, and the third call asks with the same cursor.
  loadMore()
  loadMore()
  await answer(1, { ok: false, error: 'Sem rede.' })
  expect(useStore.getState().toasts).toMatchObject([{ kind: 'error', message: 'Sem rede.' }])
  loadMore()
  expect(asked[2]!.request).toEqual({ sort: 'newest', first: 24, after: 'a' })
  // ds20 to ds23 are known and dropped; 24 old and 286 new ones make 310, cut to 300.
  await answer(2, page(20, 310, 'b'))
  expect(ids()).toEqual(Array.from({ length: 300 }, (_, i) => `ds${i}`))
  loadMore()
  expect(asked).toHaveLength(3)
})
