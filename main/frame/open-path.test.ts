import { chmodSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { createFakeHost, type FakeHost } from '../../host/fake'
import type { DownloadTask } from '../../shared/openneuro'
import { modelsDir, paths } from '../app/paths'
import { useHost } from '../app/platform'
import { keepTask } from '../openneuro/download-list'
import { detectR } from '../r'
import { createProject } from '../workspace'
import { openItem, showItem } from './open-path'

let host: FakeHost

beforeAll(() => {
  host = createFakeHost()
  useHost(host)
  paths.ensureDirs()
  symlinkSync(join(paths.userDataDir(), 'settings.json'), join(paths.workspaceDir(), 'atalho.json'))
})

const outcomes: [string, 'opened' | 'shown' | 'refused', () => string][] = [
  ['a report of a run', 'opened', () => file(paths.jobsDir(), 'a/relatorio.html')],
  ['the workspace itself', 'opened', () => paths.workspaceDir()],
  ['a script', 'shown', () => file(paths.workspaceDir(), 'limpar.SH')],
  ['a workspace of R', 'shown', () => file(paths.workspaceDir(), '.RData')],
  ['a project of RStudio', 'shown', () => file(paths.workspaceDir(), 'estudo.Rproj')],
  ['a program', 'shown', () => program(paths.workspaceDir(), 'ferramenta')],
  ['a program behind a harmless name', 'shown', () => link(program(paths.workspaceDir(), 'x'), 'foto.png')],
  ['the settings', 'refused', () => file(paths.userDataDir(), 'settings.json')],
  ['the settings behind a link', 'refused', () => join(paths.workspaceDir(), 'atalho.json')],
  ['the user-data folder', 'opened', () => paths.userDataDir()],
  ['the models folder before the first model', 'opened', () => modelsDir()],
  ['the folder of a model', 'opened', () => dirname(file(paths.userDataDir(), 'modelos/m1/peso.bin'))],
  ['the weights in it', 'refused', () => file(paths.userDataDir(), 'modelos/m1/peso.bin')],
  ['a file beside the models', 'refused', () => file(paths.userDataDir(), 'modelos/lista.json')],
  ['the resources', 'opened', () => host.folder('resources')],
  ['a folder of the system', 'refused', () => '/etc'],
]
test.each(outcomes)('%s is %s', async (_, outcome, make) => {
  const path = make()
  Object.assign(host.opened, { paths: [], revealed: [] })
  const answer = await openItem(path).catch((error) => error)
  expect(answer).toMatchObject(outcome === 'refused' ? { code: 'path-forbidden' } : { ok: true })
  expect(host.opened).toMatchObject({
    paths: outcome === 'opened' ? [path] : [],
    revealed: outcome === 'shown' ? [path] : [],
  })
})

test('what the system cannot open is said in its own words', async () => {
  host.pathError = 'no application'
  await expect(openItem(paths.workspaceDir())).rejects.toMatchObject({
    code: 'open-failed',
    message: 'O sistema não conseguiu abrir o item: no application',
  })
})

test('figures of the R session can be shown, the rest of the cache cannot', () => {
  expect(showItem(file(paths.cacheDir(), 'sessao-r/1.png'))).toMatchObject({ ok: true })
  expect(() => showItem(file(paths.cacheDir(), 'outro.png'))).toThrow()
})

test('a download can be shown after the workspace has moved', async () => {
  const early = file(paths.downloadsDir(), 'ds1/T1w.json')
  const task = { id: 'a', datasetId: 'ds1', filename: 'T1w.json', url: '', destPath: early } as DownloadTask
  keepTask({ ...task, state: 'done', receivedBytes: 1, totalBytes: 1, startedAt: '' })
  paths.setWorkspaceDir(join(host.folder('documents'), 'outra'))
  expect(showItem(early)).toMatchObject({ ok: true })
  expect(() => showItem(file(dirname(early), 'outro.json'))).toThrow()
  await expect(openItem(early)).rejects.toMatchObject({ code: 'path-forbidden' })
})

test('a project can be shown wherever it lies, but nothing in it is opened', async () => {
  const project = join(host.folder('documents'), 'estudo')
  const scan = file(project, 'sub-01/t1.nii')
  expect(() => showItem(scan)).toThrow()
  await createProject({ name: 'Estudo', rootPath: project })
  expect([project, scan].map(showItem)).toMatchObject([{ ok: true }, { ok: true }])
  await expect(openItem(scan)).rejects.toMatchObject({ code: 'path-forbidden' })
  expect(() => showItem(`${project}-2`)).toThrow()
  rmSync(project, { recursive: true })
  expect(() => showItem(project)).toThrow(expect.objectContaining({ code: 'open-failed' }))
})

test('the R in use can be shown, the folder around it cannot', async () => {
  const { rscriptPath } = await detectR()
  expect(showItem(rscriptPath)).toMatchObject({ ok: true })
  expect(() => showItem(dirname(rscriptPath!))).toThrow()
})

function file(folder: string, name: string): string {
  const path = join(folder, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, '')
  return path
}

function program(folder: string, name: string): string {
  const path = file(folder, name)
  chmodSync(path, 0o755)
  return path
}

function link(target: string, name: string): string {
  const path = join(dirname(target), name)
  symlinkSync(target, path)
  return path
}
