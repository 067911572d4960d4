import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { log, paths, useHost } from '.'

const logFile = () => join(paths.logsDir(), 'lumacrest.log')

beforeEach(() => {
  vi.restoreAllMocks()
  useHost(createFakeHost())
})

test('each call is one line, on the console and in the file', () => {
  const shown = vi.spyOn(console, 'info')
  const loop: Record<string, unknown> = {}
  loop.self = loop
  const noStack = Object.assign(new TypeError('m'), { stack: undefined })
  log.info('a', 1, null, { x: 1 }, loop, undefined, noStack)
  log.debug()
  const [first, second] = readFileSync(logFile(), 'utf8').split('\n')
  expect(first).toMatch(/^\[\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z\] \[INFO \] /)
  expect(first).toMatch(/ a 1 null \{"x":1\} \[objeto não serializável\] undefined TypeError: m$/)
  expect(second).toMatch(/\[DEBUG\] $/)
  expect(shown.mock.calls).toEqual([[first]])
})

test('the file may reach 5 MiB, and then begins anew', () => {
  const line = 35 + 10 // time, level, message and newline
  mkdirSync(paths.logsDir())
  writeFileSync(logFile(), Buffer.alloc(5 * 1024 * 1024 - line))
  log.warn('123456789')
  expect(statSync(logFile()).size).toBe(5 * 1024 * 1024)
  log.warn('next')
  expect(readFileSync(logFile(), 'utf8')).toMatch(/^\S+ \[AVISO\] next\n$/)
  expect(statSync(`${logFile()}.1`).size).toBe(5 * 1024 * 1024)
})

test('a log file that cannot be written is given up with one message', () => {
  writeFileSync(paths.logsDir(), '')
  const shown = vi.spyOn(console, 'error').mockImplementation(() => {})
  log.error('one')
  log.error('two')
  expect(shown.mock.calls.map(([text]) => text)).toEqual([
    expect.stringMatching(/one$/),
    expect.stringMatching(/^\[logger\] Registro em arquivo desativado após falha: E/),
    expect.stringMatching(/two$/),
  ])
})

test('a console that has gone is no failure', () => {
  for (const output of [process.stdout, process.stderr])
    expect(() => output.emit('error', new Error('write EPIPE'))).not.toThrow()
})
