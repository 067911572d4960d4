import { beforeEach, expect, test, vi } from 'vitest'
import type { DownloadTask, SnapshotFile } from '../../shared/openneuro'
import type { RScriptMeta } from '../../shared/scripts'
import { useDownloads } from '../downloads'
import { useStore } from '../shell'
import { doiToUrl, pyCommand } from './addresses'
import { firstOfEach, inOrder, isViewable } from './listing'
import { openWhenDone, openWhileShown } from './openWhenDone'
import { suggestScripts } from './suggestions'

test('folders come first, and numbers count as numbers', () => {
  const entry = (filename: string) => ({ filename, directory: filename.endsWith('/') }) as SnapshotFile
  const names = ['sub-10', 'README', 'Sub-3', 'sub-2', 'sub-10/', 'sub-9/']
  expect(inOrder(names.map(entry)).map(({ filename }) => filename)).toEqual([
    'sub-9/',
    'sub-10/',
    'README',
    'sub-2',
    'Sub-3',
    'sub-10',
  ])
  expect(firstOfEach(inOrder(names.map(entry)), 1).map(({ filename }) => filename)).toEqual([
    'sub-9/',
    'README',
  ])
  expect(['a.nii.gz', 'a.VHDR', 'a.tsv.gz', '.json', 'a.fif'].map(isViewable)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})

test.each([
  ['doi: 10.5072/a', 'https://doi.org/10.5072/a'],
  [' HTTPS://doi.org/10.5072/a ', 'HTTPS://doi.org/10.5072/a'],
  ['doi:', null],
  [null, null],
])('the DOI %j', (doi, address) => {
  expect(doiToUrl(doi)).toBe(address)
})

test('a version with a strange name brings nothing into a terminal', () => {
  expect(pyCommand('ds000001', '1.0.0')).toContain('--dataset=ds000001 --tag=1.0.0')
  expect(pyCommand('ds000001', "1.0.0'; rm -rf ~ #").split('\n')[1]).toBe(
    'openneuro-py download --dataset=ds000001',
  )
})

const card = (id: string, category: string, ...tags: string[]) => ({ id, category, tags }) as RScriptMeta
const cards = [
  card('stats-1', 'estatistica'),
  card('quality-1', 'qualidade'),
  card('quality-2', 'qualidade', 'EEG'),
  card('quality-3', 'qualidade'),
  card('signals-1', 'sinais'),
  card('ready-1', 'preparacao'),
  card('deep-1', 'aprendizado-profundo', 'meg'),
  card('report-1', 'relatorio'),
]
test.each([
  [['MRI', 'EEG'], cards, 'quality-2 deep-1 signals-1 quality-1 ready-1 stats-1'],
  [['PET'], cards, 'quality-1 quality-2 ready-1 stats-1 report-1'],
  [[], cards, 'stats-1 ready-1 quality-1 quality-2 report-1'],
  [['MRI'], [card('image-1', 'imagem')], 'image-1'],
])('analyses for %j', (modalities, scripts, ids) => {
  expect(
    suggestScripts(scripts, modalities)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(ids)
})

const task = (id: string, state: DownloadTask['state'], error?: string) =>
  ({ id, state, error, destPath: `/d/${id}`, datasetId: 'ds1', startedAt: '' }) as DownloadTask
const opened = () => useStore.getState().openDocs.map(({ path }) => path)

beforeEach(() => {
  vi.stubGlobal('location', { hash: '' })
  useStore.setState({ openDocs: [], toasts: [] })
})

test('a file opens once when its download is done, unless its page was left', () => {
  const file = { name: 'a', kind: 'nifti' } as const
  const leave = openWhileShown()
  // The news of its end may come before the answer that names it.
  useDownloads.setState({ downloads: [task('quick', 'done'), task('slow', 'downloading')] })
  openWhenDone(task('quick', 'queued'), file)
  openWhenDone(task('quick', 'queued'), file)
  expect(useStore.getState().toasts).toHaveLength(1)
  expect(opened()).toEqual(['/d/quick'])

  openWhenDone(task('slow', 'queued'), file)
  openWhenDone(task('lost', 'queued'), file)
  useDownloads.setState({ downloads: [task('lost', 'error', 'Disco cheio.'), task('slow', 'downloading')] })
  expect(useStore.getState().toasts[1]).toMatchObject({ kind: 'error', message: 'Disco cheio.' })
  leave()
  useDownloads.setState({ downloads: [task('slow', 'done')] })
  openWhileShown()()
  expect(opened()).toEqual(['/d/quick'])
})
