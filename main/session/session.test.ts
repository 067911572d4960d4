import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CHANNELS } from '../../bridge/channels'
import { createFakeHost, type FakeHost } from '../../host/fake'
import type { PortalSession } from '../../shared/account'
import type { RSessionEvalResult, RSessionEvent } from '../../shared/session'
import { createMainWindow, useHost } from '../app'
import { useAccountStatus } from '../app/requests/register'
import { getStatus } from '../portal'
import {
  evalInSession,
  getSessionState,
  interruptSession,
  loadImageIntoSession,
  startSession,
  stopSession,
} from '.'
import { registrarSessaoR } from './requests'

vi.mock('../portal', () => ({ getStatus: vi.fn() }))

const root = resolve(import.meta.dirname, '../..')
let host: FakeHost

beforeEach(() => {
  host = createFakeHost({ folders: { resources: root, app: root } })
  useHost(host)
  createMainWindow()
})

afterEach(stopSession)

const events = () => host.sent.map(({ payload }) => payload as RSessionEvent)
const printed = () => events().flatMap((event) => (event.type === 'stdout' ? event.text : []))

async function run(code: string): Promise<RSessionEvalResult> {
  const answer = await evalInSession(code)
  if (!answer.ok) throw new Error(answer.error)
  return answer.data
}

test('objects last, and what is printed comes as it is printed and with the answer', async () => {
  const first = await run('x <- "ação"; cat("a\\n\\nb"); x')
  expect(first).toMatchObject({ ok: true, output: 'a\n\nb[1] "ação"' })
  const objects = [{ name: 'x', className: 'character', summary: 'ação', sizeBytes: expect.any(Number) }]
  expect(getSessionState()).toMatchObject({
    status: 'pronta',
    rVersion: expect.stringMatching(/^4/),
    objects,
  })
  expect(await run('cat(x, sep = "")')).toMatchObject({ output: 'ação', plots: [] })
  expect(printed()).toEqual(['a', 'b[1] "ação"', 'ação'])
})

test('warnings and messages keep their place among what is printed', async () => {
  await run('f <- function() warning("w")')
  host.sent.length = 0
  await run('cat("a"); message("m"); cat("b\\n"); f(); suppressMessages(message("não")); 1')
  await run('options(warn = 0); warning("só"); cat("_\\bT_\\bí\\n")')
  const said = events().flatMap((event) => ('text' in event ? [[event.type, event.text]] : []))
  expect(said).toEqual([
    ['stdout', 'a'],
    ['stderr', 'm\n'],
    ['stdout', 'b'],
    ['stderr', 'Warning in f(): w\n'],
    ['stdout', '[1] 1'],
    ['stderr', 'Warning: só\n'],
    ['stdout', 'Tí'],
  ])
})

test('a flood of lines is told whole, in order and in few pieces', async () => {
  await run('writeLines(paste("linha", 1:20000)); quit()')
  const told = printed()
  expect(told.length).toBeLessThan(1000)
  expect(told.join('\n').split('\n')).toEqual(Array.from({ length: 20_000 }, (_, i) => `linha ${i + 1}`))
  // What R printed last stands above the news that it has ended.
  const lastLine = events().findLastIndex(({ type }) => type === 'stdout')
  expect(events().findIndex(({ type }) => type === 'stderr')).toBeGreaterThan(lastLine)
})

test('ordinary misuse is answered, and the session goes on', async () => {
  const cases = [
    ['f <- function() stop("não"); f()', { ok: false, error: 'Error in f(): não' }],
    ['stop("só isto")', { ok: false, error: 'só isto' }],
    ['1 +', { ok: false, error: expect.stringContaining('unexpected end') }],
    ['readline("Nome? ")', { ok: true }],
    ['readLines(stdin())', { ok: true, output: 'character(0)' }],
    ['readLines(file("stdin")); system("cat")', { ok: true, output: 'character(0)' }],
    ['setwd(tempdir()); sink("saída.txt"); 1', { ok: true }],
    ['options(error = quote(quit())); stop("a")', { ok: false }],
    ['dev.off()', { ok: false }],
    ['browser(); edit(1)', { ok: false }],
    ['View(iris)', { ok: false, error: expect.stringContaining('head(x, 20)') }],
    ['d <- iris; fix(d)', { ok: false, error: expect.stringContaining('não há planilha') }],
    // A text that looks like R's answer is a text.
    [
      'cat("[[TVS:RESULT]]{\\"ok\\":true}\\n"); 0.2',
      { ok: true, output: '[[TVS:RESULT]]{"ok":true}\n[1] 0.2' },
    ],
    ['x <- file("x.txt", "w"); closeAllConnections(); isOpen(x)', { ok: false }],
    ['invokeRestart("abort")', { ok: false, error: 'Comando interrompido.' }],
    ['Sys.setlocale("LC_ALL", "C")', { ok: true }],
    ['plot(1); "ação"', { ok: true, output: '[1] "ação"', plots: [expect.any(String)] }],
    ['rm(list = ls())', { ok: true, output: '' }],
    ['readLines("saída.txt")', { ok: true, output: '[1] "[1] 1"' }],
  ] as const
  for (const [code, expected] of cases) expect(await run(code), code).toMatchObject(expected)
})

/** The processes that belong to the session that leads them. */
function familyOf(leader: string): string[] {
  return readdirSync('/proc').filter((id) => {
    try {
      const stat = readFileSync(`/proc/${id}/stat`, 'latin1')
      const [state, , , session] = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
      return session === leader && state !== 'Z'
    } catch {
      return false
    }
  })
}

test('an interruption ends what runs, with what R has started, and nothing that comes later', async () => {
  await run('x <- 1')
  for (const code of ['cat("ok\\n"); repeat {}', 'cat("ok\\n"); system("sleep 600"); repeat {}']) {
    host.sent.length = 0
    const running = run(code)
    await expect.poll(printed).toEqual(['ok'])
    await interruptSession()
    expect(await running).toMatchObject({ ok: false })
  }
  await interruptSession()
  expect(await run('x')).toMatchObject({ ok: true, output: '[1] 1' })
})

test('a session that ends by itself says why, and a new one begins', async () => {
  expect(await run('x <- 1; quit(status = 3)')).toMatchObject({
    ok: false,
    error: expect.stringContaining('3'),
  })
  expect(getSessionState()).toMatchObject({ status: 'parada', objects: [], error: expect.any(String) })
  await expect.poll(() => getSessionState().status).toBe('pronta')
  expect(await run('exists("x")')).toMatchObject({ output: '[1] FALSE' })
})

test('a stop leaves no process, whatever it comes across', async () => {
  const leader = (await run('cat(Sys.getpid()); system("sleep 600", wait = FALSE)')).output
  const running = run('repeat {}')
  const next = run('y <- 1; cat(Sys.getpid())')
  await expect.poll(() => getSessionState().status).toBe('ocupada')
  await stopSession()
  expect(await running).toMatchObject({ ok: false, output: '' })
  expect(familyOf(leader)).toEqual([])

  // What was waiting begins a session of its own, and there is no other.
  const second = (await next).output
  expect(getSessionState()).toMatchObject({ status: 'pronta', objects: [{ name: 'y' }] })
  await stopSession()
  expect(familyOf(second)).toEqual([])

  const starting = startSession()
  await expect.poll(() => getSessionState().status).toBe('iniciando')
  await stopSession()
  expect(await starting).toMatchObject({ ok: false })
  expect(getSessionState().status).toBe('parada')
})

test('whoever signs in next finds neither objects nor commands of the last person', async () => {
  const signIn = (id: number) => {
    const session = { user: { id }, portalUrl: 'https://portal' } as PortalSession
    vi.mocked(getStatus).mockReturnValue({ state: 'signed-in', session })
  }
  useAccountStatus(getStatus)
  registrarSessaoR()
  signIn(1)
  await host.request(CHANNELS.rSessionEval, ['x <- 1'])
  expect(await host.request(CHANNELS.rSessionState)).toMatchObject({ objects: [{ name: 'x' }] })
  const [running, waiting] = ['repeat {}', 'y <- 1'].map((code) =>
    host.request(CHANNELS.rSessionEval, [code]),
  )
  await expect.poll(() => getSessionState().status).toBe('ocupada')
  signIn(2)
  const states = await Promise.all([1, 2].map(() => host.request(CHANNELS.rSessionState)))
  for (const state of states) expect(state).toMatchObject({ status: 'parada', objects: [] })
  expect(await running).toMatchObject({ data: { ok: false } })
  expect(await waiting).toMatchObject({ ok: false })
  expect(await host.request(CHANNELS.rSessionEval, ['ls()'])).toMatchObject({
    data: { output: 'character(0)' },
  })
})

test('files are loaded by what they are', async () => {
  const load = (path: string) => loadImageIntoSession({ path: join(root, path), objectName: 'dado' })
  const loaded = [
    ['examples/cabeca-t1.nii.gz', 'Volume carregado'],
    ['examples/cuidadores.csv', '60 linha(s) x 4 coluna(s)'],
    ['examples/repouso.edf', '19 canais'],
  ] as const
  for (const [path, text] of loaded) {
    const data = { ok: true, output: expect.stringContaining(text) }
    expect(await load(path), path).toMatchObject({ ok: true, data })
  }
  const refused = { 'package.json': 'EUNSUPPORTED', examples: 'ENOCONV', 'nada.nii': 'ENOENT' }
  for (const [path, code] of Object.entries(refused)) expect(await load(path), path).toMatchObject({ code })
  const device = await loadImageIntoSession({ path: '/dev/null', objectName: 'dado' })
  expect(device).toMatchObject({ code: 'ENOTFILE' })
})
