import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { DatasetSearchParams } from '../../shared/openneuro'
import { dataOf, useHost, useSender } from '../app'
import { logSearch } from '../portal'
import { getDataset, getSnapshotFiles, search } from './search'

vi.mock('../portal', () => ({ logSearch: vi.fn() }))

/** What the repository was asked, oldest first. */
let asked: Record<string, unknown>[] = []

beforeEach(() => useHost(createFakeHost()))
afterEach(() => {
  asked = []
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

function answerWith(data: unknown): void {
  useSender(async (_, init) => {
    asked.push(JSON.parse(init!.body as string).variables)
    return Response.json({ data })
  })
}

const node = { id: 'ds000001', latestSnapshot: { tag: '1.0.0' } }
const onePage = { advancedSearch: { edges: [{ node }], pageInfo: {} } }

const understood: [DatasetSearchParams, unknown][] = [
  [{ q: ' \u0007 \n' }, { q: { sortBy: 'newest' }, first: 12, after: null }],
  [
    { q: ' working \t memory\u0000task ', modality: ' EEG ', first: 250, after: 'WzFd+/=_-' },
    {
      q: { sortBy: 'relevance', keywords: ['working memory task'], modality: 'eeg' },
      first: 100,
      after: 'WzFd+/=_-',
    },
  ],
  [
    { q: 'sleep', sort: 'oldest', first: 0.5 },
    { q: { sortBy: 'oldest', keywords: ['sleep'] }, first: 1, after: null },
  ],
]
test.each(understood)('a search is put into the form of the repository (%#)', async (params, variables) => {
  answerWith(onePage)
  expect(await search(params)).toMatchObject({ ok: true })
  expect(asked).toEqual([variables])
})

test('what cannot be searched for is refused without asking', async () => {
  answerWith(onePage)
  expect(await search({ modality: 'fmri' })).toMatchObject({ code: 'INVALID_MODALITY' })
  expect(await search({ after: 'a b' })).toMatchObject({ code: 'INVALID_CURSOR' })
  expect(await getDataset('ds00001')).toMatchObject({ code: 'INVALID_ID' })
  expect(await getSnapshotFiles('ds000001', '..', null)).toMatchObject({ code: 'INVALID_TAG' })
  expect(await getSnapshotFiles('ds000001', '1.0', 'a b')).toMatchObject({ code: 'INVALID_TREE' })
  expect(asked).toEqual([])
})

test('a page holds what is whole, without a guess about the rest', async () => {
  const latestSnapshot = {
    tag: '2.0.0',
    size: '120',
    description: { Name: 'Sleep', Authors: ['Ana', 3, 'Rui'] },
    summary: { subjects: ['01'], totalFiles: 7 },
  }
  const edges = [
    { node: { id: 'ds000002', analytics: { downloads: 4 }, latestSnapshot } },
    { node: { id: 'ds000003', latestSnapshot: { tag: '' } } },
    null,
  ]
  answerWith({ advancedSearch: { edges, pageInfo: { hasNextPage: 'yes', endCursor: 'x' } } })
  const nothing = {
    DatasetDOI: null,
    License: null,
    Acknowledgements: null,
    Funding: null,
    ReferencesAndLinks: null,
  }
  expect(dataOf(await search({}))).toEqual({
    nodes: [
      {
        id: 'ds000002',
        created: null,
        publishDate: null,
        analytics: { downloads: 4, views: null },
        latestSnapshot: {
          tag: '2.0.0',
          created: null,
          size: null,
          readme: null,
          description: { Name: 'Sleep', Authors: ['Ana', 'Rui'], ...nothing },
          summary: { modalities: [], subjects: ['01'], sessions: [], tasks: [], totalFiles: 7, size: null },
        },
      },
    ],
    pageInfo: { hasNextPage: false, endCursor: 'x' },
  })
  expect(logSearch).toHaveBeenCalledExactlyOnceWith({}, 1)
})

test('a search made lately costs nothing; only the least used are forgotten', async () => {
  answerWith({ advancedSearch: null })
  expect(await search({ q: 'word 0' })).toMatchObject({ code: 'NO_RESULTS' })
  answerWith(onePage)
  for (let i = 0; i < 80; i++) await search({ q: `word ${i}` })
  await search({ q: 'word 0' })
  expect(asked).toHaveLength(81)
  await search({ q: 'word 80' })
  await search({ q: 'word 0' })
  expect(asked).toHaveLength(82)
  await search({ q: 'word 1' })
  expect(asked).toHaveLength(83)
  expect(logSearch).toHaveBeenCalledTimes(82)

  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5 * 60_000)
  await search({ q: 'word 0' })
  expect(asked).toHaveLength(84)
})

test('a dataset that is not there differs from one without a version', async () => {
  answerWith({ dataset: null })
  expect(await getDataset(' ds000001 ')).toMatchObject({ code: 'NOT_FOUND' })
  answerWith({ dataset: { id: 'ds000001', latestSnapshot: null } })
  expect(await getDataset('ds000001')).toMatchObject({ code: 'NO_SNAPSHOT' })
  useSender(async () => Response.json({ errors: [{ message: 'Dataset ds000001 does not exist.' }] }))
  expect(await getDataset('ds000001')).toMatchObject({ code: 'NOT_FOUND' })
})

test('a listing leaves out what has no name', async () => {
  const files = [
    { filename: ' README ', size: 12, urls: ['https://a.example/README', 1] },
    { filename: '  ', id: 'x' },
    { filename: 'sub-01', id: 'tree', directory: true },
  ]
  answerWith({ snapshot: { files } })
  expect(dataOf(await getSnapshotFiles('ds000001', '1.0.0', ''))).toEqual([
    { id: 'README', filename: 'README', size: 12, urls: ['https://a.example/README'], directory: false },
    { id: 'tree', filename: 'sub-01', size: null, urls: [], directory: true },
  ])
  expect(asked).toEqual([{ datasetId: 'ds000001', tag: '1.0.0', tree: null }])
})
