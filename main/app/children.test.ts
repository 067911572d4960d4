/*
 * Checks how real shell programs are started, read, stopped and captured. Most tests go through
 * run, which collects the lines and the end of one script, or through captureChild. Those about
 * processes left behind let the script print process ids and look these up with isAlive, so they
 * need a system with /proc.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { afterEach, expect, test, vi } from 'vitest'
import { captureChild, startChild } from './children'

afterEach(() => {
  vi.useRealTimers()
})

/** Runs a shell script and answers how it ended, and its lines. */
async function run(script: string, env?: NodeJS.ProcessEnv) {
  const lines: string[] = []
  const errors: string[] = []
  const child = startChild('/bin/sh', ['-c', script], {
    env,
    onStdoutLine: (line) => lines.push(line),
    onStderrLine: (line) => errors.push(line),
  })
  return { ...(await child.end), lines, errors }
}

function isAlive(pid: number): boolean {
  try {
    // The state letter follows the bracket that closes the program's name. Z and X are processes
    // that have ended but are still listed; once the entry is gone, reading throws.
    return !/\) [ZX]/.test(readFileSync(`/proc/${pid}/stat`, 'latin1'))
  } catch {
    return false
  }
}

test('output arrives in whole characters and lines, and ends with what had no line end', async () => {
  // The two bytes of "ç" are written 0.1 s apart, so a reader that decoded each piece by itself
  // would break the character.
  const script = `printf 'a\\303'; sleep 0.1; printf '\\247\\303\\243o\\r\\n\\nfim'; echo aviso >&2; exit 3`
  expect(await run(script)).toMatchObject({ code: 3, lines: ['ação', '', 'fim'], errors: ['aviso'] })
})

test('three million characters without an end arrive whole, and a million lines', async () => {
  const script = `head -c 3000000 /dev/zero | tr '\\0' x; echo; yes abc | head -n 1000000`
  const { lines } = await run(script)
  // The long line passes the default of a million characters and comes in pieces. The first four
  // entries are therefore its pieces and at most one "abc", which is removed before counting.
  expect(lines.length).toBeGreaterThan(1_000_000)
  expect(lines.filter((line) => line === 'abc')).toHaveLength(1_000_000)
  expect(lines.slice(0, 4).join('').replace('abc', '')).toHaveLength(3_000_000)
})

test('a program that leaves another one running ends by itself, and the other goes on', async () => {
  // The sleep inherits the output pipe and holds it open, so the end settles only after the grace
  // of 2,000 ms and one quiet turn of 100 ms.
  const { code, lines } = await run('sleep 600 & echo $!')
  const left = Number(lines[0])
  expect({ code, left: isAlive(left) }).toEqual({ code: 0, left: true })
  process.kill(left)
})

test('stopping reaches all that was started, also in process groups of their own', async () => {
  const lines: string[] = []
  // The sleeps inherit the ignored signals, so only the last step can end them. After "set -m" the
  // second one gets a process group of its own, which a signal to the shell's group would miss.
  const script = `trap '' INT TERM; sleep 600 & echo $!; set -m; sleep 600 & echo $!; wait; sleep 600`
  const child = startChild('/bin/sh', ['-c', script], { onStdoutLine: (line) => lines.push(line) })
  // Both ids must be there first, or the ladder could strike before the sleeps exist.
  await expect.poll(() => lines.length).toBe(2)
  child.stop([
    { degrau: 'interromper', esperaMs: 50 },
    { degrau: 'encerrar', esperaMs: 50 },
    { degrau: 'forcar', esperaMs: 0 },
  ])
  expect(await child.end).toEqual({ code: null, signal: 'SIGKILL' })
  await expect.poll(() => lines.map((line) => isAlive(Number(line)))).toEqual([false, false])
})

test('children end with a back end that is killed, except those that were done and those that are to last', async () => {
  const runner = fileURLToPath(new URL('./children.ts', import.meta.url))
  const output = join(mkdtempSync(join(tmpdir(), 'children-')), 'said')
  const backEnd = spawn(process.execPath, ['--input-type=module', '--eval', BACK_END, runner, output])
  const pids: number[] = []
  for await (const line of createInterface(backEnd.stdout)) {
    pids.push(Number(line))
    if (pids.length === 3) backEnd.kill('SIGKILL')
  }
  // The first id is certain to be the one left behind, because the back end awaits that program's
  // end before it starts the others.
  const [left, ...running] = pids
  await expect.poll(() => running.map(isAlive)).toEqual([false, false])
  expect(isAlive(left!)).toBe(true)
  process.kill(left!)
  const said = () => readFileSync(output, 'utf8')
  expect(said()).toBe('begun\n')
  // This file releases the loop of the lasting program, whose next word shows that it still runs
  // and can write without the back end.
  writeFileSync(`${output}.go`, '')
  await expect.poll(said).toBe('begun\nended\n')
})

const BACK_END = `
import { runnerImport } from 'vite'
const { startChild } = (await runnerImport(process.argv[1])).module
const show = { onStdoutLine: (line) => console.log(line) }
const done = startChild('/bin/sh', ['-c', 'sleep 600 >/dev/null & echo $!'], show)
await done.end
const lasting = 'echo begun; until [ -e "$0.go" ]; do sleep 0.02; done; echo ended >&2'
startChild('/bin/sh', ['-c', lasting, process.argv[2]], { lastingOutput: process.argv[2] })
startChild('/bin/sh', ['-c', 'echo $$; set -m; sleep 600 & echo $!; wait'], show)
`

test('a locale that is not UTF-8, or not installed, is replaced', async () => {
  const cases = [
    { env: {}, expected: 'C.UTF-8' },
    { env: { LANG: 'C.UTF-8', LC_ALL: 'C' }, expected: 'C.UTF-8' },
    { env: { LANG: 'xx_XX.UTF-8' }, expected: 'C.UTF-8' },
    { env: { LANG: 'C.UTF-8' }, expected: '' },
  ]
  // The environment given is complete, so PATH must be added for printenv to be found. An empty
  // answer means that LC_ALL was left unset.
  for (const { env, expected } of cases) {
    expect((await run('printenv LC_ALL', { PATH: process.env.PATH, ...env })).lines.join('')).toBe(expected)
  }
})

test('a capture answers every end', async () => {
  const sh = (script: string, options = {}) => captureChild('/bin/sh', ['-c', script], options)
  expect(await sh('echo a; echo b >&2; exit 4')).toMatchObject({ code: 4, stdout: 'a\n', stderr: 'b\n' })
  const { stdout, code } = await sh('head -c 10000000 /dev/zero; exit 5')
  expect(code).toBe(5)
  expect(stdout.length).toBeGreaterThanOrEqual(4 * 1024 * 1024)
  expect(stdout.length).toBeLessThan(5 * 1024 * 1024)
  // A missing program reports its error as an event, while a NUL in an argument makes the start
  // itself throw.
  for (const [program, argument] of [
    ['/no/such', ''],
    ['/bin/sh', '\0'],
  ] as const) {
    expect((await captureChild(program, [argument])).error?.message).toBeTruthy()
  }
})

test('a capture that lasts too long answers what came until then', async () => {
  // Only setTimeout is faked: the shell runs in real time, and the 200 ms pass when the test says
  // so.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const said = join(mkdtempSync(join(tmpdir(), 'capture-')), 'said')
  const slow = captureChild('/bin/sh', ['-c', 'echo cedo; : > "$0"; sleep 600', said], { timeoutMs: 200 })
  // The script makes this file after its echo, so the text is already written when the time runs
  // out.
  await expect.poll(() => existsSync(said)).toBe(true)
  vi.advanceTimersByTime(200)
  vi.useRealTimers()
  expect(await slow).toMatchObject({ code: null, signal: 'SIGTERM', stdout: 'cedo\n', timedOut: true })
})
