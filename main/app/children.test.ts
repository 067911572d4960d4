import { spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { captureChild, startChild } from './children'

/** Runs a shell script and answers how it ended, its lines, and the longest time without a turn for others. */
async function run(script: string, env?: NodeJS.ProcessEnv) {
  const lines: string[] = []
  const errors: string[] = []
  const started = performance.now()
  const wait = longestWait()
  const child = startChild('/bin/sh', ['-c', script], {
    env,
    // As much work as publishing each line.
    onStdoutLine: (line) => lines.push(JSON.parse(JSON.stringify({ line })).line),
    onStderrLine: (line) => errors.push(line),
  })
  const end = await child.end
  return { ...end, lines, errors, seconds: (performance.now() - started) / 1000, waitMs: wait() }
}

function longestWait(): () => number {
  let last = performance.now()
  let longest = 0
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }, 1)
  return () => {
    clearInterval(timer)
    return longest
  }
}

function isAlive(pid: number): boolean {
  try {
    return !/\) [ZX]/.test(readFileSync(`/proc/${pid}/stat`, 'latin1'))
  } catch {
    return false
  }
}

test('output arrives in whole characters and lines, and ends with what had no line end', async () => {
  const script = `printf 'a\\303'; sleep 0.1; printf '\\247\\303\\243o\\r\\n\\nfim'; echo aviso >&2; exit 3`
  expect(await run(script)).toMatchObject({ code: 3, lines: ['ação', '', 'fim'], errors: ['aviso'] })
})

test('the back end keeps answering during three million characters without an end, and a million lines', {
  retry: 4,
}, async () => {
  const script = `head -c 3000000 /dev/zero | tr '\\0' x; echo; yes abc | head -n 1000000`
  const { lines, waitMs } = await run(script)
  expect(lines.length).toBeGreaterThan(1_000_000)
  expect(lines.filter((line) => line === 'abc')).toHaveLength(1_000_000)
  expect(lines.slice(0, 4).join('').replace('abc', '')).toHaveLength(3_000_000)
  // 100 ms are promised; a machine busy with tests takes its own turns.
  expect(waitMs).toBeLessThan(300)
})

test('a program that leaves another one running ends by itself, and the other goes on', async () => {
  const { code, lines, seconds } = await run('sleep 60 & echo $!')
  const left = Number(lines[0])
  expect({ code, left: isAlive(left) }).toEqual({ code: 0, left: true })
  expect(seconds).toBeLessThan(4)
  process.kill(left)
})

test('stopping reaches all that was started, also in process groups of their own', async () => {
  const lines: string[] = []
  const script = `trap '' INT TERM; sleep 60 & echo $!; set -m; sleep 60 & echo $!; wait; sleep 60`
  const child = startChild('/bin/sh', ['-c', script], { onStdoutLine: (line) => lines.push(line) })
  while (lines.length < 2) await new Promise((resolve) => setTimeout(resolve, 10))
  child.stop([
    { degrau: 'interromper', esperaMs: 50 },
    { degrau: 'encerrar', esperaMs: 50 },
    { degrau: 'forcar', esperaMs: 0 },
  ])
  expect(await child.end).toEqual({ code: null, signal: 'SIGKILL' })
  expect(lines.map((line) => isAlive(Number(line)))).toEqual([false, false])
})

test('children end with a back end that is killed, except those that were done', async () => {
  const runner = fileURLToPath(new URL('./children.ts', import.meta.url))
  const backEnd = spawn(process.execPath, ['--input-type=module', '--eval', BACK_END, runner])
  const pids: number[] = []
  for await (const line of createInterface(backEnd.stdout)) {
    pids.push(Number(line))
    if (pids.length === 3) backEnd.kill('SIGKILL')
  }
  const [left, ...running] = pids
  await expect.poll(() => running.map(isAlive), { timeout: 5000 }).toEqual([false, false])
  expect(isAlive(left!)).toBe(true)
  process.kill(left!)
})

const BACK_END = `
import { runnerImport } from 'vite'
const { startChild } = (await runnerImport(process.argv[1])).module
const show = { onStdoutLine: (line) => console.log(line) }
const done = startChild('/bin/sh', ['-c', 'sleep 60 >/dev/null & echo $!'], show)
await done.end
startChild('/bin/sh', ['-c', 'echo $$; set -m; sleep 60 & echo $!; wait'], show)
`

test('a locale that is not UTF-8, or not installed, is replaced', async () => {
  const cases = [
    { env: {}, expected: 'C.UTF-8' },
    { env: { LANG: 'C.UTF-8', LC_ALL: 'C' }, expected: 'C.UTF-8' },
    { env: { LANG: 'xx_XX.UTF-8' }, expected: 'C.UTF-8' },
    { env: { LANG: 'C.UTF-8' }, expected: '' },
  ]
  for (const { env, expected } of cases) {
    expect((await run('printenv LC_ALL', { PATH: process.env.PATH, ...env })).lines.join('')).toBe(expected)
  }
})

test('a capture answers every end', async () => {
  const sh = (script: string, options = {}) => captureChild('/bin/sh', ['-c', script], options)
  expect(await sh('echo a; echo b >&2; exit 4')).toMatchObject({ code: 4, stdout: 'a\n', stderr: 'b\n' })
  const slow = await sh('echo cedo; sleep 60', { timeoutMs: 200 })
  expect(slow).toMatchObject({ code: null, signal: 'SIGTERM', stdout: 'cedo\n', timedOut: true })
  const { stdout, code } = await sh('head -c 10000000 /dev/zero; exit 5')
  expect(code).toBe(5)
  expect(stdout.length).toBeGreaterThanOrEqual(4 * 1024 * 1024)
  expect(stdout.length).toBeLessThan(5 * 1024 * 1024)
  for (const [program, argument] of [
    ['/no/such', ''],
    ['/bin/sh', '\0'],
  ] as const) {
    expect((await captureChild(program, [argument])).error?.message).toBeTruthy()
  }
})
