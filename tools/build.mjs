// Builds the page and the back end when their sources have changed since the last time.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { root, run } from './setup.mjs'

const COMMON = ['bridge', 'host', 'shared', 'tools/generate.mjs', 'package-lock.json']
const PARTS = [
  { name: 'ui', config: 'vite.config.ts', sources: [...COMMON, 'ui'] },
  { name: 'page', config: 'vite.page.config.ts', sources: COMMON },
  {
    name: 'main',
    config: 'vite.main.config.ts',
    sources: [...COMMON, 'main', 'portal', 'r-library', 'tools', 'ui/shell', 'e2e/stand-in'],
  },
]
const DAY_MS = 24 * 60 * 60 * 1000

export default async function build() {
  if (!PARTS.some(isStale)) return
  const release = await takeTurn()
  try {
    if (!PARTS.some(isStale)) return
    console.error('Building …')
    run(process.execPath, ['tools/generate.mjs'])
    const done = await Promise.all(PARTS.filter(isStale).map(buildPart))
    if (done.includes(false)) process.exit(1)
  } finally {
    release()
  }
}

async function buildPart(part) {
  const state = stateOf(part)
  const started = Date.now()
  const args = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--config', part.config]
  const child = spawn(process.execPath, args, {
    cwd: root,
    // A test run that builds has another value, which would let the development's pieces in.
    env: { ...process.env, NODE_ENV: 'production' },
    stdio: ['ignore', process.stderr, 'inherit'],
  })
  const status = await new Promise((done) => child.once('close', done))
  if (status !== 0) return false
  writeFileSync(stateFile(part), state)
  removeOld(join(root, 'dist', part.name), started - DAY_MS)
  return true
}

/** A build leaves older files in place, because a window that is open may still load them. */
function removeOld(folder, before) {
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name)
    if (entry.isFile() && statSync(path).mtimeMs < before) rmSync(path)
  }
}

function isStale(part) {
  try {
    return readFileSync(stateFile(part), 'utf8') !== stateOf(part)
  } catch {
    return true
  }
}

function stateFile(part) {
  return join(root, 'dist', `${part.name}.state`)
}

/** Changes with every source file that is edited, added or removed. */
function stateOf({ config, sources }) {
  const hash = createHash('sha256')
  for (const source of [config, ...sources]) {
    const start = join(root, source)
    if (!existsSync(start)) continue
    const entries = statSync(start).isDirectory()
      ? readdirSync(start, { recursive: true, withFileTypes: true })
          .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
          .map((entry) => join(entry.parentPath, entry.name))
      : [start]
    for (const path of entries.sort()) {
      const { mtimeMs, size } = statSync(path)
      hash.update(`${path} ${mtimeMs} ${size}\n`)
    }
  }
  return hash.digest('hex')
}

/** One build at a time in this folder. Answers how to let the next one go on. */
async function takeTurn() {
  const lock = join(root, 'dist', 'building')
  mkdirSync(join(root, 'dist'), { recursive: true })
  for (;;) {
    try {
      writeFileSync(lock, String(process.pid), { flag: 'wx' })
      const release = () => rmSync(lock, { force: true })
      process.once('exit', release)
      return release
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
    }
    if (isAbandoned(lock)) rmSync(lock, { force: true })
    await pause(200)
  }
}

function isAbandoned(lock) {
  try {
    if (Date.now() - statSync(lock).mtimeMs > 10 * 60_000) return true
    process.kill(Number(readFileSync(lock, 'utf8')), 0)
    return false
  } catch (error) {
    return error.code === 'ESRCH'
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build()
