import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost, type FakeHostOptions } from '../../host/fake'
import { closeSession, getSessionState } from '../session'
import { registerIpc } from './requests'
import { startApplication } from './start-up'

vi.mock('./requests', () => ({ registerIpc: vi.fn(), lookForPrograms: vi.fn() }))
vi.mock('../session', () => ({ getSessionState: vi.fn(), closeSession: vi.fn() }))

beforeAll(() => {
  process.setMaxListeners(30) // each start listens for uncaught errors
})
beforeEach(() => {
  vi.mocked(registerIpc).mockReset()
  vi.mocked(getSessionState, { partial: true }).mockReturnValue({ status: 'parada' })
})
afterEach(() => {
  vi.useRealTimers()
})

const logOf = (host: ReturnType<typeof createFakeHost>) =>
  readFileSync(join(host.folder('userData'), 'logs/lumacrest.log'), 'utf8')

async function started(options?: FakeHostOptions) {
  const host = createFakeHost(options)
  await startApplication(host)
  return host
}

test('the window comes last, when guards, requests and menu are in place', async () => {
  const host = createFakeHost({ manual: true })
  const seen = vi.fn()
  const { createWindow } = host
  host.createWindow = (options) => {
    seen({
      requests: vi.mocked(registerIpc).mock.calls.length,
      menu: host.menu.length,
      camera: host.permits('camera'),
      policy: Object.keys(host.responseHeaders({})),
      folders: existsSync(join(host.folder('userData'), 'r-packages')),
    })
    return createWindow(options)
  }
  const start = startApplication(host)
  host.startAgain() // too early to have a window
  await new Promise(setImmediate)
  expect([host.windows().length, vi.mocked(registerIpc).mock.calls.length]).toEqual([0, 0])
  host.becomeReady()
  await start
  expect(seen.mock.calls).toEqual([
    [
      {
        requests: 1,
        menu: 6,
        camera: { request: false, check: false },
        policy: ['Content-Security-Policy'],
        folders: true,
      },
    ],
  ])
  expect(process.env.PYTHONPYCACHEPREFIX).toBe(join(host.folder('userData'), 'cache/python-bytecode'))
})

test('a second instance leaves nothing behind; the first shows its window', async () => {
  const second = await started({ first: false })
  expect([second.running(), second.windows().length]).toEqual([false, 0])
  expect(existsSync(join(second.folder('userData'), 'logs'))).toBe(false)

  const first = await started()
  first.windows()[0]!.minimise()
  first.startAgain()
  await null
  expect([first.windows().length, first.windows()[0]!.minimised()]).toEqual([1, false])
  expect(first.focused()).toBe(first.windows()[0])
})

test('closing the window quits, but on macOS the application stays and opens another', async () => {
  const linux = await started({ facts: { platform: 'linux' } })
  linux.windows()[0]!.close()
  expect(linux.running()).toBe(false)

  const mac = await started({ facts: { platform: 'darwin' } })
  mac.windows()[0]!.close()
  expect(mac.running()).toBe(true)
  mac.activate()
  await null
  expect(mac.windows()).toHaveLength(1)
})

test('a start that fails is logged and quits; failing requests keep no window away', async () => {
  const host = createFakeHost()
  host.setMenu = () => {
    throw new Error('no menu')
  }
  await startApplication(host)
  expect([host.running(), process.exitCode]).toEqual([false, 1])
  process.exitCode = undefined
  expect(logOf(host)).toContain('Falha fatal na inicialização do aplicativo: Error: no menu')

  vi.mocked(registerIpc).mockImplementation(() => {
    throw new Error('no requests')
  })
  const other = await started()
  expect(other.windows()).toHaveLength(1)
  expect(logOf(other)).toContain('Falha ao registrar os canais de IPC: Error: no requests')
})

test('a running R session holds the quit until it has stopped, for 8 s at most', async () => {
  vi.useFakeTimers()
  vi.mocked(getSessionState, { partial: true }).mockReturnValue({ status: 'erro' })
  let stopped = () => {}
  vi.mocked(closeSession).mockImplementation(() => new Promise((resolve) => (stopped = resolve)))

  const stopping = await started()
  stopping.quit()
  await vi.advanceTimersByTimeAsync(3000)
  expect(stopping.running()).toBe(true)
  stopped()
  await vi.advanceTimersByTimeAsync(0)
  expect(stopping.running()).toBe(false)

  const hanging = await started()
  hanging.quit()
  await vi.advanceTimersByTimeAsync(7999)
  expect(hanging.running()).toBe(true)
  await vi.advanceTimersByTimeAsync(1)
  expect(hanging.running()).toBe(false)

  const impatient = await started()
  impatient.quit()
  impatient.quit()
  expect(impatient.running()).toBe(false)
})

test('without a cache folder, Python writes no bytecode', async () => {
  const host = createFakeHost()
  writeFileSync(join(host.folder('userData'), 'cache'), '')
  await startApplication(host)
  expect([process.env.PYTHONPYCACHEPREFIX, process.env.PYTHONDONTWRITEBYTECODE]).toEqual([undefined, '1'])
})
