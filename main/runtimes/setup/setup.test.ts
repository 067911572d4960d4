import { chmodSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { type Reply, startStandIn } from '../../../e2e/stand-in'
import { publishRInstallers } from '../../../e2e/stand-in/r-installers'
import { createFakeHost, type FakeHost } from '../../../host/fake'
import type { RInfo } from '../../../shared/r'
import type { SetupState, SetupStep } from '../../../shared/runtimes'
import { paths, useHost } from '../../app'
import { cancelarPreparo, estadoDoPreparo, executarPreparo, marcarPreparoVisto } from '.'
import { baixarInstalador } from './download'
import { desfechoDaInstalacao } from './outcome'
import { comandoInstaladorMac, isSigned, pacoteMacDoIndice } from './r-mac'
import { resolverInstaladorWindows } from './r-windows'

let host: FakeHost
let folder: string

/** R is there as soon as the made-up package manager has left it in the folder. */
vi.mock('../../r', async (original) => ({
  ...(await original<typeof import('../../r')>()),
  detectR: async () => {
    const available = existsSync(join(folder, 'Rscript'))
    return { available, version: 'R version 4.9.9 (2030-01-01)', rscriptPath: '/usr/bin/Rscript' } as RInfo
  },
}))

beforeEach(() => {
  host = createFakeHost()
  useHost(host)
  host.createWindow({} as never)
  folder = mkdtempSync(join(tmpdir(), 'setup-'))
  vi.stubEnv('PATH', folder)
  return () => vi.unstubAllEnvs()
})

const PATH = 'PATH=/usr/bin:/bin'

function program(name: string, script: string): void {
  writeFileSync(join(folder, name), `#!/bin/sh\n${PATH}; cd '${folder}'\n${script}\n`)
  chmodSync(join(folder, name), 0o755)
}

const has = (name: string) => existsSync(join(folder, name))
const put = (name: string) => writeFileSync(join(folder, name), '')

function latest(): SetupState {
  return host.sent.filter(({ channel }) => channel === 'evt:setup').at(-1)?.payload as SetupState
}

/** What was said of the R step, each thing once. */
function told(): string[] {
  const states = host.sent.filter(({ channel }) => channel === 'evt:setup')
  const steps = states.map(({ payload }) => (payload as SetupState).passos[0]!)
  return steps
    .map(({ state, progresso }) => `${state} ${progresso}`)
    .filter((step, i, all) => step !== all[i - 1])
}

async function installed(): Promise<SetupStep> {
  expect(await executarPreparo(['r'])).toEqual({ ok: true, data: null })
  expect(await executarPreparo()).toMatchObject({ ok: false, code: 'ocupado' })
  await expect.poll(() => latest().ativo).toBe(false)
  return latest().passos[0]!
}

test('R is installed by the package manager, after an outdated list was renewed', async () => {
  program('pkexec', 'echo "$* $LC_ALL[$LANGUAGE]" >> asked; exec "$@"')
  program(
    'apt-get',
    `case "$*" in
      *update) : > renewed ;;
      *) [ -e renewed ] || { echo 'E: Unable to locate package r-base' >&2; exit 100; }
         echo done; : > Rscript ;;
    esac`,
  )
  vi.stubEnv('LANGUAGE', 'pt_BR')
  expect(await installed()).toMatchObject({
    state: 'ok',
    progresso: 100,
    detalhe: 'R 4.9.9, em /usr/bin/Rscript',
  })
  expect(told()).toEqual([
    'pendente 0',
    'conferindo 3',
    'instalando 20',
    'instalando 30',
    'instalando 40',
    'conferindo 96',
    'ok 100',
  ])
  const install = `${folder}/apt-get -o DPkg::Lock::Timeout=600 install -y r-base C.UTF-8[]`
  const asked = readFileSync(join(folder, 'asked'), 'utf8').trim().split('\n')
  expect(asked).toEqual([install, install.replace('install -y r-base', 'update'), install])
})

test('a cancellation ends the question for the password, and lets an installation that has begun finish', async () => {
  program('apt-get', 'echo unpacking; : > begun; until [ -e go ]; do sleep 0.02; done; : > Rscript')
  program('pkexec', ': > asking; until [ -e password ]; do sleep 0.02; done; exec "$@"')
  const first = installed()
  await expect.poll(() => has('asking')).toBe(true)
  cancelarPreparo()
  expect(await first).toMatchObject({ state: 'pulado', progresso: 20, detalhe: 'Interrompida a seu pedido.' })
  expect(latest()).toMatchObject({ progresso: 0, pronto: false })

  put('password')
  await executarPreparo()
  await expect.poll(() => has('begun')).toBe(true)
  cancelarPreparo()
  expect(latest()).toMatchObject({
    ativo: true,
    passos: [{ detalhe: expect.stringContaining('termina primeiro') }, {}, {}, {}],
  })
  put('go')
  await expect.poll(() => latest().ativo).toBe(false)
  expect(latest().passos.map(({ state }) => state)).toEqual(['ok', 'pulado', 'pulado', 'pulado'])
})

test('whoever lacks the rights gets the command for somebody who has them', async () => {
  expect(await installed()).toMatchObject({
    state: 'erro',
    automatica: false,
    erro: expect.stringContaining('este Linux'),
  })
  program('dnf', 'echo no such mirror; exit 1')
  const byHand = 'sudo dnf install -y R'
  expect(await installed()).toMatchObject({ state: 'erro', progresso: 0, automatica: false, byHand })
  await estadoDoPreparo()
  expect(latest().passos[0]).toMatchObject({ state: 'pendente', automatica: false, byHand })
  expect(latest().passos[1]).toMatchObject({ state: 'pendente', detalhe: 'Espera pelo R.' })

  program('pkexec', 'echo "Request dismissed" >&2; exit 126')
  expect(await installed()).toMatchObject({
    erro: expect.stringContaining('não recebeu a permissão'),
    byHand,
  })
  program('pkexec', 'exec "$@"')
  const failed = await installed()
  expect(failed).toMatchObject({ state: 'erro', erro: expect.stringContaining('no such mirror') })
  expect(failed.byHand).toBeUndefined()

  // What has waited for R says what there is to do.
  program('dnf', ': > Rscript')
  expect(await installed()).toMatchObject({ state: 'ok' })
  expect(latest().passos[1]!.detalhe).not.toBe('Espera pelo R.')
})

test('a check that is under way does not turn back a step that was finished meanwhile', async () => {
  program('pkexec', 'exec "$@"')
  program('apt-get', ': > Rscript')
  const checks = [estadoDoPreparo(), estadoDoPreparo()]
  expect(latest()).toMatchObject({ ativo: false, primeiraExecucao: true })
  expect((await installed()).state).toBe('ok')
  const [one, other] = await Promise.all(checks)
  expect(one).toEqual(other)
  expect(latest().passos[0]!.state).toBe('ok')
})

test('the first start is over once the screen was left, also for the next one', async () => {
  void estadoDoPreparo()
  expect(latest().primeiraExecucao).toBe(true)
  marcarPreparoVisto()
  expect(latest().primeiraExecucao).toBe(false)
  const next = createFakeHost({ folders: { userData: paths.userDataDir() } })
  next.createWindow({} as never)
  useHost(next)
  host = next
  void estadoDoPreparo()
  expect(latest()).toMatchObject({ primeiraExecucao: false, passos: [{ state: 'pendente' }, {}, {}, {}] })
  // Whoever asks again is waiting for the answer.
  expect((await estadoDoPreparo()).passos[0]!.detalhe).toContain('este Linux')
})

test("an installer is kept only when it is whole and CRAN's own", async () => {
  const standIn = await startStandIn()
  vi.stubEnv('LUMACREST_STAND_IN', standIn.address)
  const { signal } = new AbortController()
  const cache = join(paths.cacheDir(), 'instaladores')
  const download = async (reply: Reply) => {
    publishRInstallers(standIn, reply)
    return baixarInstalador(await resolverInstaladorWindows(signal), [8, 70], signal)
  }
  const failures: [Reply, RegExp][] = [
    [{ status: 503 }, /respondeu com o erro 503/],
    [{ endAfter: 100_000 }, /conexão foi interrompida/],
    [{ length: false, content: new Uint8Array() }, /conexão foi interrompida/],
    [{ content: Buffer.from('another') }, /chegou diferente/],
  ]
  for (const [reply, reason] of failures) {
    await expect(download(reply)).rejects.toThrow(reason)
    expect(existsSync(cache) ? readdirSync(cache) : []).toEqual([])
  }
  expect(await download({ bytesPerSecond: 500_000 })).toBe(join(cache, 'R-4.10.0-win.exe'))
  expect(readdirSync(cache)).toEqual(['R-4.10.0-win.exe'])

  const cancelled = new AbortController()
  publishRInstallers(standIn, { stallAfter: 1000 })
  const source = await resolverInstaladorWindows(signal)
  const stalled = baixarInstalador(source, [8, 70], cancelled.signal)
  await expect.poll(() => readdirSync(cache).length).toBe(2)
  cancelled.abort()
  await expect(stalled).rejects.toThrow()
  expect(readdirSync(cache)).toEqual(['R-4.10.0-win.exe'])
  rmSync(cache, { recursive: true })
  await standIn.close()
})

test('a Mac gets the newest package for its processor from the official site, and signed only', () => {
  const page = `<a href="big-sur-arm64/base/R-4.4.0-arm64.pkg"> <a href="R-4.10.1-x86_64.pkg">
    <a href="https://example.org/R-5.0.0-arm64.pkg"> <a href="big-sur-arm64/base/R-4.3.9-arm64.pkg">`
  expect(pacoteMacDoIndice(page, 'arm64')).toEqual({
    url: 'https://cran.r-project.org/bin/macosx/big-sur-arm64/base/R-4.4.0-arm64.pkg',
    arquivo: 'R-4.4.0-arm64.pkg',
    versao: '4.4.0',
  })
  expect(pacoteMacDoIndice(page, 'x64')?.versao).toBe('4.10.1')
  const { args } = comandoInstaladorMac('/a "b"/R.pkg')
  expect(args.at(-1)).toBe('/a "b"/R.pkg')
  expect(args.slice(0, -1).join()).not.toContain('R.pkg')
  expect(isSigned('   Status: signed by a developer certificate issued by Apple for distribution')).toBe(true)
  expect(isSigned('   Status: signed by untrusted certificate')).toBe(false)
})

test('why an installer ended is told from what the system says', () => {
  const cases: [NodeJS.Platform, Partial<Parameters<typeof desfechoDaInstalacao>[0]>, string][] = [
    ['win32', { code: 1223 }, 'recusa'],
    ['win32', { notStarted: 'EACCES' }, 'sem-elevacao'],
    ['win32', { code: 1 }, 'falhou'],
    ['darwin', { code: 1, output: 'execution error: User canceled. (-128)' }, 'recusa'],
    ['darwin', { notStarted: 'EACCES' }, 'nao-iniciou'],
    ['linux', { code: 127, output: 'Error: No authentication agent found.' }, 'sem-elevacao'],
    ['linux', { code: 126 }, 'recusa'],
    ['linux', { expired: true }, 'recusa'],
  ]
  for (const [platform, result, outcome] of cases) {
    const all = { code: -1, output: '', expired: false, ...result }
    expect([platform, result, desfechoDaInstalacao(all, platform)]).toEqual([platform, result, outcome])
  }
})
