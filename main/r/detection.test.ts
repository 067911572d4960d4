import { chmodSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost, type FakeHost } from '../../host/fake'
import { getSettings, updateSettings, useHost } from '../app'
import { detectR, getRInfo, runR, setRPath } from '.'
import { inspecionarREmbarcadoMac } from './bundled'
import { montarCandidatos, newestFirst, parseInstallPaths } from './candidates'
import { montarComandoR } from './command'

let host: FakeHost
let folder: string

beforeEach(() => {
  host = createFakeHost()
  useHost(host)
  host.createWindow({} as never)
  folder = mkdtempSync(join(tmpdir(), 'r-'))
})

function announced() {
  return host.sent.filter(({ channel }) => channel === 'evt:r-status')
}

/** A program that answers the probe as an R of that version would. */
function fakeR(name: string, version: string): string {
  const path = join(folder, name)
  const [major, minor] = version.split(/\.(.*)/s)
  writeFileSync(
    path,
    `#!/bin/sh
echo "olá do .Rprofile <<LKVERSION>>R version ${version}"
echo "<<LKMAJOR>>${major}"; echo "<<LKMINOR>>${minor}"; echo "<<LKHOME>>/nada"; echo "<<LKLIBS>>/a|/b c|"
`,
  )
  chmodSync(path, 0o755)
  return path
}

test("the system's R is found once, shared by all who ask, and runs", async () => {
  expect(getRInfo()).toMatchObject({ available: false, source: 'none' })
  const [first, second] = await Promise.all([detectR(), detectR(true)])
  expect(first).toEqual(second)
  expect(first).toMatchObject({
    available: true,
    source: 'path',
    version: expect.stringMatching(/^R version 4/),
  })
  expect(first.rscriptPath).toMatch(/^\/.*Rscript$/)
  await detectR(true)
  expect(announced()).toHaveLength(1)
  expect(await runR(['-e', 'cat("ação", 6 * 7)'])).toEqual({ code: 0, stdout: 'ação 42', stderr: '' })
  expect((await runR(['-e', 'Sys.sleep(60)'], { timeoutMs: 1500.7 })).stderr).toMatch(
    /limite de 2 s excedido/,
  )
})

test('a chosen R is kept, unless it is none or too old', async () => {
  const good = fakeR('Rscript novo', '4.4.1')
  const old = fakeR('Rscript-3', '3.6.3')
  const refused: [string, RegExp][] = [
    ['bin/Rscript', /caminho completo/],
    [join(folder, 'nada'), /nada" não é um programa/],
    ['/bin/true', /não respondeu/],
    [old, /R version 3\.6\.3/],
  ]
  for (const [path, message] of refused) {
    expect(await setRPath(path)).toMatchObject({ available: false, error: expect.stringMatching(message) })
  }
  expect(getSettings().rscriptPath).toBeNull()

  expect(await setRPath(` "${good}" `)).toMatchObject({
    available: true,
    source: 'manual',
    rscriptPath: good,
    versionMajorMinor: '4.4',
    libPaths: ['/a', '/b c'],
  })
  expect(getSettings().rscriptPath).toBe(good)
  expect(announced()).toHaveLength(1)

  // Another path in the settings is looked at by itself; one that is no R leaves the system's.
  updateSettings({ rscriptPath: old })
  await expect.poll(() => getRInfo().source).toBe('path')
})

test('an R that hangs on the search path does not keep the good one waiting', async () => {
  const pids = join(folder, 'pids')
  const hanging = join(folder, 'Rscript')
  writeFileSync(hanging, `#!/bin/sh\necho $$ >> "${pids}"\nexec sleep 600\n`)
  chmodSync(hanging, 0o755)
  const { PATH } = process.env
  process.env.PATH = `${folder}:${PATH}`
  try {
    expect(await detectR(true)).toMatchObject({ available: true, source: 'default-location' })
  } finally {
    process.env.PATH = PATH
  }
  // Nobody has waited for their end: this fails for a process that is gone.
  for (const pid of readFileSync(pids, 'utf8').trim().split('\n')) process.kill(Number(pid))
})

test('candidates stand in the order of preference, each once', async () => {
  const windows = await montarCandidatos({
    plataforma: 'win32',
    recursos: null,
    configured: () => 'C:\\R\\bin\\Rscript.exe',
    isExecutable: () => true,
    onSystemPath: (name) => (name === 'Rscript.exe' ? 'c:\\r\\BIN\\rscript.exe' : null),
    registro: async () => ['C:\\R'],
    defaultLocations: () => ['D:\\R-4.4.1\\bin\\Rscript.exe'],
  })
  expect(windows.map(({ executavel, source }) => `${source} ${executavel}`)).toEqual([
    'manual C:\\R\\bin\\Rscript.exe',
    'path Rscript.exe',
    'path Rscript',
    'registry C:\\R\\bin\\x64\\Rscript.exe',
    'registry C:\\R\\bin\\i386\\Rscript.exe',
    'default-location D:\\R-4.4.1\\bin\\Rscript.exe',
  ])
  expect(newestFirst(['/opt/R/4.2.3', '/opt/R/4.10.0', '/opt/R/devel'])).toEqual([
    '/opt/R/4.10.0',
    '/opt/R/4.2.3',
    '/opt/R/devel',
  ])
  const output = '\r\nHKEY_LOCAL_MACHINE\\SOFTWARE\\R-core\\R\r\n    installpath    REG_SZ    C:\\R 4\r\n\r\n'
  expect(parseInstallPaths(output)).toEqual(['C:\\R 4'])
})

test('on a Mac, the R of the application replaces an Rscript that nobody chose', () => {
  const home = join(folder, 'R')
  const executable = join(home, 'bin', 'exec', 'R')
  mkdirSync(join(home, 'bin', 'exec'), { recursive: true })
  writeFileSync(executable, '')
  chmodSync(executable, 0o755)
  const mac = { plataforma: 'darwin', arquitetura: 'arm64', recursos: folder } as const
  expect(inspecionarREmbarcadoMac(mac)).toMatchObject({ estado: 'sem-manifesto', presente: true })
  writeFileSync(join(home, 'LUMACREST-R-MAC.json'), '{"versaoR":"4.4.1","arquitetura":"ARM64, x86_64"}')

  const command = {
    rscript: '/usr/bin/Rscript',
    argumentos: ['--no-save', '--no-restore', 'script.R', 'input.R'],
    ambiente: { A: '1' },
  }
  expect(montarComandoR(command, mac)).toEqual({
    rscript: executable,
    argumentos: ['--no-echo', '--no-save', '--no-restore', '--file=script.R', '--args', 'input.R'],
    ambiente: { A: '1', R_HOME: home },
  })
  expect(montarComandoR(command, { ...mac, escolhidoAMao: true })).toBe(command)
  expect(montarComandoR(command, { ...mac, arquitetura: 'ppc' })).toBe(command)
})
