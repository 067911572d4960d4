import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'

const root = fileURLToPath(new URL('../..', import.meta.url))
/** Inside the repository, where the packages are found. */
const app = join(root, 'dist', 'trial')

export interface Trial {
  process: ChildProcess
  userData: string
  page: Page
  /** What the back end has written and nobody has waited for. */
  unheard: string[]
  /** Resolves when it has written these words; drops them and everything before. */
  heard(...words: string[]): Promise<void>
  close(): Promise<void>
}

/** Builds the small application for tests. */
export async function buildTrial(): Promise<void> {
  const common = { root, logLevel: 'warn' } as const
  await build({
    ...common,
    configFile: join(root, 'vite.page.config.ts'),
    build: { outDir: join(app, 'dist/page') },
  })
  await build({
    ...common,
    configFile: false,
    build: { ssr: 'host/trial/back-end.ts', target: 'node20', outDir: app, emptyOutDir: false },
  })
  mkdirSync(app, { recursive: true })
  writeFileSync(join(app, 'index.html'), '<!doctype html><title>Trial</title><input id="field" value="abc">')
}

/** Starts it, on a profile of its own unless one is given. */
export function spawnTrial(userData = mkdtempSync(join(tmpdir(), 'trial-'))) {
  const env = { ...process.env, TRIAL_APP: app, TRIAL_USER_DATA: userData }
  const child = spawn(process.execPath, [join(app, 'back-end.js')], {
    env,
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const unheard: string[] = []
  let notice = () => {}
  createInterface(child.stdout).on('line', (line) => {
    unheard.push(line)
    notice()
  })
  async function heard(...words: string[]): Promise<void> {
    const line = JSON.stringify(words)
    while (!unheard.includes(line)) {
      await new Promise<void>((resolve) => {
        notice = resolve
      })
    }
    unheard.splice(0, unheard.indexOf(line) + 1)
  }
  return { process: child, userData, unheard, heard }
}

/** Starts it and takes hold of its page. */
export async function startTrial(): Promise<Trial> {
  const trial = spawnTrial()
  await trial.heard('loaded')
  const [port] = readFileSync(join(trial.userData, 'browser', 'DevToolsActivePort'), 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const close = async () => {
    const ended = once(trial.process, 'exit')
    if (trial.process.kill()) await ended
  }
  return { ...trial, close, page: browser.contexts()[0]!.pages()[0]! }
}
