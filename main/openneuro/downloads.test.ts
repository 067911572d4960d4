import { createHash } from 'node:crypto'
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type MadeUpDataset, madeUpBytes, type Reply, type StandIn, startStandIn } from '../../e2e/stand-in'
import { publishedFiles } from '../../e2e/stand-in/openneuro'
import { createFakeHost } from '../../host/fake'
import type { DownloadFileRequest, DownloadTask, SnapshotFile } from '../../shared/openneuro'
import { dataOf, paths, useHost } from '../app'
import { logDownload } from '../portal'
import {
  cancelDownload,
  clearDownloads,
  downloadDataset,
  downloadFile,
  findDownloaded,
  listDownloads,
  stopDownloads,
} from '.'
import { isFinal } from './download-list'
import { ARQUIVO_MANIFESTO, type RegisteredFile, type SnapshotRegisterEntry } from './register'

vi.mock('../portal', () => ({ logSearch: vi.fn(), logDownload: vi.fn() }))

const DATASET = 'ds000001'
const ADDRESS = 'https://s3.amazonaws.com/openneuro.org/ds000001/a.bin?versionId=1'
const SIZE = 3_000_000

let standIn: StandIn
beforeAll(async () => {
  standIn = await startStandIn()
  vi.stubEnv('LUMACREST_STAND_IN', standIn.address)
})
afterAll(() => standIn.close())
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  useHost(createFakeHost({ facts: { locale: 'en-US' } }))
  standIn.received.length = 0
})

function ask(file: Partial<SnapshotFile> = {}, rest: Partial<DownloadFileRequest> = {}) {
  const listed = { id: '', filename: 'a.bin', size: SIZE, urls: [ADDRESS], directory: false, ...file }
  return downloadFile({ datasetId: DATASET, file: listed, ...rest })
}

async function ended({ id }: DownloadTask): Promise<DownloadTask> {
  const task = () => listDownloads().find((task) => task.id === id)!
  await expect.poll(() => isFinal(task())).toBe(true)
  return task()
}

async function bring(file?: Partial<SnapshotFile>): Promise<DownloadTask> {
  return ended(dataOf(await ask(file)))
}

const version = (tag: string, files: Record<string, Uint8Array | number>, more = {}) => ({
  tag,
  created: '2024-01-01T00:00:00Z',
  files,
  ...more,
})
const dataset = (...versions: MadeUpDataset['versions']): MadeUpDataset => ({ id: DATASET, versions })
const text = (content: string) => Buffer.from(content)
const home = (...path: string[]) => join(paths.downloadsDir(), DATASET, ...path)

/** The folder's own record, once it says of `proven` files what they hold. */
async function recordIn(folder: string, proven: number): Promise<SnapshotRegisterEntry> {
  const read = () => JSON.parse(readFileSync(join(folder, ARQUIVO_MANIFESTO), 'utf8'))
  await expect.poll(() => read().arquivos.filter((file: RegisteredFile) => file.sha256).length).toBe(proven)
  return read()
}

async function bringVersion(tag = '1.0.0', more = {}): Promise<DownloadTask[]> {
  return Promise.all(dataOf(await downloadDataset({ datasetId: DATASET, tag, ...more })).map(ended))
}

test('a version comes whole, once, and its folder proves every file', async () => {
  const files = { README: text('one'), empty: text(''), 'sub-01/anat/a.bin': SIZE }
  standIn.publish(
    dataset(version('1.0.0', { ...files, [ARQUIVO_MANIFESTO]: text('{}') }), version('2.0.0', files)),
  )
  const folder = home('1.0.0')
  expect((await bringVersion()).map(({ state }) => state)).toEqual(['done', 'done', 'done'])
  const record = await recordIn(folder, 3)
  expect(record).toMatchObject({ datasetId: DATASET, tag: '1.0.0', destDir: folder })
  expect(record.arquivos.map(({ caminho }) => caminho)).toEqual(Object.keys(files))
  for (const { caminho, bytes, sha256 } of record.arquivos) {
    const content = readFileSync(join(folder, caminho))
    expect({ bytes, sha256 }).toEqual({
      bytes: content.length,
      sha256: createHash('sha256').update(content).digest('hex'),
    })
  }
  expect(await bringVersion()).toEqual([])

  writeFileSync(join(folder, 'README'), 'eno')
  const keptPath = join(folder, 'README (your version)')
  expect(await bringVersion()).toMatchObject([{ filename: 'README', state: 'done', keptPath }])
  expect(readFileSync(join(folder, 'README'), 'utf8')).toBe('one')
  expect(readFileSync(keptPath, 'utf8')).toBe('eno')

  // The same version brings something else: what is there stays.
  standIn.publish(dataset(version('1.0.0', { ...files, README: text('two') }), version('2.0.0', files)))
  writeFileSync(join(folder, 'README'), 'mine')
  const [changed] = await bringVersion()
  expect(changed).toMatchObject({ state: 'error', error: expect.stringContaining('SHA-256') })
  expect(readFileSync(join(folder, 'README'), 'utf8')).toBe('mine')
  expect(existsSync(join(folder, 'README.part'))).toBe(false)

  expect(await downloadDataset({ datasetId: DATASET, tag: '2.0.0', destDir: folder })).toMatchObject({
    code: 'SNAPSHOT_FIXADO',
    error: expect.stringMatching(/1\.0\.0.*2\.0\.0/),
  })
})

test('a walk that missed something says so, and forgets no digest', async () => {
  const files = { README: text('one'), 'sub-01/a': text('a'), 'sub-02/b': text('b') }
  standIn.publish(dataset(version('1.0.0', files)))
  await bringVersion()
  const whole = await recordIn(home('1.0.0'), 3)
  expect(whole.truncado).toBeUndefined()

  standIn.publish(dataset(version('1.0.0', files, { unlistable: ['sub-01'] })))
  expect(await bringVersion()).toEqual([])
  const partly = await recordIn(home('1.0.0'), 3)
  expect(partly.truncado).toBe(true)
  expect(partly.arquivos.toSorted((a, b) => a.caminho.localeCompare(b.caminho))).toEqual(
    whole.arquivos.toSorted((a, b) => a.caminho.localeCompare(b.caminho)),
  )

  standIn.publish(dataset(version('1.0.0', files, { unlistable: [''] })))
  expect(await downloadDataset({ datasetId: DATASET, tag: '1.0.0' })).toMatchObject({ code: 'GRAPHQL' })
})

test.each([
  { maxFiles: 2, brought: 2, truncado: true },
  { maxFiles: 3, brought: 3, truncado: undefined },
])('of three files, a limit of $maxFiles brings $brought', async ({ maxFiles, brought, truncado }) => {
  standIn.publish(dataset(version('1.0.0', { a: 1, b: 1, 'c/d': 1 })))
  expect(await bringVersion('1.0.0', { maxFiles })).toHaveLength(brought)
  expect((await recordIn(home('1.0.0'), brought)).truncado).toBe(truncado)
})

test('a file replaces what an earlier download has left, and nothing that a person has made', async () => {
  const filename = 'participants.tsv'
  const publish = (content: string) => standIn.answer(ADDRESS, { content: text(content) })
  const bringTable = () => bring({ filename, size: null })
  const here = () =>
    readdirSync(home())
      .sort()
      .map((name) => [name, readFileSync(home(name), 'utf8')])
  publish('first')
  expect(await findDownloaded({ datasetId: DATASET, tag: '1.0.0', filename })).toMatchObject({ data: null })
  await bringTable()
  publish('second')
  expect((await bringTable()).keptPath).toBeUndefined()
  expect(here()).toEqual([[filename, 'second']])

  appendFileSync(home(filename), ' and mine')
  const mine = home('participants (your version).tsv')
  expect((await bringTable()).keptPath).toBe(mine)
  writeFileSync(home(filename), 'mine again')
  await bringTable()
  expect(here()).toEqual([
    ['participants (your version 2).tsv', 'mine again'],
    ['participants (your version).tsv', 'second and mine'],
    [filename, 'second'],
  ])
})

test('a file that its whole version lacks goes on in the folder of the version', async () => {
  const files = { 'sub-01/a.bin': SIZE, README: text('one') }
  standIn.publish(dataset(version('1.0.0', files)))
  const [listed] = publishedFiles(dataset(version('1.0.0', files)))
  standIn.answer(listed!.address, { content: SIZE, endAfter: 2_000_000 }, { content: SIZE })
  expect((await bringVersion()).map(({ state }) => state).sort()).toEqual(['done', 'error'])

  const place = home('1.0.0', 'sub-01', 'a.bin')
  const filename = 'sub-01/a.bin'
  const inVersion = { datasetId: DATASET, tag: '1.0.0', filename }
  expect(await findDownloaded(inVersion)).toMatchObject({ data: null })
  const request = await ask({ filename, urls: [listed!.address] }, { tag: '1.0.0' })
  expect(await ended(dataOf(request))).toMatchObject({ state: 'done', destPath: place })
  expect(standIn.received.at(-1)!.headers.range).toBe('bytes=2000000-')
  await recordIn(home('1.0.0'), 2)

  // A copy that came alone is opened only for what somebody has made of it.
  await ended(dataOf(await ask({ filename })))
  expect(await findDownloaded(inVersion)).toEqual({ ok: true, data: { path: place } })
  appendFileSync(home(filename), 'mine')
  expect(await findDownloaded(inVersion)).toMatchObject({ data: { path: home(filename) } })
})

test('an older version never passes for the one that is shown', async () => {
  const filename = 'participants.tsv'
  const place = home(filename)
  const addresses = { '1.0.0': `${ADDRESS}1`, '1.0.1': `${ADDRESS}1`, '2.0.0': `${ADDRESS}2` }
  standIn.answer(`${ADDRESS}1`, { content: text('old') })
  standIn.answer(`${ADDRESS}2`, { content: text('corrected') })
  const bringOf = async (tag: keyof typeof addresses) =>
    ended(dataOf(await ask({ filename, size: null, urls: [addresses[tag]] }, { tag })))
  const find = async (tag: keyof typeof addresses) =>
    dataOf(await findDownloaded({ datasetId: DATASET, tag, filename, urls: [addresses[tag]] }))

  const old = await bringOf('1.0.0')
  expect(await find('1.0.0')).toEqual({ path: place })
  // Not changed since: the address is that of the same file.
  expect(await find('1.0.1')).toEqual({ path: place })
  expect(await find('2.0.0')).toBeNull()
  appendFileSync(place, ' and mine')
  expect(await find('2.0.0')).toEqual({ path: place, otherVersion: '1.0.0' })

  await bringOf('2.0.0')
  expect(await find('2.0.0')).toEqual({ path: place })
  const replaced = () => listDownloads().map(({ replacedBy }) => replacedBy)
  expect(replaced()).toEqual(['2.0.0', undefined])
  await bringOf('1.0.0')
  expect(replaced()).toEqual([undefined, '1.0.0', undefined])
  expect(old.id).toBe(listDownloads()[0]!.id)

  standIn.answer(`${ADDRESS}1`, { content: SIZE, stallAfter: 10 })
  const onTheWay = dataOf(await ask({ filename, urls: [addresses['1.0.0']] }, { tag: '1.0.0' }))
  expect(await ask({ filename, urls: [addresses['2.0.0']] }, { tag: '2.0.0' })).toMatchObject({
    code: 'BUSY',
  })
  await cancelDownload(onTheWay.id)
})

test('files whose names no disk should be given are told, and the record counts as incomplete', async () => {
  standIn.publish(dataset(version('1.0.0', { README: 1, 'stimuli/what?.png': 1, 'a:b': 1 })))
  const answer = await downloadDataset({ datasetId: DATASET, tag: '1.0.0' })
  expect(answer).toMatchObject({ ok: true, note: expect.stringMatching(/^2 files.*"a:b"/) })
  await Promise.all(dataOf(answer).map(ended))
  expect((await recordIn(home('1.0.0'), 1)).truncado).toBe(true)
})

test('a press on "stop" holds for a version whose folders are still being listed', async () => {
  standIn.publish(dataset(version('1.0.0', { 'a/b/c/d': 1 })))
  const listing = downloadDataset({ datasetId: DATASET, tag: '1.0.0' })
  while (standIn.received.length === 0) await new Promise(setImmediate)
  expect(await stopDownloads()).toBe(0)
  expect(await listing).toMatchObject({ ok: false, code: 'CANCELED' })
  expect(listDownloads()).toEqual([])
  expect(existsSync(home('1.0.0'))).toBe(false)
})

test('one press stops a whole version, also while its files are still being queued, and nothing else', async () => {
  const names = Array.from({ length: 40 }, (_, i) => `f${i}`)
  const made = dataset(version('1.0.0', Object.fromEntries(names.map((name) => [name, 1000]))))
  standIn.publish(made)
  await bringVersion()
  clearDownloads()
  for (const { address } of publishedFiles(made)) standIn.answer(address, { content: 1000, stallAfter: 10 })
  standIn.answer(ADDRESS, { content: SIZE, stallAfter: 10 })
  const single = dataOf(await ask())

  // The first is on its way while the others are being read, and the last would follow them.
  for (const name of ['f0', 'f39']) rmSync(home('1.0.0', name))
  const whole = { datasetId: DATASET, tag: '1.0.0' }
  const queueing = downloadDataset(whole)
  while (listDownloads().length < 2) await new Promise(setImmediate)
  expect(await stopDownloads(whole)).toBe(1)
  expect(await queueing).toMatchObject({ ok: false, code: 'CANCELED' })
  expect(listDownloads()).toMatchObject([{ id: single.id, state: 'downloading' }, { state: 'canceled' }])

  // Of all, those that wait are stopped before they can begin.
  for (const filename of names) await ask({ filename })
  standIn.received.length = 0
  expect(await stopDownloads()).toBe(41)
  expect(standIn.received).toEqual([])
})

const web = 'https://example.org/a'
test.each<[string, Partial<SnapshotFile>, Partial<DownloadFileRequest>?]>([
  ['INVALID_ID', {}, { datasetId: 'ds12345' }],
  ['IS_DIRECTORY', { directory: true }],
  ['INVALID_PATH', { filename: 'sub-01/../../a' }],
  ['INVALID_PATH', { filename: 'a:b' }],
  ['INVALID_PATH', { filename: 'a/'.repeat(25) }],
  ['INVALID_URL', { urls: [web, ADDRESS.replace('https', 'http')] }],
  [
    'INVALID_URL',
    { urls: ['https://s3.amazonaws.com/other/openneuro.org/a', 'https://openneuro.org.example/a'] },
  ],
  ['INVALID_DEST', {}, { destDir: 'here' }],
])('%s refuses %j %j', async (code, file, rest) => {
  expect(await ask(file, rest)).toMatchObject({
    ok: false,
    code,
    error: expect.stringMatching(/^[A-Z].*\.$/),
  })
  expect(listDownloads()).toEqual([])
})

test.each([
  [[ADDRESS, 'https://openneuro.org/crn/a'], 'https://openneuro.org/crn/a'],
  [
    [web, 'https://openneuro.org.s3-eu-west-1.amazonaws.com/a'],
    'https://openneuro.org.s3-eu-west-1.amazonaws.com/a',
  ],
])('of %j, %s is asked', async (urls, url) => {
  const { filename, destPath, ...task } = await bring({ urls, filename: ' sub-01\\ anat /a.bin' })
  expect(task).toMatchObject({ url, state: 'error', error: expect.stringContaining('404') })
  expect([filename, destPath]).toEqual(['sub-01/anat/a.bin', home('sub-01', 'anat', 'a.bin')])
})

test.each<[string, Reply, RegExp]>([
  ['a cut connection', { content: SIZE, endAfter: 2_000_000 }, /connection/],
  ['a cut that no length tells', { content: SIZE, endAfter: 2_000_000, length: false }, /connection/],
  ['an error of the server', { status: 503 }, /503/],
  [
    'a redirect to an address that is not secure',
    { status: 302, headers: { Location: 'http://a.example' } },
    /secure/,
  ],
  [
    'a redirect to somebody else',
    { status: 302, headers: { Location: 'https://a.example/x' } },
    /a\.example/,
  ],
  ['more than was announced', { content: SIZE + 1, length: false }, /larger/],
])('after %s, the next request ends with the whole file', async (_, reply, sentence) => {
  standIn.answer(ADDRESS, reply, { content: SIZE })
  const failed = await bring()
  expect(failed).toMatchObject({ state: 'error', error: expect.stringMatching(sentence) })
  expect(failed.receivedBytes).toBe(statSync(home('a.bin.part'), { throwIfNoEntry: false })?.size ?? 0)
  expect(existsSync(home('a.bin'))).toBe(false)
  expect(await bring()).toMatchObject({ state: 'done', receivedBytes: SIZE, totalBytes: SIZE })
  expect(readFileSync(home('a.bin')).equals(madeUpBytes(SIZE))).toBe(true)
  expect(logDownload).toHaveBeenLastCalledWith(expect.objectContaining({ filename: 'a.bin', kind: 'file' }))
})

test('three files come at a time; the others wait, and each can be cancelled', async () => {
  standIn.answer(ADDRESS, { content: SIZE, stallAfter: 2_000_000 })
  const names = ['a', 'b', 'c', 'd', 'e']
  const tasks: DownloadTask[] = []
  for (const filename of names) tasks.push(dataOf(await ask({ filename })))
  const states = () => listDownloads().map(({ state }) => state)
  expect(states()).toEqual(['downloading', 'downloading', 'downloading', 'queued', 'queued'])
  expect(dataOf(await ask({ filename: 'e' })).id).toBe(tasks[4]!.id)

  await expect.poll(() => existsSync(home('a.part'))).toBe(true)
  cancelDownload(tasks[3]!.id)
  cancelDownload(tasks[0]!.id)
  await ended(tasks[0]!)
  expect(existsSync(home('a.part'))).toBe(false)
  await expect.poll(states).toEqual(['canceled', 'downloading', 'downloading', 'canceled', 'downloading'])
  clearDownloads()
  expect(listDownloads().map(({ filename }) => filename)).toEqual(['b', 'c', 'e'])
  for (const { id } of listDownloads()) cancelDownload(id)
  await expect.poll(states).toEqual(['canceled', 'canceled', 'canceled'])
})

test('what the end of the application interrupted is told so at the next start', () => {
  const task = { id: '1', datasetId: DATASET, filename: 'a', url: ADDRESS, destPath: '/a', state: 'done' }
  const stored = [task, { ...task, id: '2', state: 'downloading' }, { ...task, id: '3', url: 5 }]
  mkdirSync(paths.userDataDir(), { recursive: true })
  writeFileSync(join(paths.userDataDir(), 'downloads.json'), JSON.stringify({ tasks: stored }))
  expect(listDownloads()).toMatchObject([
    { id: '1', state: 'done' },
    { id: '2', state: 'canceled', error: expect.stringContaining('kept') },
  ])
})
