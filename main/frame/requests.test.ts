import { beforeEach, describe, expect, test, vi } from 'vitest'
import { CHANNELS, type RequestKey } from '../../bridge/channels'
import { createFakeHost, type FakeHost } from '../../host/fake'
import type { AuthStatus } from '../../shared/account'
import type { Project } from '../../shared/workspace'
import { createMainWindow } from '../app/main-window'
import { useHost } from '../app/platform'
import { registrarResult, useAccountStatus } from '../app/requests/register'
import * as assistant from '../assistant'
import * as imaging from '../imaging'
import * as jobs from '../jobs'
import * as openneuro from '../openneuro'
import * as r from '../r'
import * as runtimes from '../runtimes'
import * as session from '../session'
import * as workspace from '../workspace'
import { registerIpc } from './requests'

vi.mock('../assistant')
vi.mock('../imaging')
vi.mock('../jobs')
vi.mock('../openneuro')
vi.mock('../r')
vi.mock('../runtimes')
vi.mock('../session')
vi.mock('../signals')
vi.mock('../workspace')

const PUBLIC = [
  'appInfo appOpenExternal appShowItemInFolder appOpenPath',
  'settingsGet settingsUpdate settingsChooseFolder settingsChooseFile',
  'authStatus authLogin authLogout authRefresh authCheckPortal',
  'setupState setupRun setupCancel setupConcluir',
  // Work is kept for whoever did it, also after their session has ended.
  'draftKeep',
]
  .join(' ')
  .split(' ')

/** No screen asks for these. */
const DICOM_TO_BIDS = ['bids:plan', 'bids:check', 'bids:write']
const PREREGISTRATION =
  'save seal amend list get check export verify-file step record-run label report remove'.split(' ')
const PROTOCOLS = 'save list get remove run'.split(' ')
const WITHOUT_BRIDGE = [
  ...DICOM_TO_BIDS,
  ...PROTOCOLS.map((name) => `protocol:${name}`),
  ...PREREGISTRATION.map((name) => `prereg:${name}`),
]

let host: FakeHost
const ask = (key: RequestKey, ...args: unknown[]) => host.request(CHANNELS[key], args)

beforeEach(() => {
  vi.clearAllMocks()
  host = createFakeHost()
  useHost(host)
  createMainWindow()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.mocked(workspace.listProjects).mockReturnValue([])
  vi.mocked(r.getRInfo, { partial: true }).mockReturnValue({ rscriptPath: null })
  registerIpc()
  useAccountStatus(() => ({ state: 'signed-in' }) as AuthStatus)
})

test('every request has its handler, and without a session only the public ones are answered', async () => {
  expect(host.channels().toSorted()).toEqual([...Object.values(CHANNELS), ...WITHOUT_BRIDGE].toSorted())
  useAccountStatus(() => ({ state: 'signed-out' }))
  const refused: string[] = []
  vi.mocked(console.warn).mockImplementation((line) => refused.push(String(line)))
  const answered = []
  for (const key of Object.keys(CHANNELS) as RequestKey[]) {
    refused.length = 0
    await ask(key)
    if (!refused.some((line) => line.includes(`[ipc] ${CHANNELS[key]}: recusado`))) answered.push(key)
  }
  expect(answered).toEqual(PUBLIC)
  expect(await ask('jobRun', {})).toMatchObject({ ok: false, code: 'unauthenticated' })
  expect(await ask('jobList')).toEqual([])
  expect(jobs.runJob).not.toHaveBeenCalled()
})

describe('the frame', () => {
  const fail = (error: unknown) => {
    registrarResult('teste:falha', () => {
      throw error
    })
    return host.request('teste:falha')
  }

  test('turns what a handler throws into a sentence and a code', async () => {
    expect(await fail(Object.assign(new Error(' não há espaço '), { code: 'ENOSPC' }))).toEqual({
      ok: false,
      error: 'não há espaço',
      code: 'ENOSPC',
    })
    expect(await fail(Object.assign(new Error(), { code: 'x'.repeat(65) }))).toEqual({
      ok: false,
      error: 'Algo deu errado e não há mais detalhes. Tente novamente.',
    })
  })

  test('refuses when the session cannot be read', async () => {
    useAccountStatus(() => {
      throw new Error('disco')
    })
    expect(await ask('jobRun', {})).toMatchObject({ code: 'unauthenticated' })
  })

  test('answers nobody but the page of the own window', async () => {
    const other = host.createWindow({} as never)
    for (const sender of [{ window: null }, { window: other }, { url: 'https://lab.br/' }, { url: '' }]) {
      await expect(host.request(CHANNELS.appInfo, [], sender)).rejects.toThrow('Unknown sender')
    }
  })
})

const id = 'ds000117'
const passedOn: [RequestKey, unknown[], (...args: never[]) => unknown, unknown[]][] = [
  ['neuroSearch', [null], openneuro.search, [{}]],
  [
    'neuroSearch',
    [{ q: ' memória ', modality: 5, sort: 'Newest', first: 12.9, after: 'a'.repeat(501) }],
    openneuro.search,
    [{ q: 'memória', first: 12 }],
  ],
  ['neuroFiles', [id, '1.0.0', null], openneuro.getSnapshotFiles, [id, '1.0.0', null]],
  [
    'downloadFile',
    [
      {
        datasetId: id,
        file: { filename: 'a.nii', directory: 'true', size: '5', urls: [1, 'u', 'v'.repeat(2049)] },
      },
    ],
    openneuro.downloadFile,
    [{ datasetId: id, file: { id: '', filename: 'a.nii', directory: false, size: null, urls: ['u'] } }],
  ],
  ['projectFiles', ['p1'], workspace.listFiles, ['p1', undefined]],
  ['imgDicomFrame', ['/a.dcm', 2.7], imaging.readDicomFrame, ['/a.dcm', 2]],
  ['imgDicomFrame', ['/a.dcm', null], imaging.readDicomFrame, ['/a.dcm', 0]],
  ['imgWriteMask', [[]], imaging.writeMask, [[]]],
  ['setupRun', [null], runtimes.executarPreparo, [undefined]],
  ['setupRun', [['pacotes-r', 5, 'x', 'r']], runtimes.executarPreparo, [['pacotes-r', 'r']]],
  ['pyInstall', [['mne', ' nibabel', 'mne']], runtimes.installPython, [['mne', 'nibabel']]],
  ['rSessionEval', ['\n x <- 1\n'], session.evalInSession, ['x <- 1']],
  [
    'jobRun',
    [{ scriptId: 'a', params: { x: 1, ['k'.repeat(121)]: 2 }, code: 5 }],
    jobs.runJob,
    [{ scriptId: 'a', inputFiles: [], params: { x: 1 } }],
  ],
  [
    'jobRun',
    [{ scriptId: 'a', inputFiles: ['/d/./b.nii '], code: '', projectId: 'p' }],
    jobs.runJob,
    [{ scriptId: 'a', inputFiles: ['/d/b.nii '], params: {}, code: '', projectId: 'p' }],
  ],
  ['jobList', [12.7], jobs.listJobs, [12]],
  ['assistantScan', [' /dados/ '], assistant.scanFolder, ['/dados/']],
]
test.each(passedOn)('%s passes on what it was asked (%#)', async (key, args, service, received) => {
  await ask(key, ...args)
  expect(service).toHaveBeenCalledExactlyOnceWith(...received)
})

const refusals: [RequestKey, unknown[], string][] = [
  ['appOpenExternal', ['file:///etc/passwd'], 'protocol-forbidden'],
  ['appOpenExternal', ['portal'], 'invalid-url'],
  ['authLogin', [{ email: 'a@b.co', password: 'x'.repeat(513) }], 'invalid-argument'],
  ['neuroSearch', [{ first: 0 }], 'invalid-argument'],
  ['projectCreate', [{ name: 'a', rootPath: '/a', description: '' }], 'invalid-argument'],
  [
    'imgSignalWindow',
    [{ path: '/a', startSeconds: 0, durationSeconds: 1, maxPoints: 16 }],
    'invalid-argument',
  ],
  ['imgWriteMask', [5], 'invalid-argument'],
  ['setupRun', [['x']], 'invalid-argument'],
  ['pyInstall', [[]], 'empty-list'],
  ['pyInstall', [['-r']], 'invalid-package-name'],
  ['pkgUpdate', [{ ecosystem: 'R', names: ['a'] }], 'invalid-ecosystem'],
  ['rSessionEval', [' '.repeat(200_001)], 'code-too-large'],
  ['modelsStatus', ['nenhum'], 'desconhecido'],
  ['jobRun', [{ scriptId: 'a', inputFiles: ['b.nii'] }], 'path-relative'],
  ['jobGet', ['nenhuma'], 'not-found'],
  ['cohortGet', ['nenhuma'], 'ENOENT'],
  ['cohortBuild', [' '], 'EINVAL'],
  ['cohortBuild', ['p', { tabelaClinica: 'clinica.csv' }], 'path-relative'],
  ['cohortSave', [null], 'EINVAL'],
  ['cohortDelete', ['nenhuma'], 'ENOENT'],
  ['batchGet', ['nenhum'], 'LOTE_DESCONHECIDO'],
]
test.each(refusals)('%s refuses what it cannot use (%#)', async (key, args, code) => {
  expect(await ask(key, ...args)).toMatchObject({ ok: false, code, error: expect.any(String) })
})

test('runs that could not be listed do not look like none', async () => {
  expect(await ask('jobList', 0)).toEqual([])
  vi.mocked(jobs.listJobs).mockImplementationOnce(() => {
    throw new Error('The disk does not answer')
  })
  await expect(ask('jobList')).rejects.toThrow('The disk does not answer')
})

test('reviews are kept in the folders of projects, wherever these lie', async () => {
  const projects = vi.mocked(workspace.listProjects)
  projects.mockReturnValue([])
  expect(await ask('maskReviewRead', '/study/mask.nii')).toMatchObject({ code: 'path-forbidden' })
  projects.mockReturnValue([{ rootPath: '/study' } as Project])
  expect(await ask('maskReviewRead', '/study/mask.nii')).toEqual({ ok: true, data: null })
})

test.each(DICOM_TO_BIDS)('%s refuses what it cannot use', async (channel) => {
  for (const args of [[], ['  '], [[]]]) {
    expect(await host.request(channel, args)).toMatchObject({ ok: false, code: 'EINVAL' })
  }
})
