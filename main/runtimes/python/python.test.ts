/*
 * Tests how a Python is found, chosen, judged and given its managed environment. Most cases run on
 * shell scripts that are written to a temporary folder at the head of PATH and print the tagged
 * lines that the probes look for. The last one builds a real environment with pip from a local
 * package index, and is skipped where no suitable interpreter is installed. Each test starts with
 * a new host and folder, and jobs are followed by polling their records until they have ended.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BASIC_WHEELS, publishWheels } from '../../../e2e/stand-in/wheels'
import { createFakeHost, type FakeHost } from '../../../host/fake'
import type { JobEvent, JobRecord, StartedJob } from '../../../shared/jobs'
import type { IpcResult } from '../../../shared/result'
import { useHost } from '../../app'
import { getJob, handToJobs, JOB_CONSOLE_FILE, runRawR } from '../../jobs'
import {
  avaliarVersaoPython,
  cancelPythonJob,
  detectPython,
  getPyInfo,
  installPython,
  managedPythonPath,
  pythonForR,
  setPythonPath,
  setupManagedEnv,
} from '.'
import { coletarCandidatos } from './candidates'

let host: FakeHost
let folder: string

beforeEach(() => {
  host = createFakeHost()
  useHost(host)
  host.createWindow({} as never)
  folder = mkdtempSync(join(tmpdir(), 'python-'))
  // The folder comes first, so that its scripts win over the system's programs; the other two
  // still provide tools such as sleep.
  vi.stubEnv('PATH', `${folder}:/usr/bin:/bin`)
  // Keeps a value from the developer's own environment out of the tests.
  vi.stubEnv('TV_PYTHON', '')
})

afterEach(() => {
  vi.unstubAllEnvs()
})

function program(name: string, script: string): string {
  const path = join(folder, name)
  writeFileSync(path, `#!/bin/sh\n${script}\n`)
  chmodSync(path, 0o755)
  return path
}

/** Answers the probe as a Python of that version would. */
function fakePython(name: string, version: string): string {
  // Prefix and base prefix are equal, as outside a virtual environment. No executable is told, so
  // refinarExecutavel keeps the path of the script itself.
  return program(name, `echo "<<PYVER>>${version}"; echo "<<PYPREFIX>>/nada"; echo "<<PYBASE>>/nada"`)
}

/** An R whose reticulate takes until the answered function is called. */
function slowReticulate(): () => void {
  // The script waits for this file to exist; writing it is what lets reticulate answer.
  const go = join(folder, 'go')
  // Only the reticulate program has PYRETIC in its arguments; any other call gets a version of R
  // at once. Echoing RETICULATE_PYTHON back makes each interpreter that is asked about count as
  // reached.
  program(
    'Rscript',
    `case "$*" in
      *PYRETIC*) until [ -e "${go}" ]; do sleep 0.02; done; echo "<<PYRETIC>>$RETICULATE_PYTHON" ;;
      *) echo "<<LKVERSION>>R version 4.9.9"; echo "<<LKMAJOR>>4"; echo "<<LKHOME>>/nada" ;;
    esac`,
  )
  return () => writeFileSync(go, '')
}

test('R gets a Python as soon as it is found, and the newest choice holds', async () => {
  const answer = slowReticulate()
  const found = fakePython('python3', '3.12.0')
  const chosen = fakePython('meu python', '4.0.1')
  // Left pending on purpose: both have to wait for reticulate, and are checked further down.
  const asked = [detectPython(), detectPython(true)]
  // The answer comes while reticulate is still blocked, so R doesn't have to wait for the whole
  // detection.
  expect(await pythonForR()).toBe(found)
  vi.stubEnv('TV_PYTHON', '/herdado/python')
  // A path in the environment goes before what was found, though nothing exists there.
  expect(await pythonForR()).toBe('/herdado/python')

  // The spaces and quotes around the path, as they come with pasting, have to be removed; the
  // space within its name has to stay.
  const choosing = setPythonPath(` "${chosen}" `)
  await expect.poll(pythonForR).toBe(chosen)
  // No detection has finished yet, so the published state is still the initial one, although R
  // already gets the new choice.
  expect(getPyInfo()).toMatchObject({ available: false, source: 'none' })
  answer()
  const info = { available: true, pythonPath: chosen, version: 'Python 4.0.1', source: 'manual' }
  expect(await choosing).toMatchObject({ ...info, reticulateReady: true, managedEnvReady: false })
  // The detections that were asked for before the choice answer with it too, not with the Python
  // they began with.
  for (const answered of await Promise.all(asked)) expect(answered).toMatchObject(info)

  await detectPython(true)
  // One event for the whole test: neither the overtaken detections nor a repeated one with the
  // same outcome sends another.
  expect(host.sent.filter(({ channel }) => channel === 'evt:py-status')).toHaveLength(1)
})

test('a file that is no Python, or too old a one, is refused with the reason', async () => {
  fakePython('python3', '3.13.2')
  const before = await detectPython()
  // In order: a relative path, a missing file, a program that succeeds without printing anything,
  // and a Python below the minimum. For the third the version is an empty text, which becomes the
  // number 0, and sondar answers null.
  const refused: [string, RegExp][] = [
    ['bin/python3', /caminho completo/],
    [join(folder, 'nada'), /nada" não é um programa/],
    ['/bin/true', /não respondeu como um Python/],
    [
      fakePython('antigo', '3.11.9'),
      /Python 3\.11\.9, mas é preciso o Python 3\.12 .* numpy \(Python 3\.12\); scipy/,
    ],
  ]
  for (const [path, error] of refused) {
    expect(await setPythonPath(path)).toMatchObject({ available: false, error: expect.stringMatching(error) })
  }
  // A refused path leaves the Python that was in use in its place.
  expect(getPyInfo()).toEqual(before)
})

test('each system is searched at its own places, the newest first', () => {
  // Names in an order that sorting as text would get wrong, since "3.9" comes after "3.13" there.
  // Current and Launcher carry no version and must not turn up as candidates.
  const installed: Record<string, string[]> = {
    '/Library/Frameworks/Python.framework/Versions': ['3.9', '3.13', 'Current', '3.12'],
    'C:\\Users\\ana\\AppData\\Local\\Programs\\Python': ['Python39', 'Python313', 'Launcher', 'Python312'],
  }
  vi.stubEnv('LOCALAPPDATA', 'C:\\Users\\ana\\AppData\\Local')
  // The lookup on PATH and the folder listing are passed in, so each platform's search can be
  // tested on any machine.
  const search = (platform: NodeJS.Platform, onPath: Record<string, string>) =>
    coletarCandidatos({
      platform,
      chosen: '"/opt/py/bin/python"',
      onPath: (name) => onPath[name] ?? null,
      subfolders: (parent) =>
        (installed[parent] ?? []).map((name) => parent + (platform === 'win32' ? '\\' : '/') + name),
    }).map(({ exe, args, source }) => [exe, ...args, source].join(' '))

  const framework = '/Library/Frameworks/Python.framework/Versions'
  // Apple's own would open a dialog.
  expect(search('darwin', { python3: '/usr/bin/python3', python: '/opt/local/bin/python' })).toEqual([
    '/opt/py/bin/python manual',
    '/opt/local/bin/python path',
    ...['3.13', '3.12', '3.9'].map((version) => `${framework}/${version}/bin/python3 framework`),
    '/opt/homebrew/bin/python3 homebrew',
    '/usr/local/bin/python3 homebrew',
  ])
  expect(search('linux', { python3: '/usr/bin/python3' })).toEqual([
    '/opt/py/bin/python manual',
    '/usr/bin/python3 path',
    '/usr/local/bin/python3 path',
  ])
  const programs = 'C:\\Users\\ana\\AppData\\Local\\Programs\\Python'
  // Leaves out the first candidate and compares only what the search adds for Windows.
  expect(search('win32', {}).slice(1)).toEqual([
    'python.exe path',
    'python3.exe path',
    'py -3 path',
    ...['Python313', 'Python312', 'Python39'].map((name) => `${programs}\\${name}\\python.exe framework`),
  ])
})

test('a version is judged by what the packages need', () => {
  // Of the known packages only numpy and scipy ask for 3.12; those that ask for 3.11 are
  // satisfied.
  expect(avaliarVersaoPython(3, 11)).toEqual({
    aceito: false,
    encontrado: '3.11',
    exigido: '3.12',
    pulados: ['numpy', 'scipy'].map((name) => ({ name, piso: '3.12', optional: false })),
  })
  // The larger major version decides alone; compared by minor version, 0 would fall short of 12.
  expect(avaliarVersaoPython(4, 0)).toMatchObject({ aceito: true, pulados: [] })
})

const versions = join(homedir(), '.pyenv/versions')
/**
 * Prefers 3.13.0 and is undefined when neither is there, which skips the test below.
 */
const realPython = ['3.13.0', '3.12.1'].map((name) => join(versions, name, 'bin/python3')).find(existsSync)

test.skipIf(!realPython)('the environment is stopped half-way, repaired, filled, and used by R', async () => {
  // Holds enough to create an environment but none of the packages, so the first complete setup
  // has to fail at numpy.
  const index = await publishWheels(join(folder, 'índice de pacotes'), ['setuptools', 'wheel'])
  // These variables direct pip to the local index.
  for (const [name, value] of Object.entries(index)) vi.stubEnv(name, value)
  await setPythonPath(realPython!)

  // Started together: the first call takes the busy flag before its preparation is done, so the
  // second is refused.
  const [first, second] = await Promise.all([setupManagedEnv(), setupManagedEnv()])
  expect(second).toMatchObject({ ok: false, code: 'py-ocupado' })
  // Waits until the interpreter is there, so that the cancellation leaves a half-made environment
  // for the next setup to repair.
  await expect.poll(() => existsSync(managedPythonPath())).toBe(true)
  const { jobId } = (first as { data: StartedJob }).data
  // An unknown id is refused; asking twice for the running one answers true both times.
  expect([cancelPythonJob('outra'), cancelPythonJob(jobId), cancelPythonJob(jobId)]).toEqual([
    false,
    true,
    true,
  ])
  expect(await ended(first)).toMatchObject({
    state: 'canceled',
    error: expect.stringMatching(/a seu pedido/),
  })
  // Without its packages it doesn't take the place of a Python that may have them.
  expect((await ended(await setupManagedEnv())).error).toMatch(/No matching distribution found for numpy/)
  expect(await detectPython()).toMatchObject({ source: 'manual', managedEnvReady: false })
  expect(await installPython(['mne'])).toMatchObject({ ok: false, code: 'ambiente-ausente' })

  // Now the index has the packages as well, and the same setup can succeed.
  await publishWheels(join(folder, 'índice de pacotes'), BASIC_WHEELS)
  const repaired = await ended(await setupManagedEnv())
  expect(repaired).toMatchObject({ state: 'succeeded', exitCode: 0, progress: 100 })
  // Four steps, each told at its start, and the end.
  expect(progressOf(repaired)).toEqual([0, 25, 50, 75, 100])
  // The s flag lets the dot match line breaks, as the two texts stand on different lines.
  expect(readFileSync(join(repaired.jobDir, JOB_CONSOLE_FILE), 'utf8')).toMatch(
    /venv --clear.*Successfully installed/s,
  )
  const inventory = repaired.artifacts.find(({ type }) => type === 'table')!.table!
  expect(inventory.rows).toContainEqual(['scikit-image', '1.0'])
  expect(await detectPython()).toMatchObject({ source: 'gerenciado', managedEnvReady: true })

  // The same package in two spellings must appear once in the label. The index doesn't have it, so
  // pip itself fails.
  const failed = await ended(await installPython(['nilearn', 'NILEARN']))
  expect(failed).toMatchObject({ state: 'failed', label: 'Instalar nilearn' })
  expect(failed.error).toMatch(/No matching distribution found for nilearn/)

  // Turns pip from the local index to one that can't be reached; a single retry keeps the wait
  // short.
  const offline = { PIP_NO_INDEX: '0', PIP_INDEX_URL: 'http://127.0.0.1:9', PIP_CONFIG_FILE: '/dev/null' }
  for (const [name, value] of Object.entries({ ...offline, PIP_RETRIES: '1' })) vi.stubEnv(name, value)
  // pip reports a missing package here too, but the broken connection makes reasonOf give the
  // sentence about the network.
  expect((await ended(await installPython(['nilearn']))).error).toMatch(/Confira a conexão/)

  // A newer Python on the machine doesn't take the place of the one that the packages were installed for.
  vi.stubEnv('PIP_NO_INDEX', '1')
  // Only numpy gets a newer release, so the setup that follows has one package to upgrade.
  await publishWheels(join(folder, 'índice de pacotes'), ['numpy'], '2.0')
  expect((await ended(await setupManagedEnv())).params.base).toContain(versions)
  handToJobs({ pythonPath: pythonForR })
  const program = 'import numpy, nibabel; print(numpy.__version__, nibabel.__version__)'
  // R starts the Python named in TV_PYTHON, which shows that the job was given the managed one.
  const job = await ended(
    await runRawR(`system2(Sys.getenv("TV_PYTHON"), c("-c", shQuote("${program}")))`, 'numpy'),
  )
  // numpy was upgraded to 2.0 while nibabel stayed at 1.0: the environment was brought up to date
  // with its packages kept.
  expect(readFileSync(join(job.jobDir, JOB_CONSOLE_FILE), 'utf8')).toBe('2.0 1.0\n')

  // With the managed interpreter gone, R has to fall back to the one chosen by hand at the start.
  rmSync(managedPythonPath())
  await detectPython(true)
  expect(await pythonForR()).toBe(realPython)
})

/**
 * Throws at once when the operation was refused, so that the test shows the reason instead of
 * running into the polling limit.
 */
async function ended(started: IpcResult<StartedJob>): Promise<JobRecord> {
  if (!started.ok) throw new Error(started.error)
  const { jobId } = started.data
  await expect.poll(() => getJob(jobId)!.state).not.toMatch(/pending|running/)
  return getJob(jobId)!
}

/**
 * The host records what is sent for all jobs, and other messages too, so they are narrowed by job
 * id and then to progress events, in the order sent.
 */
function progressOf({ id }: JobRecord): number[] {
  const events = host.sent.map(({ payload }) => payload as JobEvent).filter(({ jobId }) => jobId === id)
  return events.flatMap((event) => (event.type === 'progress' ? event.progress : []))
}
