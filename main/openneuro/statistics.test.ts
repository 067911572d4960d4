import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { paths, useHost, useSender } from '../app'
import { getStats } from './statistics'

vi.mock('../portal', () => ({ logSearch: vi.fn() }))
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'info').mockImplementation(() => {})
  useHost(createFakeHost())
})

const file = () => join(paths.userDataDir(), 'openneuro-cache.json')
const stored = () => JSON.parse(readFileSync(file(), 'utf8'))

/** A repository that has so many datasets and doesn't tell; answers the places that were looked at. */
function repositoryOf(datasets: number): number[] {
  const places: number[] = []
  useSender(async (_, init) => {
    const { query, variables } = JSON.parse(init!.body as string)
    if (query === '{ participantCount }') return Response.json({ data: { participantCount: 70_000 } })
    const offset = variables.after === null ? 0 : JSON.parse(atob(variables.after)).offset
    places.push(offset)
    return Response.json({ data: { datasets: { edges: offset < datasets ? [{ node: { id: 'ds' } }] : [] } } })
  })
  return places
}

test.each([0, 1, 2048, 2049, 3000, 140_000])(
  '%i datasets are counted, for the next call',
  async (datasets) => {
    const places = repositoryOf(datasets)
    expect(await Promise.all([getStats(), getStats()])).toEqual(
      Array(2).fill({ datasets: null, participants: 70_000 }),
    )
    await vi.waitUntil(() => stored().datasetCountAt)
    expect(places.length).toBeLessThanOrEqual(23)
    expect(await getStats()).toEqual({ datasets: Math.min(datasets, 131_072), participants: 70_000 })
  },
)

test('without an answer the last totals stay', async () => {
  const old = { datasetCount: 1500, datasetCountAt: 1, participants: 40_000, participantsAt: 1 }
  writeFileSync(file(), JSON.stringify(old))
  useSender(async () => new Response('', { status: 503 }))
  expect(await getStats()).toEqual({ datasets: 1500, participants: 40_000 })
  expect(stored()).toEqual(old)
})
