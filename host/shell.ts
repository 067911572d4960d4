import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { findBrowser } from './browser'
import { rootFlags } from './launch'

/** An opener that still runs after this time has done its work. */
const FAILING_MS = 3000
const EXPLORER = `${process.env.SystemRoot}\\explorer.exe`

export async function openExternal(url: string): Promise<void> {
  // As root, the browser that the system would open refuses to start.
  const browser = rootFlags().length > 0 && findBrowser()
  const problem = browser ? await open(browser, [...rootFlags(), url]) : await openWithSystem(url)
  if (problem) throw new Error(problem)
}

/** Answers the error's text; empty when the system took it. */
export async function openPath(path: string): Promise<string> {
  return existsSync(path) ? openWithSystem(path) : `${path}: no such file or folder`
}

/** Shows the file in its folder. */
export async function reveal(path: string): Promise<void> {
  if (process.platform === 'darwin') await open('/usr/bin/open', ['-R', path])
  else if (process.platform === 'win32') await open(EXPLORER, [`/select,${path}`])
  else if (await askFileManager(path)) await openWithSystem(dirname(path))
}

function askFileManager(path: string): Promise<string> {
  return open('dbus-send', [
    '--session',
    '--print-reply',
    '--dest=org.freedesktop.FileManager1',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`,
    'string:',
  ])
}

function openWithSystem(target: string): Promise<string> {
  if (process.platform === 'darwin') return open('/usr/bin/open', [target])
  // It ends with 1 whatever happens.
  if (process.platform === 'win32') return open(EXPLORER, [target]).then(() => '')
  return open('xdg-open', [target])
}

/** Starts a program that outlives us; answers its error if it fails at once. */
async function open(program: string, parameters: string[]): Promise<string> {
  const child = spawn(program, parameters, { detached: true, stdio: 'ignore' })
  child.unref()
  try {
    const [status] = await Promise.race([once(child, 'exit'), pause(FAILING_MS, [0], { ref: false })])
    return status === 0 ? '' : `${program} ended with ${status}`
  } catch (error) {
    return (error as Error).message
  }
}
