import { expect, test } from 'vitest'
import type { DownloadTask } from '../../shared/openneuro'
import { useStore } from '../shell'
import { tellKept } from './kept'

const task = (filename: string, state: DownloadTask['state'], more: Partial<DownloadTask> = {}) =>
  ({ id: filename, datasetId: 'ds1', filename, state, ...more }) as DownloadTask
const kept = (name: string) => task(`sub-01/${name}.tsv`, 'done', { keptPath: `/d/${name} (sua versão).tsv` })

test('what stays of a person is told once, when all of the dataset has arrived', () => {
  const elsewhere = task('z', 'downloading', { datasetId: 'ds2' })
  tellKept([kept('a')], [kept('a'), task('b', 'queued')])
  tellKept([kept('b')], [kept('a'), kept('b'), task('c', 'downloading')])
  expect(useStore.getState().toasts).toEqual([])
  tellKept([task('c', 'done')], [kept('a'), kept('b'), task('c', 'done'), elsewhere])
  tellKept([elsewhere], [elsewhere])
  expect(useStore.getState().toasts).toMatchObject([
    { message: expect.stringMatching(/^.* 2 .*a \(sua versão\)/) },
  ])
})
