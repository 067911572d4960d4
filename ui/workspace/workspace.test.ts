/*
 * Checks the workspace's stores and functions without drawing anything. Calls to the back end are
 * held in `asked` in the order in which they were made, and a test answers them by index in
 * whatever order it needs, which is how late and outdated answers are staged. The stores are
 * shared by all tests, so they are reset before each one. Expectations then read the stores, or
 * the tree derived from them.
 */
import { beforeEach, expect, test } from 'vitest'
import { CHANNELS } from '../../bridge/channels'
import type { FileEntry, Project } from '../../shared/workspace'
import { t, useStore } from '../shell'
import { type Asked, answerTo, holdAnswers } from '../shell/dev/heldAnswers'
import { openInViewer } from './actions'
import { groupByModality, scanWhileShown, useBids } from './bids'
import { bidsLabels } from './entries'
import {
  clickFile,
  enterFolder,
  forgetFiles,
  selectAllVisible,
  startTree,
  toggleFolder,
  useFiles,
  visibleTree,
} from './files'
import { forgetProjects, loadProjects, removeProject, selectProject, useProjects } from './projects'

let asked: Asked[]

beforeEach(() => {
  // Neither `forgetProjects` nor `forgetFiles` asks the back end for anything, so the first call
  // that a test makes is number 0.
  asked = holdAnswers()
  forgetProjects()
  forgetFiles()
  useStore.setState({ toasts: [], openDocs: [] })
})

const answer = (index: number, value: unknown) => answerTo(asked[index], value)

const project = (id: string, isBids = false) => ({ id, name: id, rootPath: `/${id}`, isBids }) as Project
/**
 * Selection and ranges go by `path`, which follows from the name here. Two entries made with the
 * same name therefore stand for the same file, though they are different objects.
 */
const entry = (name: string, more: Partial<FileEntry> = {}) =>
  ({ path: `/p/${name}`, name, ext: 'nii', size: 1, kind: 'nifti', bids: null, ...more }) as FileEntry
/**
 * `ext` is what makes it a folder for `isDir`; `kind` plays no part in that.
 */
const folder = (name: string) => entry(name, { ext: 'dir', kind: 'unknown' })
const level = (...files: FileEntry[]) => ({ ok: true, data: files })
const shown = () => visibleTree(useFiles.getState())
const selected = () => [...useFiles.getState().selection.values()].map(({ name }) => name)
/**
 * Builds a new entry at each click, which matches the one in the tree by its path.
 */
const click = (name: string, keys = '') =>
  clickFile(entry(name), {
    shiftKey: keys.includes('shift'),
    ctrlKey: keys.includes('ctrl'),
    metaKey: keys.includes('cmd'),
  })

// Call 0 is the first read of the list, call 1 the removal, and call 2 the read that
// `removeProject` begins once the removal is answered.
test('an old list of projects never brings a removed one back', async () => {
  loadProjects()
  const removal = removeProject(project('a'))
  await answer(1, { ok: true, data: null })
  await answer(2, [project('b')])
  // The oldest read is answered last and still holds 'a'. It is no longer `newestRead`, so its
  // list is dropped.
  await answer(0, [project('a'), project('b')])
  await removal
  expect(useProjects.getState()).toMatchObject({ projects: [{ id: 'b' }], selectedId: 'b' })
  expect(useStore.getState().toasts).toMatchObject([{ kind: 'success' }])
})

// The list is read again even after a refusal, so both cases answer two calls. In the second the
// back end agrees, but 'a' is still in the list, and that alone makes it a failure.
test.each([
  ['the back end refuses', { ok: false, error: 'O disco está cheio.' }, 'O disco está cheio.'],
  ['the project is still listed', { ok: true, data: null }, t('trabalho.toast.continua_na_lista')],
])('a removal is not told as done when %s', async (_, reply, message) => {
  const removal = removeProject(project('a'))
  await answer(0, reply)
  await answer(1, [project('a')])
  await removal
  expect(useStore.getState().toasts).toMatchObject([{ kind: 'error', message }])
})

test('the newest project is selected until another one is, and BIDS is left with its project', async () => {
  loadProjects()
  await answer(0, [project('a', true), project('b')])
  useProjects.setState({ tab: 'bids' })
  expect(useProjects.getState().selectedId).toBe('a')
  // Goes through `settle`, which finds that 'b' isn't BIDS and changes the tab in the same update.
  selectProject('b')
  expect(useProjects.getState()).toMatchObject({ selectedId: 'b', tab: 'arquivos' })
})

test('late answers never show files of another tree', async () => {
  startTree('a')
  startTree('b')
  await answer(1, level(folder('sub'), entry('b.nii')))
  // Arrives under an older `treeToken`, so `takeLevel` drops it. Both trees have their root at "",
  // so the path couldn't tell them apart.
  await answer(0, level(entry('a.nii')))
  expect(shown().files.map(({ name }) => name)).toEqual(['b.nii'])

  // Opening the folder makes call 2, and entering it starts a new tree with call 3. Both ask for
  // 'sub', so again only the token keeps old.nii out.
  toggleFolder('sub')
  enterFolder('sub')
  await answer(2, level(entry('old.nii')))
  expect(shown()).toMatchObject({ files: [], root: { loading: true } })
  await answer(3, level(entry('new.nii')))
  expect(shown().files.map(({ name }) => name)).toEqual(['new.nii'])
})

// The name is given in decomposed form (NFD), while the query is typed composed and in capitals;
// `normalizeText` brings both to one form. `rel` keeps the disk's spelling, hence the
// `normalize()` before comparing.
test('the filter looks into open folders only, whatever way the disk writes an accent', async () => {
  startTree('p')
  await answer(0, level(folder('anat'), folder('func'), entry('ressonância.nii'.normalize('NFD'))))
  toggleFolder('anat')
  await answer(1, level(entry('T1w.nii'), entry('T2w.nii')))
  const names = (filesQuery: string) => {
    useFiles.setState({ filesQuery })
    return shown().root.nodes.map((node) => [
      node.entry.rel.normalize(),
      ...(node.children?.nodes.map((inner) => inner.entry.rel) ?? []),
    ])
  }
  // The query is trimmed. 'anat' doesn't match by itself but stays because an entry inside it
  // does; 'func' is closed, so nothing in it can keep it.
  expect(names(' t1 ')).toEqual([['anat', 'anat/T1w.nii']])
  expect(names('SONÂNCIA')).toEqual([['ressonância.nii']])
  expect(names('func')).toEqual([['func']])
  expect(names('x')).toEqual([])
  // `total` counts what the folder holds, even with a filter that leaves no rows.
  expect(shown().root.total).toBe(3)
})

test('of a large folder 300 rows are shown, and what is not shown is not selected', async () => {
  startTree('p')
  await answer(0, level(...Array.from({ length: 301 }, (_, i) => entry(`${i}.nii`))))
  expect(shown().root).toMatchObject({ truncated: 1, total: 301, rows: 300 })
  selectAllVisible()
  expect(selected()).toHaveLength(300)

  // The tables of a large study stand behind the folders of its participants.
  startTree('study')
  const participants = Array.from({ length: 301 }, (_, i) => folder(`sub-${i}`))
  await answer(1, level(...participants, entry('participants.tsv')))
  // Folders and files have separate limits: 300 of the 301 folders are shown, plus the table as
  // the first file, which makes 301 rows.
  expect(shown().root).toMatchObject({ truncated: 1, rows: 301 })
  expect(shown().files).toMatchObject([{ name: 'participants.tsv' }])

  startTree('flat')
  const scans = Array.from({ length: 301 }, (_, i) => entry(`img-${i}.nii`))
  await answer(2, level(...scans, entry('participants.tsv')))
  // Here the images have used up the 300 files, and the table is shown beyond the limit because
  // its name matches `ABOUT_ALL`. The one left out is img-300.nii.
  expect(shown().root).toMatchObject({ truncated: 1, rows: 301 })
  expect(shown().files.at(-1)).toMatchObject({ name: 'participants.tsv' })
})

test('a folder that could not be read is read again when it is opened again', async () => {
  startTree('p')
  await answer(0, level(folder('a')))
  toggleFolder('a')
  await answer(1, { ok: false, error: 'Sem permissão.' })
  expect(shown().root.nodes[0]!.children).toMatchObject({ error: 'Sem permissão.', loading: false })
  // The first toggle closes the folder and asks nothing; the second opens it and makes call 2,
  // because its level is 'failed'. A level already read would not be asked for again.
  toggleFolder('a')
  toggleFolder('a')
  await answer(2, level(entry('b.nii')))
  expect(shown().files).toHaveLength(1)
})

test('files are selected alone, added, taken away and by ranges', async () => {
  startTree('p')
  await answer(0, level(...['a', 'b', 'c', 'd', 'e'].map((name) => entry(name))))
  // Each step builds on the one before. Shift adds the range without moving the anchor: from 'd',
  // a click on 'b' adds b and c, and one on 'e' adds e. Ctrl on 'b' removes it but makes it the
  // anchor, so Shift on 'a' then spans a to b. Names stand in the order of adding, and one already
  // selected keeps its place.
  const steps: [name: string, keys: string, expected: string][] = [
    ['d', '', 'd'],
    ['b', 'shift', 'dbc'],
    ['e', 'shift', 'dbce'],
    ['b', 'ctrl', 'dce'],
    ['a', 'shift', 'dceab'],
    ['a', 'cmd', 'dceb'],
    ['c', '', 'c'],
  ]
  for (const [name, keys, expected] of steps) {
    click(name, keys)
    expect(selected().join(''), `${keys} ${name}`).toBe(expected)
  }
  // A range needs both its ends in sight.
  useFiles.setState({ filesQuery: 'e' })
  // The anchor 'c' is filtered out, so there is no range and the click counts as a plain one.
  click('e', 'shift')
  expect(selected()).toEqual(['e'])
})

test('the viewer gets what it can show, and what is left out is told', () => {
  const zip = entry('c.zip', { kind: 'archive' })
  openInViewer([zip, folder('d')])
  // Two entries that can't be opened give a single warning.
  expect(useStore.getState()).toMatchObject({ openDocs: [], toasts: [{ kind: 'warning' }] })
})

test('an abandoned scan of a dataset leaves nothing behind', async () => {
  const leave = scanWhileShown('/a')
  leave()
  scanWhileShown('/b')
  await answer(0, { ok: false, error: 'Não é um dataset.' })
  // The failure belongs to the scan that was left, so it neither ends the loading of '/b' nor
  // shows as its error.
  expect(useBids.getState()).toMatchObject({ bidsLoading: true, bidsError: null })
  await answer(1, { ok: true, data: { rootPath: '/b' } })
  expect([...useBids.getState().bidsCache.keys()]).toEqual(['/b'])
  expect(asked.map(({ channel }) => channel)).toEqual([CHANNELS.projectScanBids, CHANNELS.projectScanBids])
})

test('files stand by modality in the usual order, the others last', () => {
  const files = ['fmap', undefined, 'zeta', 'beh', 'ANAT', 'alfa', 'anat'].map((modality, i) =>
    entry(`${i}`, { bids: { sub: '1', modality } }),
  )
  // 'ANAT' and 'anat' share a group. The unusual 'alfa' and 'zeta' follow the usual ones
  // alphabetically, and the file without a modality comes last.
  expect(groupByModality(files).map(({ key, files }) => `${key} ${files.length}`)).toEqual([
    'anat 2',
    'fmap 1',
    'beh 1',
    'alfa 1',
    'zeta 1',
    '__outros__ 1',
  ])
  // Labels come in a fixed order, whatever the order of the keys: `run` is given first but stands
  // after `sub`.
  const labels = bidsLabels({ run: '2', sub: '01', suffix: 'bold', modality: 'func' })
  expect(labels.map(({ text }) => text)).toEqual(['sub-01', 'run-2', 'bold', 'func'])
})
